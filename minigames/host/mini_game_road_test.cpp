// A mini-game from its manifest to its end, as the main game's scripts open it.
#include <gmock/gmock.h>

#include "engine/asset/asset_bundle.h"
#include "engine/base/log_recorder.h"
#include "engine/draw/camera.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/object_table.h"
#include "luahost/test_script_game.h"
#include "minigames/host/mini_game_manager.h"
#include "minigames/host/preloader.h"

namespace MiniGame::Preload {
namespace {

using namespace scenix;
using Druv::Script::LuaEnvironment;
using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;

// Plays rounds of a small catching game through the host and the preloader, and checks score,
// camera, error log and what is left behind. The strings below are its content. OpenMiniGame sets
// the entry class's Instance, then adds both components to an inactive object, so that their
// fields are set before they awake. The basket asks the pool for a ball, adds its worth when the
// trigger fires, and soon sends Finish with a table that contains itself. The host's end raises
// the global finished, which RunToEnd waits for, so a test opens a round before it waits.
constexpr char kInit[] = R"(
  function Update() end
  local engine, Preload = CS.scenix, CS.MiniGame.Preload
  local Pelvar, Base = CS.CasualGame.lib_Pelvar, CS.zerk.MiniGameBase
  local TulmGame = Pelvar.TulmG.TulmGame
  finished, score, openings = 0, 0, 0

  -- The scene's scripts: a basket that catches what it throws.
  local Basket = {_DefineList = {{name = "worth", type = Pelvar.LuaData.Int32Type}}}
  Basket.__index = Basket
  function Basket:Start(component)
    TulmGame.SubAcion(self.behv, function() score = score + self.worth end, "caught")
    TulmGame.PoolObject("ball", {0, 2, 0}, {0, 0, 0, 1})
  end
  function Basket:OnTriggerEnter(ball)
    TulmGame.ReturnObject(ball.sceneObject)
    TulmGame.FireAction("caught")
    local result = {{score = score}}
    result[1].all = result
    Base.Timer.Instance:Post2Scale(function() self.game.send("Finish", result) end, 0.1)
  end

  local Game = {}
  Game.__index = Game
  function Game:Open(level, load, send)
    openings = openings + 1
    self.send, self.state = send, CS.zerk.GAME_STATE.LOADING
    if self.ownEnvironment then
      local vm = Base.LuaVmManager.Instance
      vm:Create()
      score = score + CS.Druv.Script.LuaVmHelp.Call(vm:GetLuaEnv(), "rules.Bonus", level)[1]
      assert(rules == nil)
    end
    Base.LoadMgr.Instance:LoadPrefab("catch/scene", function(root)
      self.root, self.state = root, CS.zerk.GAME_STATE.PLAYING
      TulmGame.Instance.createLuaComponentDel = function(object)
        local behv = Pelvar.LuaBehvExt.GetLuaBehv(object)
        behv.luaComp = setmetatable({behv = behv, game = self}, Basket)
        behv.luaData:InitLua(behv.luaComp)
        behv.luaBehaviour:BindLuaTable(behv.luaComp)
        behv.luaBehaviour.enabled = true
      end
    end)
  end
  function Game:State() return self.state end
  function Game:Close()
    engine.Object.Destroy(self.root)
    Base.LuaVmManager.Dispose()
    Base.Timer.Dispose()
    if failsToClose then error("can't close") end
  end

