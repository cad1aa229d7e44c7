// What scripts do in the callbacks of pooled copies, while the pools are at work on these.
#include <string>

#include <gtest/gtest.h>

#include "assets/bundles/test_game.h"
#include "core/runtime/static_cleanup.h"
#include "engine/frame/frame_loop.h"
#include "engine/lua/lua_env.h"
#include "engine/object/object_table.h"
#include "engine/object/register.h"
#include "pools/game_object_pool.h"
#include "pools/io_system_loader.h"

namespace Druv::Base {

// Scripts replace its callbacks, so it can't be known to this file only.
class Lively : public scenix::Component {
 public:
  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;
};
// The bodies do nothing. On, in the fixture's script, swaps one of them for a single event.
void Lively::Awake() {}
void Lively::OnEnable() {}
void Lively::OnDisable() {}
void Lively::OnDestroy() {}

namespace {

using scenix::Delegate;
using scenix::Ref;
using scenix::SceneObject;

// The name under which the bundle templates ask for the component and scripts reach it, as
// CS.Test.Lively.
const auto kLively = scenix::Register<Lively, scenix::Component>("Test.Lively");

// Its name has no "(Clone)" at the end, so CountCopies passes over the template itself.
Ref<SceneObject> MakeLivelyTemplate() {
  auto* original = scenix::Create<SceneObject>("Imp");
  original->AddComponent<Lively>();
  return original;
}

// One frame, which also carries out what a script marked with Object.Destroy.
void Step() {
  scenix::FrameLoop::Step(0.1);
}

// Runs frames until the script's condition holds. A wait that fails is recorded by EXPECT_TRUE,
// but the calling script goes on.
void Until(const scenix::LuaFunction& condition) {
  EXPECT_TRUE(TestGame::RunUntil([&] {
    IOSystem_Loader::Instance()->InitCheckLoader();  // as the client's frame loop does
    return condition.Call<bool>();
  }));
}

// Counts by name among all living objects, so idle copies inside a pool count as much as those in
// use. Zero therefore means that the pools have let go of theirs, too.
int CountCopies() {
  int count = 0;
  for (scenix::Object* object : scenix::ObjectTable::Living()) {
    const auto* copy = dynamic_cast<SceneObject*>(object);
    if (copy != nullptr && copy->GetName().ends_with("(Clone)")) ++count;
  }
  return count;
}

// Starts a game with empty pools for each test and gives its scripts the helpers above. The checks
// are Lua asserts inside the scripts.
class CopyCallbacks : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(game_.Start());
    GameObjectPool::Initialize();
    const scenix::LuaTable globals = lua_.GetGlobals();
    globals.Set("MakeTemplate", Delegate<Ref<SceneObject>()>(&MakeLivelyTemplate));
    globals.Set("Step", Delegate<void()>(&Step));
    globals.Set("Until", Delegate<void(const scenix::LuaFunction&)>(&Until));
    globals.Set("CountCopies", Delegate<int()>(&CountCopies));
    globals.Set("CleanUp", Delegate<void()>(&StaticVariableCleanupManager::CleanupAll));
    // POOLS gives both pools the same three functions, so that one loop can put them through the
    // same cases. On takes its hook away before it runs the action: an action that sets off the
    // same event again, such as clearing a pool in OnDestroy, is not called a second time. Scripts
    // check isDone to be sure that the event came at all.
    lua_.Run(R"(
      Base, Object, Lively = CS.Druv.Base, CS.scenix.Object, CS.Test.Lively
      Pool, kind = Base.GameObjectPool, Base.PoolType.BuffFx

      POOLS = {
        {name = "battle pool",
         Get = function(original) return Pool.GetPrefabPoolGameObject(original, kind, nil, false) end,
         Release = function(copy) Pool.ReleasePrefabPoolGameObject(kind, copy) end,
         Clear = function() Pool.GetPrefabPool():ClearPool(kind, true) end},
        {name = "template pool",
         Get = Base.PrefabObjectPool.Get,
         Release = function(copy) Base.PrefabObjectPool.Release(copy, false) end,
         Clear = Base.PrefabObjectPool.Clear},
      }

      -- The next time that it happens to a copy.
      function On(event, action)
        isDone = false
        hotfix(Lively, event, function(part)
          hotfix(Lively, event, nil)
          isDone = true
          action(part.sceneObject)
        end)
      end
    )",
             "test");
  }
  void TearDown() override { game_.Stop(); }  // before the environment

  // Declared before game_, so it is destroyed after it.
  scenix::LuaEnv lua_;
  // The bow has no Lively, so loading or ending one can't set off a hook that waits for an imp or
  // an elf.
  TestGame game_{{{"bundles/art/imp.template.json",
                   R"({"name": "Imp", "components": [{"class": "Test.Lively"}]})"},
                  {"bundles/art/elf.template.json",
                   R"({"name": "Elf", "components": [{"class": "Test.Lively"}]})"},
                  {"bundles/art/bow.template.json", R"({"name": "Bow"})"}}};
};

