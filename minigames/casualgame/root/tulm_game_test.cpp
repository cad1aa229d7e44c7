/*
 * Runs small scenes to pin down how the game root, its managers and its event bus behave over
 * time. The tests place a root, drive it from Lua and by counted frames, and then compare the
 * notes, log lines and problems that came out. Frame counts and the order of notes are part of
 * what is checked, so one more frame or log line can break a test. The second fixture adds four
 * subscribers and works on the root's DelegateMgr.
 */
#include "minigames/casualgame/root/tulm_game.h"

#include <gmock/gmock.h>

#include "engine/object/register.h"
#include "engine/scene/scenes.h"
#include "minigames/casualgame/root/delegate_mgr.h"
#include "minigames/test_mini_scene.h"

namespace CasualGame::lib_Pelvar::TulmG {
namespace {

using namespace scenix;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Asks to be waited for and never reports itself inited, so the scene stays back until a test
// calls SetAysncInitBool or removes it.
class SlowMgr : public TulmManager<SlowMgr> {
 public:
  bool needAysncInit() const override { return true; }
};
// The name given here reappears in the name of the object that _Instance() makes.
const auto kSlow = Register<SlowMgr, TulmBehvSingleton>("Tests.SlowMgr");

using TulmGameTest = zerk::MiniScene;

// The inner handler is registered while the outer one runs and still comes before "second", so a
// registration made at that moment is not put at the end of the queue. The manager's own handler
// comes before those of the scene.
TEST_F(TulmGameTest, TheSceneIsInitedInTheFrameAfterItsLastManager) {
  PlaceGame(R"({"class": "SlowMgr"})");
  Lua(R"(local Game = TulmG.TulmGame
         Game.RegisterOnAsyncInited(function()
           Game.RegisterOnAsyncInited(function() Note("inner") end)
         end)
         Game.RegisterOnAsyncInited(function() Note("second") end)
         Find("Game", "SlowMgr"):RegisterOnAsyncInited(function() Note("manager") end))");
  Frames(2);
  // Reports twice on purpose: "manager" must be noted once all the same.
  Lua("for _ = 1, 2 do Find('Game', 'SlowMgr'):SetAysncInitBool(true) end");
  Frames();
  EXPECT_FALSE(TulmGame::IsInited);
  Frames();
  EXPECT_EQ(TakeNotes(), "manager inner second");
  const std::string waiting = "Log: TulmGame.IsAllAysncInited() : False";
  EXPECT_THAT(log.Take(), ElementsAre("Log: Add mgr start!", "Log: wait all mgr inited!", waiting,
                                      waiting, "Log: Add mgr done!", "Log: mgr inited"));

  // The state is static and outlives the root unless it is reset. The end of a root must clear it
  // without being taken for the end of the application.
  DestroyImmediate(SceneObject::Find("Game"));
  EXPECT_FALSE(TulmGame::IsInited);
  EXPECT_FALSE(TulmGame::ApplicationIsQuitting());
  EXPECT_FALSE(TulmGame::GetMgr<SlowMgr>());
}

// SlowMgr never reports here, so IsInited can only turn true because the manager was removed. The
// second removal finds nothing and returns false, and the manager's object goes with it.
TEST_F(TulmGameTest, AManagerThatIsRemovedIsNotWaitedFor) {
  PlaceGame({}, R"({"name": "Slow", "components": [{"class": "SlowMgr"}]})");
  Frames(3);
  EXPECT_TRUE(TulmGame::RemoveMgr(ClassOf<SlowMgr>()));
  EXPECT_FALSE(TulmGame::RemoveMgr(ClassOf<SlowMgr>()));
  Frames(2);
  EXPECT_TRUE(TulmGame::IsInited);
  EXPECT_FALSE(SceneObject::Find("Slow"));
}

// The order of the look-ups matters: by name the inactive ConfigMgr is unknown at first, the
// look-up by class finds it, and from then on the name works too. A second UIMgr gives way to the
// first, but may be added under another name. The numbers in the object names go on from 3 to 4.
// CameraMgr then stands for a UIMgr, so asking for it by class fails.
TEST_F(TulmGameTest, ManagersAreRegisteredByNameAndKeepIt) {
  PlaceGame(R"({"class": "DelegateMgr"})",
            R"({"name": "Asleep", "active": false, "components": [{"class": "ConfigMgr"}]})");
  Frames(2);
  Lua(R"(local Game = TulmG.TulmGame
         Same(Game.GetMgr("ConfigMgr"), nil)
         Same(Game.GetMgr(Pelvar.ConfigMgr).name, "Asleep")
         Same(Game.GetMgr("ConfigMgr").name, "Asleep")
         local made = Game.AddMgr(Pelvar.UIMgr)
         Same(made.name, "3:UIMgr"); Same(made.sceneObject.parent.name, "Game")
         Same(Game.AddMgr(Pelvar.UIMgr), made)
         local other = CS.scenix.SceneObject.Create("Other"):AddComponent(Pelvar.UIMgr)
         Same(Game.AddMgr(other), made)
         Same(Game.AddMgrByName(other, "CameraMgr").name, "4:CameraMgr")
         Fails(function() Game.GetMgr(Pelvar.CameraMgr) end, "is no"))");
  EXPECT_THAT(TakeProblems(), ElementsAre("Warning: mgr exist : CasualGame.lib_Pelvar.UIMgr"));
}

// Without a game nothing is made. Within a game the first call makes the manager, but once that
// one is destroyed the same game gets no second one. The next game brings its own SlowMgr, and
// that becomes the instance.
TEST_F(TulmGameTest, AManagersInstanceIsMadeOnDemandAndBackWithTheNextGame) {
  EXPECT_FALSE(SlowMgr::_Instance());
  PlaceGame();
  const Ref<SlowMgr> made = SlowMgr::_Instance();
  EXPECT_EQ(made->GetName(), "(singleton) Tests.SlowMgr");
  DestroyImmediate(made->GetSceneObject());
  EXPECT_FALSE(SlowMgr::_Instance());
  DestroyImmediate(SceneObject::Find("Game"));
  PlaceGame(R"({"class": "SlowMgr"})");
  EXPECT_EQ(SlowMgr::_Instance(), Find<SlowMgr>("Game"));
}

// Both fields refer to the scene object by its id, and reading them back must give the Camera
// component on it.
TEST_F(TulmGameTest, TheRootsCamerasAreStored) {
  Place(R"({"name": "Game", "id": "game", "components": [{"class": "Camera"},
            {"class": "TulmGame", "fields": {"_mainCam": "#game", "_uiCam": "#game"}}]})");
  Lua(R"(local game, camera = Find("Game", TulmG.TulmGame), Find("Game", CS.scenix.Camera)
         Same(game.mainCam, camera); Same(game.uiCam, camera))");
}