  function OpenMiniGame(url, ownEnvironment)
    local game = setmetatable({ownEnvironment = ownEnvironment}, Game)
    CS.SorvelPreloadEnter.Instance = game
    Preload.MiniGameAssetBundleManager.miniGameVersionHash = "1"
    local object = engine.SceneObject.Create("MiniGame")
    object:SetActive(false)
    object:AddComponent(Preload.MiniGameManager).loadGameFinish = function()
      finished = finished + 1
      if CS.SorvelPreloadEnter.Instance == game then CS.SorvelPreloadEnter.Instance = nil end
    end
    object:AddComponent(Preload.MiniGameAssetBundleManager).CDN_URL = url
    object:SetActive(true)
  end
)";

// The names have to agree with the script and the other files: worth is declared in the basket's
// _DefineList, and ball is a key in catch/pools. No script moves the ball; it comes from the pool
// at height 2 and has a Body, so it has to fall into the basket's trigger. One catch scores 7.
constexpr char kScene[] = R"({"name": "Catch",
  "components": [{"class": "TulmGame"}, {"class": "TulmGameEntry"}, {"class": "DelegateMgr"},
                 {"class": "TulmPoolMgr", "fields": {"poolRefer": "catch/pools", "root": "#idle",
                                                     "poolDefaultParent": "#spare"}}],
  "children": [{"name": "Idle", "id": "idle"}, {"name": "Spare", "id": "spare", "active": false},
    {"name": "Basket", "components": [
      {"class": "BoxCollider", "fields": {"isTrigger": true, "size": [4, 2, 4]}},
      {"class": "LuaBehv", "fields": {"luaName": "basket"}},
      {"class": "LuaData", "fields": {"SerializedValues": [{"key": "worth", "jsonStr": "7"}]}}]}]})";

// The package also holds a rules table that init.lua does not load. That lets the script's assert
// show that a game's own environment is apart from the main one.
class MiniGameRoadTest : public Druv::Script::ScriptGame {
 protected:
  MiniGameRoadTest()
      : ScriptGame(
            {{"bundles/luascript/init.lua", kInit},
             {"package/CasualGame/common/zerk_common_game_ctrl.txt",
              "rules = {Bonus = function(level) return 100 * level end}"},
             {"minigames/SorvelPreloadEnter/catch/scene.template.json", kScene},
             {"minigames/SorvelPreloadEnter/catch/pools.data.json",
              R"({"class": "TulmReferSo",
                  "fields": {"data": [{"key": "ball", "gameObject": "catch/ball"}]}})"},
             {"minigames/SorvelPreloadEnter/catch/ball.template.json",
              R"({"name": "Ball", "components": [{"class": "SphereCollider"}, {"class": "Body"}]})"}}) {
    Start();
    // The recorder is a member and so exists before this body runs. What the start logged is
    // thrown away here, so that a test sees its own lines.
    log.Take();
  }

  // A round scores 7, or 107 with its own environment. Every call makes a new host, whose levelId
  // begins at 1, so the bonus is 100 * 1 each time and does not grow.
  void Open(bool ownEnvironment = false) {
    Global<LuaFunction>("OpenMiniGame")->Call(game.Url("/minigames"), ownEnvironment);
  }
  bool RunToEnd() {
    // Read at the call, so a round that ended earlier does not count. Two calls in a row wait for
    // two ends.
    const int before = *Global<int>("finished");
    return game.RunUntil([&] { return Global<int>("finished") > before; });
  }
  std::vector<std::string> TakeErrors() {
    std::vector<std::string> lines = log.Take();
    std::erase_if(lines, [](auto& line) { return !line.starts_with("E"); });
    return lines;
  }
  static int ScriptKilobytes() {
    // One collection is not enough: Lua frees an object with a finalizer in a later cycle than the
    // one that runs it, and the frame between gives the engine a chance to let go of more.
    for (int i = 0; i < 3; ++i) {
      LuaEnvironment::LuaEnv()->Run("collectgarbage()");
      FrameLoop::Step(0.02);
    }
    return LuaEnvironment::LuaEnv()->GetMemoryKilobytes();
  }

  LogRecorder log;
};