// Runs 18 cases: two pools, three actions, three events. With a cap of 1 the second release makes
// the battle pool end a copy at once, while the clearing at the end does so for what is still
// idle. The third Get gives OnEnable its chance on a copy that was used before. Every copy must be
// gone afterwards, whichever action ran in between.
TEST_F(CopyCallbacks, MayClearThePoolsAndEndTemplatesAndCopies) {
  lua_.Run(R"(
    local template
    local ACTIONS = {
      {"clears the pool", function(pool) pool.Clear() end},
      {"ends itself", function(_, copy) Object.DestroyImmediate(copy) end},
      {"ends its template and takes a copy of a new one", function(pool)
        Object.DestroyImmediate(template)
        template = MakeTemplate()
        pool.Release(pool.Get(template))
      end},
    }
    Pool.GetPrefabPool():SetActive(kind, true)
    Pool.GetPrefabPool():SetMaxCachedCount(kind, 1)
    for _, pool in ipairs(POOLS) do
      for _, action in ipairs(ACTIONS) do
        for _, event in ipairs {"OnDestroy", "OnDisable", "OnEnable"} do
          local case = ("a copy of the %s %s in %s"):format(pool.name, action[1], event)
          template = MakeTemplate()
          local first, second = pool.Get(template), pool.Get(template)
          On(event, function(copy) action[2](pool, copy) end)
          pool.Release(first)
          pool.Release(second)  -- one too many for the battle pool
          pool.Release(pool.Get(template))
          for _ = 1, 2 do  -- what ends may have taken others
            pool.Clear()
            Step()
          end
          assert(isDone, case)
          assert(CountCopies() == 0, case .. ", and some are left")
          Object.DestroyImmediate(template)
        end
      end
    end
  )",
           "test");
}

// The copy marks itself for destruction while it is being released, so it is still alive when the
// next Get comes. That Get must pass it over: the frame then ends the old copy and leaves the new
// one. No pool gets its second copy back, so the living copies grow by one for each pool, 1, 2 and
// then 3. Handing out the marked copy would leave one too few.
TEST_F(CopyCallbacks, ACopyThatEndsWithTheFrameIsNotTakenAgain) {
  lua_.Run(R"(
    local template = MakeTemplate()
    Pool.GetPrefabPool():SetActive(kind, true)
    POOLS[#POOLS + 1] = {
      name = "cached pool",
      Get = function()
        local imp
        Pool.GetAsyncWithCache("hero", "art/imp", "", function(copy) imp = copy end, false)
        Until(function() return imp ~= nil end)
        imp:SetActive(true)
        return imp
      end,
      Release = function(copy) Pool.ReleaseWithCache("hero", copy) end,
    }
    for count, pool in ipairs(POOLS) do
      On("OnDisable", Object.Destroy)
      pool.Release(pool.Get(template))
      pool.Get(template)
      Step()
      assert(isDone and CountCopies() == count, pool.name)
    end
  )",
           "test");
}

// The first release leaves one idle copy. The next Get takes it, and its OnEnable gives it back
// before Get has returned. The caller still holds it, so another Get has to return a different
// copy.
TEST_F(CopyCallbacks, ACopyThatReleasesItselfAsItAppearsStillHasOneUser) {
  lua_.Run(R"(
    local Get, Release = Base.PrefabObjectPool.Get, Base.PrefabObjectPool.Release
    local template = MakeTemplate()
    Release(Get(template), false)
    On("OnEnable", function(copy) Release(copy, false) end)
    local copy = Get(template)
    assert(isDone and Get(template) ~= copy)
  )",
           "test");
}