// Old and new root overlap here, so the end of the old managers must not clear an instance that
// already belongs to the new ones.
TEST_F(TulmGameTest, AGameThatTakesTheLastOnesPlaceHasItsOwnManagersAsInstances) {
  const std::string game = R"({"name": "Game", "components": [{"class": "TulmGame"},
    {"class": "TulmGameEntry"}, {"class": "DelegateMgr"}]})";
  Scenes::AddSource("level.scene", R"({"objects": [)" + game + "]}", {});
  const char* check = "Same(TulmG.DelegateMgr._Instance, Find('Game', 'DelegateMgr'))";
  for (int round = 0; round < 3; ++round) {
    Lua("CS.scenix.Scenes.LoadAsync('level')");  // its objects are made before the old ones end
    Frames(3);
    Lua(check);
  }
  // Destroy, unlike DestroyImmediate, leaves the old root in place for now, so the new one wakes
  // while it still exists.
  Destroy(SceneObject::Find("Game"));
  Place(game);  // and this one even wakes before
  Frames();
  Lua(check);
}

TEST_F(TulmGameTest, ASetUpThatFailsIsLoggedAndTheLaterOnesRun) {
  // The shared tail of both objects: it closes the name and adds the LuaBehv, so only "Bad" and
  // "Good" differ.
  const std::string behv = R"(", "components": [{"class": "LuaBehv"}]})";
  PlaceGame(R"({"class": "TulmLocalizeMgr"})",
            R"({"name": "Bad)" + behv + R"(, {"name": "Good)" + behv);
  // Set before the first frame, since the LuaBehvs hand over their objects only once the scene is
  // inited. The error for "Bad" must stop neither "Good" nor the handler registered later.
  Lua(R"(TulmG.TulmGame.Instance.createLuaComponentDel = function(object)
           if object.name == "Bad" then error("no such script") end
           Note(object.name)
         end)");
  Frames();
  Lua("TulmG.TulmGame.RegisterOnAsyncInited(function() Note('last') end)");
  Frames();
  EXPECT_EQ(TakeNotes(), "Good last");
  Lua("assert(TulmG.TulmGame.IsInited and Pelvar.TulmLocalizeMgr._Instance.isAsyncInited)");
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("no such script"), HasSubstr("LanguageCsv")));
}

class EventBusTest : public zerk::MiniScene {
 protected:
  // Game, s and Saying are Lua globals because each later call of Lua is a chunk of its own and
  // could not see locals. Saying returns a new function each time, so a test that wants to take an
  // action back has to keep the function.
  EventBusTest() {
    PlaceGame(R"({"class": "DelegateMgr"})");
    Lua(R"(Game, s = TulmG.TulmGame, {}
           for i = 1, 4 do s[i] = CS.scenix.SceneObject.Create("S"):AddComponent(TulmG.TulmBehv) end
           function Saying(word) return function() Note(word) end end)");
  }
  // Returns only what this one event caused, as long as the notes were taken before it.
  static std::string Fire(const std::string& arguments) {
    Lua("Game.FireAction(" + arguments + ")");
    return TakeNotes();
  }
};

