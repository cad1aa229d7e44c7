/*
 * Runs battles for tests in a game whose time moves only when frames are stepped. SetUp starts the
 * game, builds the player's scene object by hand and subscribes to the battle's events, which the
 * listeners turn into texts in `events`. A test then describes a battle, loads it and lets frames
 * pass, in that order. PassUntilEnd reads the same `events` that a test takes, while messages
 * gather apart in `log`.
 */
#include "battle/playback/test_battle.h"

#include <algorithm>

#include "assets/bundles/asset_bundle_manager.h"
#include "battle/playback/loading/background_loader.h"
#include "battle/playback/loading/layout_directory.h"
#include "battle/presentation/binding/battle_assistant.h"
#include "battle/presentation/stage/lensrig_controller.h"
#include "engine/device/input.h"
#include "engine/frame/frame_loop.h"
#include "engine/rig/target_group.h"
#include "engine/timeline/director.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

// A free function, since the base class needs the whole list before any member of TestBattle
// exists.
std::vector<TestBattle::File> WithContent(const std::vector<TestBattle::File>& more) {
  std::vector<TestBattle::File> files = TestBattle::Content();
  files.insert(files.end(), more.begin(), more.end());
  return files;
}

}  // namespace

TestBattle::TestBattle(const std::vector<File>& moreContent)
    : ScriptGame(WithContent(moreContent)) {}

void TestBattle::SetUp() {
  // The order counts: objects need a started game, and the script reads BattlePlayer.Instance,
  // which needs the player.
  Start();
  MakePlayer();
  Listen();
  RunScript("player = CS.Druv.Battle.BattlePlayer.Instance");
  // Drops what the setup logged, so that TakeErrors reports the test's own lines.
  log.Take();
}

void TestBattle::MakePlayer() {
  const auto object = SceneObject::Create("BattlePlayer");
  object->AddComponent<Director>();
  object->AddComponent<LensrigController>()->targetGroup = object->AddComponent<TargetGroup>();
  player = object->AddComponent<BattlePlayer>();
  // Added after the player and to the same object, because BattleAssistant::Awake looks for the
  // BattlePlayer there.
  object->AddComponent<BattleAssistant>();
  player->layoutDirectory = Create<BattleLayoutDirectory>();
  player->layoutDirectory->directory = "layouts";
  // Content() has a source for the second name only, which is kLayout. A test that needs the first
  // brings its file through `moreContent`.
  player->layoutDirectory->names = {"any_F1B0_F1B0_any", "any_F3B3_F3B3_any"};
  player->backgroundDirectory = Create<BattleBackgroundDirectory>();
  player->backgroundDirectory->names = {"sky.prefab"};
}

void TestBattle::Listen() {
  using E = BattleEvent;
  E::OnBattleEvent.Add([this](const std::string& name) { events.push_back(name); });
  E::OnRoundBegin.Add([this](int32_t round) { events.push_back(Format("round {0}", round)); });
  E::OnRoleDeadInfo.Add([this](uint32_t id) { events.push_back(Format("dead {0}", id)); });
  E::OnBattleHpChange.Add([this](int32_t damage, uint32_t, uint32_t target) {
    events.push_back(Format("damage {0} to {1}", damage, target));
  });
  E::OnBattleLuaCallBack.Add(
      [this](const std::string& text, Ref<Object>) { events.push_back(text); });
}

void TestBattle::Describe(const std::vector<int32_t>& positions) {
  player->BattleBegin(kLayout);
  // The seed is a constant, so that random choices drawn from it repeat from run to run.
  player->InitializeRandom(7);
  for (const int32_t position : positions) {
    const auto id = static_cast<uint32_t>(position);
    player->RegisterActor(id, position, "hero.prefab");
    player->SetActorHudData(id, 100, 0, 100, 100, 1, "", false, 1, false);
  }
}

void TestBattle::Load() {
  bool isLoaded = false;
  const Delegate<void()> note = [&] { isLoaded = true; };
  // Added before the call of Load, so that a completion raised within it is noticed too. The
  // delegate refers to a local variable and must be removed before the return. EXPECT_TRUE doesn't
  // leave the function, so this happens after a failure as well.
  BattleEvent::OnLoadingCompleted.Add(note);
  player->Load();
  EXPECT_TRUE(game.RunUntil([&] { return isLoaded; })) << testing::PrintToString(log.Take());
  BattleEvent::OnLoadingCompleted.Remove(note);
}

void TestBattle::Pass(double seconds) {
  // Rounds up to whole frames: 0.5 s takes 32 steps, 0.51 s takes 33. As 1/64 is exact in binary,
  // the sum gathers no error.
  for (double passed = 0; passed < seconds; passed += kFrame) FrameLoop::Step(kFrame);
}

double TestBattle::PassUntilEnd() {
  constexpr double kLongest = 120;
  const auto ends = [&] { return std::ranges::count(events, "BattleEnd"); };
  double passed = 0;
  // Compares with the number of ends at the start, so an earlier "BattleEnd" that nobody has taken
  // doesn't count. The limit turns a battle that hangs into a failure after 120 s of game time.
  for (const auto before = ends(); ends() == before && passed < kLongest; passed += kFrame) {
    FrameLoop::Step(kFrame);
  }
  EXPECT_LT(passed, kLongest) << "the battle doesn't end";
  return passed;
}

void TestBattle::Tap(Vector2 at) {
  // Press and release come without a frame between them. The three frames after them let the game
  // respond before the test goes on.
  Input::PressTouch(0, at);
  Input::ReleaseTouch(0);
  Pass(3 * kFrame);
}

void TestBattle::RunScript(const std::string& chunk) {
  Script::LuaEnvironment::LuaEnv()->Run(chunk);
}

int32_t TestBattle::CountHolders(const std::string& bundle) {
  const auto record = Base::AssetBundleManager::GetLoadState(bundle);
  // A bundle without a record counts as one without holders.
  return record ? record->m_ReferencedCount : 0;
}

TestBattle::Texts TestBattle::TakeErrors() {
  Texts lines = log.Take();
  // Take has emptied the log by now, so the lines of other levels are lost to later calls.
  std::erase_if(lines, [](const std::string& line) { return !line.starts_with("E"); });
  return lines;
}

}  // namespace Druv::Battle
