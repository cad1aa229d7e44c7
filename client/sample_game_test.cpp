/*
 * Plays the sample game of the folder "content" in the test's own process, from its launch to its
 * scripts, against a test server for its files and a peer that acts as its game server. The tests
 * step frames on a manual clock until flags set by the game's own events show that a part is done.
 * What scripts print is captured and compared at the end. Since the game keeps state in the
 * process, each game has to be stopped and its process state forgotten before the next one starts.
 */
#include <algorithm>
#include <atomic>
#include <filesystem>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "battle/playback/player/battle_event.h"
#include "core/logging/log_debug.h"
#include "core/runtime/message_manager.h"
#include "engine/asset/asset.h"
#include "engine/asset/byte_source.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/text.h"
#include "engine/draw/drawing.h"
#include "engine/entity/entity_world.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "launch/test_launch_game.h"
#include "luahost/test_script_game.h"
#include "net/test_peer.h"

namespace Druv::Script {
namespace {

using testing::AllOf;
using testing::AnyOf;
using testing::Each;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;
namespace fs = std::filesystem;

// Paths are kept relative to the folder, so that "content/pack.json" becomes "pack.json". Each
// file has to be readable, as the result of reading is used without a check.
std::vector<Base::TestGame::File> ReadSources(const fs::path& folder) {
  std::vector<Base::TestGame::File> files;
  for (const auto& entry : fs::recursive_directory_iterator(folder)) {
    if (!entry.is_regular_file()) continue;
    files.push_back({entry.path().lexically_relative(folder), *scenix::TryReadText(entry.path())});
  }
  return files;
}

// Entities show the map's villages and its one soldier.
void ExpectMapToBeDrawn() {
  for (int frame = 0; frame < 3; ++frame)
    scenix::FrameLoop::Step(0.01);  // they follow a little later
  int villages = 0;
  int soldiers = 0;
  for (const scenix::Pass& pass : scenix::Drawing::GetPasses()) {
    for (const scenix::Draw& draw : pass.draws) {
      // What is left after this has a camera, no renderer and properties of its own, which is how
      // entities are told from scene objects here. The properties have to be there before the next
      // line reads them.
      if (!pass.camera || draw.renderer || !draw.properties) continue;
      ++(draw.properties->GetFloat("_SpeedFactor") == 1 ? soldiers : villages);
    }
  }
  // Villages need only be many, but a second soldier, such as one left over from before a restart,
  // would fail the test.
  EXPECT_GT(villages, 20);
  EXPECT_EQ(soldiers, 1);
}

// Serves the sample's sources and pack settings through the base, and adds a game server that the
// test itself speaks for.
class SampleGame : public ScriptGame {
 protected:
  SampleGame() : ScriptGame(ReadSources("content"), *scenix::TryReadText("content/pack.json")) {
    // The peer's port is known only at run time, so the address is made up when the game asks for
    // it. The flag tells the test that the game is about to connect.
    game.misbehave = [this](const auto& request) -> std::optional<scenix::TestServer::Answer> {
      if (request.target != "/game_server") return std::nullopt;
      isGameServerKnown = true;
      return {{.body = "127.0.0.1:" + std::to_string(gameServer.GetPort())}};
    };
  }

  ~SampleGame() override {
    // The handler above uses members of this class, which are destroyed before those of the base.
    // The game is therefore stopped while they still exist.
    game.Stop();
    Launch::ForgetTheProcess();
  }

  void AnswerTheGreeting() {
    // When this fails, only this method returns and the calling test goes on.
    ASSERT_TRUE(game.RunUntil([&] { return isGameServerKnown.load(); }));
    gameServer.Accept();
    const std::string greeting = Frame(ServerMessage(500, "hail"));
    // As many bytes are read as the expected frame has, so a game that sends something else shows
    // up as a difference.
    EXPECT_EQ(gameServer.Read(greeting.size()), greeting);
    gameServer.Send(Frame(ServerMessage(500, "well met")));
    EXPECT_EQ(gameServer.Read(1), "");  // the game hangs up
  }