// Leaving out the target means the root: "root" is heard for Game.Instance and not for s[4]. A nil
// key is an event of its own, with "none" as its subscriber.
TEST_F(EventBusTest, AnEventIsItsTrimmedKeyAndItsTarget) {
  Lua(R"(Game.SubAcion(s[1], Saying("a"), "hit", s[4]); Game.SubAcion(s[1], Saying("b"), "hit ", s[4])
         Game.SubAcion(s[1], Saying("root"), "hit"); Game.SubAcion(s[1], Saying("none"), nil))");
  EXPECT_EQ(Fire("' hit', s[4]"), "a b");
  EXPECT_EQ(Fire("'hit', s[3]"), "");
  EXPECT_EQ(Fire("'hit', Game.Instance"), "root");
  EXPECT_EQ(Fire("''"), "");
  EXPECT_EQ(Fire("nil"), "none");
  log.Take();
  Lua("Game.UnSubAction(s[1], print, 'miss')");
  EXPECT_THAT(log.Take(), ElementsAre("Log: 不存在delegate： miss"));
}

// Subscriber 2 leaves the middle slot and 4 moves into it, hence 1 4 3 and not 1 3 4.
TEST_F(EventBusTest, ANewSubscriberTakesTheSlotOfOneThatLeft) {
  Lua(R"(for i = 1, 3 do Game.SubAcion(s[i], Saying(i), "go") end
         Game.UnSubAll(s[2])
         Game.SubAcion(s[4], Saying(4), "go"))");
  EXPECT_EQ(Fire("'go'"), "1 4 3");
}

// Unlike UnSubAll, UnSubAction leaves the emptied slot with its owner. So 4 is put at the end, and
// 2 is back between 1 and 3 when it subscribes again.
TEST_F(EventBusTest, ASubscriberThatTakesItsLastActionBackKeepsItsPlace) {
  Lua(R"(second = Saying(2)
         for i = 1, 3 do Game.SubAcion(s[i], i == 2 and second or Saying(i), "go") end
         Game.UnSubAction(s[2], second, "go")
         Game.SubAcion(s[4], Saying(4), "go"))");
  EXPECT_EQ(Fire("'go'"), "1 3 4");
  Lua("Game.SubAcion(s[2], second, 'go')");
  EXPECT_EQ(Fire("'go'"), "1 2 3 4");
}

// In the first round "dropped" is skipped, as its subscriber left before its turn, and "new" has
// to wait although it was added. In the second round "new" speaks from the slot that s[2] gave up,
// between "stays" and "last".
TEST_F(EventBusTest, HandlersMayChangeTheirEventAndEndWithTheirSubscriber) {
  // Declared as a local function so that Once can name itself when it unsubscribes.
  Lua(R"(local function Once()
           Note("once")
           Game.UnSubAction(s[1], Once, "go")
           Game.UnSubAll(s[2])
           Game.SubAcion(s[4], Saying("new"), "go")
         end
         Game.SubAcion(s[1], Once, "go"); Game.SubAcion(s[1], Saying("stays"), "go")
         Game.SubAcion(s[2], Saying("dropped"), "go"); Game.SubAcion(s[3], Saying("last"), "go"))");
  EXPECT_EQ(Fire("'go'"), "once stays last");
  EXPECT_EQ(Fire("'go'"), "stays new last");
  Lua("CS.scenix.Object.DestroyImmediate(s[1])");
  EXPECT_EQ(Fire("'go'"), "new last");
  EXPECT_THAT(TakeProblems(), IsEmpty());

  DestroyImmediate(Find<DelegateMgr>("Game"));
  EXPECT_EQ(Fire("'go'"), "");
  EXPECT_THAT(TakeProblems(), ElementsAre("Warning: no delegate Mgr ,Tried"));
}

// An event is its argument type together with its key. So 1 has no key and finds nobody, 3.0f is a
// float event, and 5 comes after the UnSub, which leaves 2 and 4. The second handler of the same
// subscriber is ignored, or -1 would be heard.
TEST_F(EventBusTest, TypedEventsKeepTheFirstHandlerAndCollectTasks) {
  DelegateMgr& bus = *Find<DelegateMgr>("Game");
  const auto subers = SceneObject::FindComponents<TulmBehv>();
  std::vector<int> heard;
  const auto task = std::make_shared<Task>();
  bus.Sub<int>(
      subers[2], [&](int value) { heard.push_back(value); }, "a");
  bus.Sub<int>(
      subers[2], [&](int) { heard.push_back(-1); }, "a");
  EXPECT_EQ(bus.FireAsync(1), nullptr);
  EXPECT_TRUE(bus.FireAsync(2, " a ")->IsDone());
  bus.Fire(3.0f, "a");

  bus.Sub<int>(
      subers[3], [&](int) { return task; }, "a");
  // The collected task waits for the one the second subscriber returned, and takes over its error.
  const SharedRef<Task> all = bus.FireAsync(4, "a");
  EXPECT_FALSE(all->IsDone());
  task->Complete(std::make_exception_ptr(Error("late")));
  EXPECT_TRUE(all->IsDone() && all->GetError());
  bus.UnSub<int>(subers[2], "a");
  bus.Fire(5, "a");
  EXPECT_THAT(heard, ElementsAre(2, 4));
}

}  // namespace
}  // namespace CasualGame::lib_Pelvar::TulmG
