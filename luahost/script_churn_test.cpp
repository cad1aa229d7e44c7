/*
 * Makes and disposes script objects by the hundred in each frame and checks that nothing piles up.
 * The Lua Update replaces 500 of 2000 slots per frame, each holding an object with timers and, for
 * every twentieth, a listener; it also borrows a pooled hero and loads and unloads a bundle.
 * RunAndCount steps the frames and takes three counts, which must be equal for two samples with
 * many replacements between them.
 */
#include <cstddef>
#include <cstdint>
#include <tuple>

#include <gmock/gmock.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/object_table.h"
#include "luahost/object_manager.h"
#include "luahost/test_script_game.h"

namespace Druv::Script {
namespace {

// Everything that it makes refers to its object from a function that the client holds.
constexpr char kChurnInit[] = R"(
  local Base, Script = CS.Druv.Base, CS.Druv.Script
  local objects, at, last = {}, 0, nil

  local function Make()
    local object = Script.BaseObject()
    local function Use() last = object return 0.25 end
    object:SetUpdateTimer(Use)
    object:SetLateUpdateTimer(Use)
    object:AddTimer(0.25, Use)
    local listens = at % 20 == 0
    if listens then Base.MessageManager.AddListener("news", Use) end
    return function()
      object:Dispose()
      if listens then Base.MessageManager.RemoveListener("news", Use) end
    end
  end

  function Update()
    for _ = 1, 500 do
      at = at % 2000 + 1
      if objects[at] then objects[at]() end
      objects[at] = Make()
    end
    Base.MessageManager.Broadcast "news"
    Base.GameObjectPool.GetAsync("hero", "", function(hero)
      Script.BaseObject():AddTimer(0.25, function() Base.GameObjectPool.Release(hero) return -1 end)
    end)
    for _ = 1, 5 do
      Base.AssetLoader.LoadAssetAsync("story.txt", "", function()
        Base.AssetLoader.UnloadAssetBundle("story.txt", false)
      end)
    end
  end

  -- The values that the client holds.
  function CountHeld()
    collectgarbage()
    local count = 0
    for _, value in pairs(debug.getregistry()) do
      if type(value) ~= "number" then count = count + 1 end
    end
    return count
  end
)";

class ScriptChurn : public ScriptGame {
 protected:
  ScriptChurn()
      : ScriptGame({{"bundles/luascript/init.lua", kChurnInit},
                    {"bundles/story.txt", "story"},
                    {"bundles/hero.template.json", R"({"name": "Hero"})"}}) {}

  // Runs frames, then counts what the client holds of scripts, is to update, and has of objects.
  static std::tuple<int64_t, int32_t, size_t> RunAndCount(int frames) {
    // A step is as long as the scripts' timers, 0.25, so those fall due from one frame to the
    // next.
    for (int i = 0; i < frames; ++i) scenix::FrameLoop::Step(0.25);
    // Called for the collection in it, and its count is dropped; the Tick then comes before the
    // count that is used.
    Global<scenix::LuaFunction>("CountHeld")->Call<int64_t>();
    LuaEnvironment::LuaEnv()->Tick();
    return {Global<scenix::LuaFunction>("CountHeld")->Call<int64_t>(), ObjectManager::RunCount(),
            scenix::ObjectTable::LivingCount()};
  }
};

TEST_F(ScriptChurn, NothingStaysOfObjectsThatComeAndGo) {
  Start();
  const auto before = RunAndCount(20);
  EXPECT_GT(std::get<0>(before), 2000) << "a function for each object";
  // 80 frames make 40,000 objects, twenty rounds of the 2000 slots, so both samples end at the
  // same slot.
  EXPECT_EQ(RunAndCount(80), before);
  // 100 frames with five loads each make the 500; one entry left for each load would exceed the
  // bound.
  EXPECT_LT(Base::AssetBundleManager::GetToUnLoadAbCount(), 300) << "of 500 times";
}

}  // namespace
}  // namespace Druv::Script