  TestPeer gameServer;
  std::atomic<bool> isGameServerKnown = false;
};

TEST_F(SampleGame, ReachesItsScriptsAlsoAsTheSecondInAProcess) {
  const scenix::LogRecorder log;
  testing::internal::CaptureStdout();
  // The second round starts in a process where a game has already run, so state that survives Stop
  // and ForgetTheProcess would keep it from reaching its scripts. The resources are opened anew
  // for each round.
  for (int round = 1; round <= 2; ++round) {
    scenix::Resources::Open(scenix::ByteSource::Open((game.Package() / "resources").string()));
    scenix::Time::SetManual(true);
    scenix::Scenes::LoadAsync(0);
    // Instance is tested first, as there is none until the launch has got that far.
    EXPECT_TRUE(game.RunUntil([] {
      return LuaManager::Instance && LuaManager::Instance->UpdateFunc;
    })) << round;
    game.Stop();
    Launch::ForgetTheProcess();
  }
  testing::internal::GetCapturedStdout();
}

// What a new member of the team sees first.
TEST_F(SampleGame, TellsItsStoryWithoutAnError) {
  scenix::LogRecorder log;
  testing::internal::CaptureStdout();
  int arrived = 0;
  bool isResumed = false;
  // Listeners are added before the scene is loaded, so that no early event is missed.
  Base::MessageManager::AddListener("arrived", [&] { ++arrived; });
  // Holds the latest state only: it stays false until the game has been told that it is no longer
  // paused, and a further pause sets it back.
  MainLoop::OnApplicationPauseHandler.Add([&](bool isPaused) { isResumed = !isPaused; });
  bool isFought = false;
  // Each battle event overwrites this, so it is true only while "BattleEnd" is the latest one.
  Battle::BattleEvent::OnBattleEvent.Add([&](const auto& name) { isFought = name == "BattleEnd"; });
  bool hasMarched = false;
  Base::MessageManager::AddListener("marched", [&] { hasMarched = true; });
  scenix::Time::SetManual(true);
  scenix::Scenes::LoadAsync(0);
  AnswerTheGreeting();
  // All four have to hold in the same moment, not one after another.
  EXPECT_TRUE(game.RunUntil([&] { return arrived >= 3 && isResumed && isFought && hasMarched; }));
  EXPECT_TRUE(game.RunUntil([] { return !scenix::SceneObject::Find("MiniGame"); }));
  EXPECT_TRUE(Base::TestGame::LoadText("art/late/story.txt"));  // the game has it by then
  ExpectMapToBeDrawn();

  // A weak pointer doesn't keep the world alive, so it can show below that the restart has let go
  // of the first one.
  const std::weak_ptr<scenix::EntityWorld> firstWorld = scenix::EntityWorld::GetDefault();
  LuaEnvironment::LuaEnv()->Run("require 'restart'()");
  // This step has to come before the listener is added again, or the new one would go with the old
  // ones.
  scenix::FrameLoop::Step(0);  // the old game's listeners go
  hasMarched = false;
  Base::MessageManager::AddListener("marched", [&] { hasMarched = true; });
  EXPECT_TRUE(game.RunUntil([&] { return hasMarched; }));
  EXPECT_TRUE(firstWorld.expired());
  ExpectMapToBeDrawn();

  // The script's callback broadcasts "fought" through the same message manager, which brings the
  // end of the duel back to this flag.
  bool isFoughtAgain = false;
  Base::MessageManager::AddListener("fought", [&] { isFoughtAgain = true; });
  LuaEnvironment::LuaEnv()->Run(
      "require 'duel'.Fight(function() CS.Druv.Base.MessageManager.Broadcast 'fought' end)");
  EXPECT_TRUE(game.RunUntil([&] { return isFoughtAgain; }));

  const std::string story = testing::internal::GetCapturedStdout();
  // Whole lines are compared, so one that merely contains this text doesn't count. The duel asked
  // for just above is among the three.
  EXPECT_EQ(std::ranges::count(scenix::Split(story, '\n'), "the duel is over"), 3);
  EXPECT_THAT(
      story,
      AllOf(HasSubstr("season 7 has its bundles in 'se/s7/'"), HasSubstr("Ada arrives"),
            HasSubstr("a letter comes: The gates"), HasSubstr("back again"),
            HasSubstr("guest 10001 logs in"), HasSubstr("the player drags the map to 51"),
            HasSubstr("the army stands at 500, 520"), HasSubstr("the band plays for 90 seconds"),
            HasSubstr("the game server answers: well met"),
            HasSubstr("Apple falls into the basket: 7 points"),
            HasSubstr("the hero takes 100 health from the guard")));
  // The updater marks its start at the level of errors.
  EXPECT_THAT(log.Take(), Each(AnyOf(Not(AnyOf(StartsWith("Error"), StartsWith("Exception"))),
                                     HasSubstr(" InitStart = "))));
  Base::LogDebug::Instance()->Destroy();
}

}  // namespace
}  // namespace Druv::Script
