/*
 * Checks the in-process restart against a running game with scripts. A test plays the game, runs a
 * script chunk that asks for one or more restarts, and waits until the script global starts shows
 * that init has run again. What should outlive the restart, or end with it, is then looked up from
 * the scripts, the scene, the log or the requests. Script globals carry notes from the old game to
 * the new one, since the script environment stays.
 */
#include "launch/update/game_restart.h"

#include "assets/bundles/track_events.h"
#include "core/runtime/static_cleanup.h"
#include "core/runtime/test_statics.h"
#include "engine/asset/asset_bundle.h"
#include "engine/scene/scenes.h"
#include "launch/test_launch_game.h"
#include "launch/updater/assets_updator.h"
#include "luahost/lua_manager.h"

namespace Launch {
namespace {

using Druv::Base::StaticVariableCleanupManager;
using Druv::Script::LuaManager;
using global::GameReStart;
using scenix::SceneObject;
using testing::HasSubstr;

class Restart : public LaunchGame {
 protected:
  using LaunchGame::LaunchGame;
  // Reads the counter before the script runs, then waits for exactly one more. With starts at 1 it
  // waits for 2, so a restart that never arrives gives false.
  static bool Again(const std::string& script = "restart()") {
    const int64_t starts = Run("return starts").ToInt();
    Run(script);
    return RunUntil([&] { return Run("return starts").ToInt() == starts + 1; });
  }
  // The object would survive a plain change of scene, so whether it ends is up to the restart's
  // own keep list.
  static scenix::Ref<SceneObject> Keep(const char* name) {
    const auto object = SceneObject::Create(name);
    object->KeepAcrossScenes();
    return object;
  }
};

// Music is on the list with the value false and has to end just like Other, which isn't listed:
// the value counts, not the presence of the name.
TEST_F(Restart, ComesBackToTheScriptsWithOnlyTheKeptObjects) {
  ASSERT_TRUE(Play());
  GameReStart::AddIgnoreBehvName("Chat");
  GameReStart::ignoreBehvNameDic->Set("Music", false);
  const auto chat = Keep("Chat"), music = Keep("Music"), other = Keep("Other");
  ASSERT_TRUE(Again());
  EXPECT_TRUE(chat);
  EXPECT_FALSE(music || other);
  EXPECT_EQ(events["asset_updator_start"]["is_resatrt_game"], true);
  EXPECT_EQ(CountRequests("/launch/"), 1u);
  EXPECT_EQ(game.LoadText("art/late/story.txt"), "a story");
  EXPECT_THAT(Log(), testing::Not(HasSubstr("Exception:")));
}

// First is registered twice but leaves a single "a", Gone is taken out again, and the broken
// callback is logged without keeping the one after it from adding "b".
TEST_F(Restart, CallbacksComeOnceInOrderPastOneThatFailsAndNotAtTheNextRestart) {
  ASSERT_TRUE(Play());
  ASSERT_TRUE(Again(R"(
    notes = ""
    local function First() notes = notes .. "a" end
    local function Gone() notes = notes .. "x" end
    local service = CS.GameReStart.Instance
    for _, callback in ipairs {First, First, Gone, function() error "broken" end,
                               function() notes = notes .. "b" end} do
      service:RegisterCallback(callback)
    end
    service:UnregisterCallback(Gone)
    restart())"));
  // Had the callbacks been kept for this second restart, they would add to the notes again and
  // "ab" would no longer match.
  ASSERT_TRUE(Again());
  EXPECT_EQ(Run("return notes"), "ab");
  EXPECT_THAT(Log(), HasSubstr("Callback execution failed:"));
}

// The registered callback gives "a" and joins with "c"; the callback of the call itself gives "b"
// and joins with AskForEver; "e" joins last. The joined ones follow in that order, so the notes
// read "abcde". AskForEver asks again while it is being called, and that request must not add
// another "d".
TEST_F(Restart, AnotherOneJoinsItAndHasItsCallbackCalled) {
  ASSERT_TRUE(Play());
  ASSERT_TRUE(Again(R"(
    notes = ""
    local service = CS.GameReStart.Instance
    local function Note(letter) return function() notes = notes .. letter end end
    local function AskForEver()
      notes = notes .. "d"
      service:ExecuteCallbacks(AskForEver)
    end
    service:RegisterCallback(function()
      notes = notes .. "a"
      service:ExecuteCallbacks(Note "c")
    end)
    service:ExecuteCallbacks(function()
      notes = notes .. "b"
      package.loaded.init = nil
      service:ExecuteCallbacks(AskForEver)
    end)
    service:ExecuteCallbacks(Note "e"))"));
  EXPECT_EQ(Run("return notes"), "abcde");
  // Leaves time for a further restart to show itself. The first start and one restart make 2,
  // however many requests joined.
  RunFor(1);
  EXPECT_EQ(Run("return starts").ToInt(), 2);
}

// The listeners hold a banner that belongs to the old scene and is gone after the restart. One is
// added before restart() and one after it in the same chunk, so both moments are covered; the
// broadcast must still reach the new listener.
TEST_F(Restart, AListenerOfTheOldGameDoesNotStopThoseOfTheNew) {
  ASSERT_TRUE(Play());
  ASSERT_TRUE(Again(R"(
    local banner = CS.scenix.SceneObject.Create "Banner"
    local function Listen()
      CS.Druv.Base.MessageManager.AddListener("login", function() banner:SetActive(true) end)
    end
    Listen()
    restart()
    Listen())"));
  EXPECT_EQ(Run(R"(
    local heard = false
    CS.Druv.Base.MessageManager.AddListener("login", function() heard = true end)
    CS.Druv.Base.MessageManager.Broadcast "login"
    return heard)"),
            true);
}

// Calls the service directly and forgets only init, so nothing in this chunk removes the listener.
TEST_F(Restart, ListenersStayUnlessTheScriptsClearThem) {
  ASSERT_TRUE(Play());
  ASSERT_TRUE(Again(R"(
    CS.Druv.Base.MessageManager.AddListener("chat", function() heard = true end)
    CS.GameReStart.Instance:ExecuteCallbacks(function() package.loaded.init = nil end))"));
  EXPECT_EQ(Run("CS.Druv.Base.MessageManager.Broadcast 'chat' return heard"), true);
}

// Lua consults __newindex only for absent keys, so edition is cleared first: an assignment to it
// in the next start then meets the handler that raises. The __metatable field also makes a plain
// setmetatable on _G fail.
TEST_F(Restart, TheNextGameMaySetGlobalsThatTheOldOneRefuses) {
  ASSERT_TRUE(Play());
  EXPECT_TRUE(Again(R"(
    edition = nil
    setmetatable(_G, {__metatable = "protected", __newindex = function() error "no more globals" end})
    restart())"));
}

TEST_F(Restart, TwiceInAFrameOrInTheMiddleOfOneItStillArrives) {
  ASSERT_TRUE(Play());
  ASSERT_TRUE(Again("restart() restart()"));
  // Asks again after 1, 4, 7 and so on up to 37 checks, so that the second request meets the first
  // restart at different stages. The predicate is false as many times as frames says: for 1 it
  // sees 1, then 0.
  for (int frames = 1; frames < 40; frames += 3) {
    Run("restart()");
    int left = frames;
    RunUntil([&] { return left-- == 0; });
    ASSERT_TRUE(Again()) << frames;
  }
}

// Each module tells in which start it was loaded. The game starts over `times` times from `place`.
class RestartInLoading : public Restart {
 protected:
  // At restarts the game when the place matches and times is above zero, counting down first so
  // that the chain ends. Unless isBroken raises an error, the old init runs on after restart() and
  // keeps requiring modules, which the next game must not find in place of its own.
  RestartInLoading()
      : Restart({{"bundles/luascript/init.lua", R"(
                   starts = (starts or 0) + 1
                   restart = require "restart"
                   function At(here)
                     if here ~= place or times == 0 then return end
                     times = times - 1
                     restart()
                     restart()
                     if isBroken then error "a slip" end
                   end
                   At "before the others"
                   first = require "first"
                   last = require "last"
                   At "after the others"
                   function Update() end
                   return result)"},
                 {"bundles/luascript/first.lua", R"(
                   At "in a module"
                   return {start = starts, inner = require "inner"})"},
                 {"bundles/luascript/inner.lua", "At 'in an inner module' return {start = starts}"},
                 {"bundles/luascript/last.lua", R"(
                   require "restart"
                   return {start = starts})"},
                 {"bundles/luascript/late.lua", "At 'in a late module' return {start = starts}"}}) {
  }
};

// A nil result makes require store true for init, while 'a result' is stored itself, so both ways
// of filling package.loaded are tried.
TEST_F(RestartInLoading, EachGameHasItsOwnModules) {
  ASSERT_TRUE(Play());
  int64_t starts = 1;
  for (const char* isBroken : {"false", "true"}) {
    for (const char* result : {"nil", "'a result'"}) {
      for (const char* place :
           {"before the others", "in a module", "in an inner module", "after the others"}) {
        SCOPED_TRACE(scenix::Format("{0}, giving {1}, broken: {2}", place, result, isBroken));
        Run(scenix::Format("place, result, isBroken, times = '{0}', {1}, {2}, 2 restart()", place,
                           result, isBroken));
        // One restart comes from the chunk above and two from times, so starts goes from 1 to 4 in
        // the first round. It rises on init's first line, before the modules load, hence the wait
        // for UpdateFunc as well.
        starts += 3;
        ASSERT_TRUE(RunUntil([&] {
          return Run("return starts").ToInt() == starts && LuaManager::Instance->UpdateFunc;
        }));
        EXPECT_EQ(Run("return table.concat({first.start, first.inner.start, last.start}, ' ')"),
                  scenix::Format("{0} {0} {0}", starts));
      }
    }
    // The log covers both passes, so the one without errors has to come first.
    EXPECT_EQ(Log().find("Exception:") != std::string::npos, isBroken == std::string("true"));
  }
}

// The restart is asked while late is still loading in start 1, so late must report 2 afterwards.
// The plain restart makes 3, and the second round expects 4.
TEST_F(RestartInLoading, AModuleThatTheRunningGameWasLoadingIsLoadedAnew) {
  ASSERT_TRUE(Play());
  for (int64_t starts = 2; starts <= 4; starts += 2) {
    ASSERT_TRUE(Again("place, times = 'in a late module', 1 require 'late'"));
    EXPECT_EQ(Run("times = 0 return require 'late'.start").ToInt(), starts);
    ASSERT_TRUE(Again());
  }
}

TEST_F(Restart, TheOldGameDoesNotRunInTheRestOfTheFrame) {
  ASSERT_TRUE(Play());
  ASSERT_TRUE(Again(R"(
    local function Note() hasRun = true return -1 end
    CS.Druv.Script.BaseObject():AddTimer(0, Note)
    CS.Druv.Base.AssetLoader.LoadAssetAsync("art/note.txt", "", Note)
    restart())"));
  // Both timers are due at once. Whichever runs first restarts the game, and the other must not
  // run any more; the shared local tells them apart.
  ASSERT_TRUE(Again(R"(
    local timers = 0
    for _ = 1, 2 do
      CS.Druv.Script.BaseObject():AddTimer(0, function()
        timers = timers + 1
        if timers == 1 then restart() else hasRun = true end
        return -1
      end)
    end)"));
  EXPECT_TRUE(Run("return hasRun").IsNone());
}

// Time is stopped before the restart, in its callback, and while an object of the old scene is
// being destroyed. The flag isStopped proves that Stop really ran, and is reset each round because
// globals outlast the restart.
TEST_F(Restart, TimeRunsInTheNextGameWhoeverStoppedIt) {
  ASSERT_TRUE(Play());
  Run(R"(
    function Stop()
      CS.scenix.Time.timeScale = 0
      isStopped = true
    end
    function StopInItsCallback()
      CS.GameReStart.Instance:ExecuteCallbacks(function()
        package.loaded.init = nil
        Stop()
      end)
    end
    function StopAtAnObjectsEnd()
      local Requests = CS.Druv.Script.HTTPReq
      CS.scenix.SceneObject.Create "Old":AddComponent(Requests)
      hotfix(Requests, "OnDestroy", Stop)
      restart()
    end)");
  for (const char* stop : {"Stop() restart()", "StopInItsCallback()", "StopAtAnObjectsEnd()"}) {
    Run("isStopped = false");
    ASSERT_TRUE(Again(stop)) << stop;
    EXPECT_EQ(Run("return isStopped and CS.scenix.Time.timeScale").ToDouble(), 1) << stop;
  }
}

// Both games ask for the same asset. A request left pending by the old one must not keep the new
// one's from being answered.
TEST_F(Restart, WhatTheOldGameAsksOfAPoolAsItEndsDoesNotBlockTheNew) {
  ASSERT_TRUE(Play());
  ASSERT_TRUE(Again(R"(
    local function Ask() CS.Druv.Base.GameObjectPool.GetAsync("art/note.txt", "", function() end) end
    CS.GameReStart.Instance:ExecuteCallbacks(function()
      package.loaded.init = nil
      Ask()
    end))"));
  Run(R"(CS.Druv.Base.GameObjectPool.GetAsync("art/note.txt", "", function() isThere = true end))");
  EXPECT_TRUE(RunUntil([] { return Run("return isThere").ToBool(); }));
}

TEST_F(Restart, ASecondComponentEndsItsOwnObject) {
  const auto first = GameReStart::Instance();
  const auto second = SceneObject::Create("Second")->AddComponent<GameReStart>();
  RunFor(0.1);
  EXPECT_FALSE(second);
  EXPECT_EQ(GameReStart::Instance(), first);
}

// Fails when a static is added to AssetsUpdator without a cleanup group.
TEST(UpdaterStatics, EachSaysWhatARestartDoesWithIt) {
  EXPECT_THAT(Druv::Base::FindUngroupedStatics("global::AssetsUpdator"), testing::IsEmpty());
}

TEST_F(Restart, TwentyInARowLeaveNothingBehind) {
  ASSERT_TRUE(Play());
  const auto count = [] {
    RunFor(0.5);
    return std::tuple(StaticVariableCleanupManager::GetRegisteredTargetCount(),
                      scenix::Scenes::GetKeptRoots().size(),
                      Druv::Base::Analytics::trackEvent.Listeners()->size(),
                      global::AssetsUpdator::OnCompleted.Listeners()->size(),
                      scenix::AssetBundle::AllLoaded().size());
  };
  // The baseline is taken after one restart, so what the first one sets up for good isn't counted
  // as left behind.
  ASSERT_TRUE(Again());
  const auto before = count();
  for (int i = 0; i < 20; ++i) ASSERT_TRUE(Again());
  EXPECT_EQ(count(), before);
}

}  // namespace
}  // namespace Launch