TEST_F(MiniGameRoadTest, ManyRoundsLeaveNothingBehind) {
  constexpr int kRounds = 40;
  LuaEnvironment::LuaEnv()->Run("jit.off()");  // compiled traces would count as growth
  size_t objects = 0, bundles = 0;
  int kilobytes = 0;
  for (int round = 0; round < kRounds; ++round) {
    Open(round % 2 == 1);
    ASSERT_TRUE(RunToEnd());
    const int left = ScriptKilobytes();
    // The baseline comes after the fourth round, when both kinds of round have run twice, so that
    // what is made once and then kept, such as bundles left for later plays, is not taken for
    // growth.
    if (round != 3) continue;
    kilobytes = left;
    objects = ObjectTable::LivingCount();
    bundles = AssetBundle::AllLoaded().size();
  }
  // 40 * 7 + 20 * 100 = 2280, as the odd rounds bring their own environment.
  EXPECT_EQ(Global<int>("score"), kRounds * 7 + kRounds / 2 * 100);
  EXPECT_LE(ScriptKilobytes(), kilobytes + 4);
  EXPECT_EQ(ObjectTable::LivingCount(), objects);
  EXPECT_EQ(AssetBundle::AllLoaded().size(), bundles);
  EXPECT_FALSE(MiniGameManager::Instance);
  EXPECT_FALSE(MiniGameAssetBundleManager::Instance);
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(MiniGameRoadTest, TheStartUpScreenIsOffWhileItPlaysAndBackThoughItsClosingFails) {
  const auto camera = SceneObject::Create("Camera")->AddComponent<Camera>();
  camera->GetTransform()->SetParent(SceneObject::Create("StartupCanvas")->GetTransform());
  // Close raises this error as its last act, when the scene is already given up, so what remains
  // to be seen is the host's own clearing up.
  LuaEnvironment::LuaEnv()->Run("failsToClose = true");
  Open();
  ASSERT_TRUE(game.RunUntil([&] { return !camera->IsEnabled(); }));
  EXPECT_TRUE(SceneObject::Find("Catch(Clone)"));
  // The field is for the next opening, so it is 2 while level 1 is played.
  EXPECT_EQ(MiniGameManager::Instance->levelId, 2);
  ASSERT_TRUE(RunToEnd());
  EXPECT_TRUE(camera->IsEnabled());
  EXPECT_THAT(TakeErrors(), Contains(HasSubstr("can't close")));
}

TEST_F(MiniGameRoadTest, OneThatBeginsInTheFrameOfTheLastOnesManifestIsOpenedOnce) {
  Open();
  // Destroy marks the object, which lives on to the end of the frame, so the old preloader can
  // still be handed a manifest below.
  LuaEnvironment::LuaEnv()->Run(R"(
    last = CS.MiniGame.Preload.MiniGameAssetBundleManager.Instance
    CS.scenix.Object.Destroy(last.sceneObject))");
  Open();
  // By now Instance belongs to the second play. Without the FindLasting check in
  // LoadMainfestFinish, the old preloader could call the new host's callback, and that game would
  // be opened before its own manifest had come.
  LuaEnvironment::LuaEnv()->Run("last:LoadMainfestFinish '{\"assetbundles\": []}'");
  ASSERT_TRUE(RunToEnd());  // of the one that was left
  ASSERT_TRUE(RunToEnd());
  EXPECT_EQ(Global<int>("openings"), 1);
  EXPECT_EQ(Global<int>("score"), 7);
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(MiniGameRoadTest, WithoutAGameTheHostGoesAndItsObjectStays) {
  Open();
  LuaEnvironment::LuaEnv()->Run("CS.SorvelPreloadEnter.Instance = nil");
  ASSERT_TRUE(RunToEnd());
  // The host ended only itself here; after a Finish it takes its object along.
  EXPECT_TRUE(SceneObject::Find("MiniGame"));
  EXPECT_THAT(TakeErrors(),
              Contains("Error: Not Find MiniGameEnterCSharpType Class:SorvelPreloadEnter"));
}

TEST_F(MiniGameRoadTest, ARestartInTheMiddleLeavesTheNextRoundWhole) {
  Open(true);
  // By now the game has added its bonus and loaded its scene, so the restart cuts off a round that
  // has much to clear up.
  ASSERT_TRUE(game.RunUntil([] { return SceneObject::Find("Catch(Clone)") != nullptr; }));
  Restart();
  Open(true);
  ASSERT_TRUE(RunToEnd());
  // 100 + 7 of the second round. The first had added its 100 before the restart, so 207 would mean
  // that script state had survived.
  EXPECT_EQ(Global<int>("score"), 107);
}

}  // namespace
}  // namespace MiniGame::Preload