// The idle copy ends during Pool.Destroy, and its OnDestroy sets up the next pool and takes a copy
// from it. That pool must outlive the rest of Destroy: late is switched off when it is released,
// and the next Take returns the same copy.
TEST_F(CopyCallbacks, TheEndOfTheBattlePoolMayMakeTheNextOne) {
  lua_.Run(R"(
    local template = MakeTemplate()
    local function Take()
      Pool.GetPrefabPool():SetActive(kind, true)
      return Pool.GetPrefabPoolGameObject(template, kind, nil, false)
    end
    local late
    Pool.ReleasePrefabPoolGameObject(kind, Take())
    On("OnDestroy", function()
      Base.BattleObjectPool.Initialize()
      late = Take()
    end)
    Pool.Destroy()
    Pool.ReleasePrefabPoolGameObject(kind, late)
    assert(not late.gameObject.activeInHierarchy)
    assert(Take() == late)
  )",
           "test");
}

// Release is still at work when OnDisable clears the pool or ends the object. Besides the copies,
// the bundle has to be let go: art/imp may not stay in the loader's cache.
TEST_F(CopyCallbacks, AnObjectOnItsWayBackMayClearThePoolOrEndItself) {
  lua_.Run(R"(
    for _, action in ipairs {function() Pool.Clear(false) end, Object.DestroyImmediate} do
      local imp
      Pool.GetAsync("art/imp", "", function(object) imp = object end, false)
      Until(function() return imp ~= nil end)
      imp:SetActive(true)
      On("OnDisable", action)
      Pool.Release(imp)
      Pool.Clear(false)
      Step()
      assert(isDone and CountCopies() == 0)
      assert(not Base.IOSystem_Loader.Instance.IOSystemCache:ContainsKey "art/imp")
    end
  )",
           "test");
}

// The clean-up runs inside the creation of the object, before anybody has received it.
// Pool.Initialize would throw if the root were still set. Ending the imp then must not show up in
// CorruptedObjectPools, which lists lent objects that have ended, so the new game may not count it
// as lent.
TEST_F(CopyCallbacks, AnObjectMayRestartTheGameAsItAppears) {
  lua_.Run(R"(
    local imp
    On("Awake", function(copy)
      imp = copy
      CleanUp()
    end)
    Pool.GetAsync("art/imp", "", function() end, false)
    Until(function() return isDone end)
    Step()
    Pool.Initialize()
    Object.DestroyImmediate(imp)
    assert(#Pool.CorruptedObjectPools() == 0)
  )",
           "test");
}

// Whether it is the old object or the new one that says so.
TEST_F(CopyCallbacks, AHolderDoesWhatItsObjectsSaidLast) {
  // The holder has an imp and is asked for an elf. While the imp goes or the elf appears, the hook
  // disposes the holder or asks for the bow, and this last wish must win. After a Dispose only the
  // imp was noted, so 1 - 1 = 0 children remain; after the bow there are two names and 2 - 1 = 1
  // child. An elf as second name fails. The raw string needs its own delimiter because
  // "Bow(Clone)" contains the characters that would end a plain one.
  lua_.Run(R"lua(
    local parent = CS.scenix.SceneObject.Create("parent").transform
    for _, isOwn in ipairs {true, false} do
      for _, event in ipairs {"OnDisable", "OnEnable"} do
        for _, last in ipairs {"none", "art/bow"} do
          local holder, names = Base.BaseLoadGameObject_Loader(), {}
          local function Load(bundle)
            local function note(object) names[#names + 1] = object.name end
            holder:LoadResource(bundle, "", note, parent, "test", isOwn)
          end
          Load "art/imp"
          Until(function() return #names == 1 end)
          On(event, function() if last == "none" then holder:Dispose() else Load(last) end end)
          Load "art/elf"
          Until(function() return isDone end)
          if last ~= "none" then Until(function() return #names == 2 end) end
          for _ = 1, 5 do Step() end
          assert(parent.childCount == #names - 1 and (names[2] or "Bow(Clone)") == "Bow(Clone)",
                 ("%s %s %s: %s"):format(isOwn, event, last, table.concat(names, " ")))

          -- Its end may ask for the next one, too.
          names = {}
          Load "art/imp"
          Until(function() return #names == 1 end)
          On("OnDisable", function() Load "art/bow" end)
          holder:Dispose()
          Until(function() return #names == 2 end)
          holder:Dispose()
          assert(parent.childCount == 0)
        end
      end
    end
  )lua",
           "test");
}

}  // namespace
}  // namespace Druv::Base
