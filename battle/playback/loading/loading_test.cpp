/*
 * Tests how a battle loads: the order and pacing of tasks, repeated and cancelled loads, missing
 * resources, and the choice of a layout. Simple counting tasks stand in for resources where pacing
 * matters, while the other tests load prefabs through the player. The fixture records the loading
 * events next to the battle's own, so a test can compare what happened frame by frame.
 */
#include <gmock/gmock.h>

#include "battle/playback/loading/background_loader.h"
#include "battle/playback/loading/layout_directory.h"
#include "battle/playback/loading/layout_loader.h"
#include "battle/playback/player/battle_random.h"
#include "battle/playback/test_battle.h"
#include "engine/draw/camera.h"
#include "engine/ui/canvas.h"

namespace Druv::Battle {
namespace {

using namespace scenix;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

// Counts its loads and becomes ready when the test says so. The test must set `unloaded` before
// Unload can run.
struct Task : Episode {
  void Load() override { ++loads; }
  void Unload() override { unloaded->push_back(this); }
  bool IsLoaded() override { return loads > 0 && isReady; }
  void CollectLoadingTask(InOut<LoadingTasks> list) override {
    list.value.push_back(shared_from_this());
  }

  int loads = 0;
  bool isReady = true;
  std::vector<Task*>* unloaded = nullptr;
};

class Loading : public TestBattle {
 protected:
  void SetUp() override {
    TestBattle::SetUp();
    BattleEvent::OnLoadingBegin.Add([this] { events.push_back("begin"); });
    BattleEvent::OnLoadingCompleted.Add([this] { events.push_back("done"); });
    BattleEvent::OnLoadingProgressChanged.Add(
        [this](float progress) { events.push_back(Format("{0:F2}", progress)); });
  }
  std::vector<Task*> AddTasks(size_t count) {
    // Without a directory the background loader adds no task, so the progress depends on the added
    // ones.
    player->backgroundDirectory = nullptr;
    std::vector<Task*> tasks;
    while (tasks.size() < count) {
      const auto task = std::make_shared<Task>();
      task->unloaded = &unloaded;
      player->AppendEpisode(task);
      // The player's episode list keeps the tasks alive; these pointers are for looking only.
      tasks.push_back(task.get());
    }
    return tasks;
  }
  Texts NextFrame() {
    Pass(kFrame);
    return TakeEvents();
  }

  std::vector<Task*> unloaded;
};

TEST_F(Loading, CountsATaskAFrameAfterItsStart) {
  const auto tasks = AddTasks(3);
  player->Load();
  EXPECT_THAT(TakeEvents(), ElementsAre("begin"));
  // One finished task of three gives 0.33. The other two are started in this frame and counted in
  // the next.
  EXPECT_THAT(NextFrame(), ElementsAre("0.00", "0.33", "0.33"));
  EXPECT_THAT(NextFrame(), ElementsAre("1.00"));
  // A quiet frame lies between full progress and the completed event.
  EXPECT_THAT(NextFrame(), IsEmpty());
  EXPECT_THAT(NextFrame(), ElementsAre("done"));
  player->Unload();
  // Unloading runs in the reverse of the loading order.
  EXPECT_THAT(unloaded, ElementsAre(tasks[2], tasks[1], tasks[0]));
}

TEST_F(Loading, StartsTheFirstTaskAloneAndThen600AtATime) {
  const auto tasks = AddTasks(700);
  for (Task* task : tasks) task->isReady = false;
  // Counts tasks loaded exactly once, so a task loaded twice would lower the number.
  const auto started = [&] { return std::ranges::count(tasks, 1, &Task::loads); };
  player->Load();
  Pass(0.1);
  EXPECT_EQ(started(), 1);
  tasks[0]->isReady = tasks[5]->isReady = true;
  Pass(kFrame);
  // The first task is ready and lets 600 more start, which makes 601.
  EXPECT_EQ(started(), 601);
  Pass(0.1);
  // Task 5 was ready as soon as it started, and its freed place goes to one more task.
  EXPECT_EQ(started(), 602);
}

TEST_F(Loading, ASecondLoadTakesOver) {
  Describe({0, 6});
  player->BeginSkill(0, "strike", 0);
  player->Load();
  // The second Load is called when the layout is there but the first load isn't over.
  ASSERT_TRUE(game.RunUntil([&] { return bool(player->hub); }));
  Load();
  Pass(1);
  EXPECT_EQ(std::ranges::count(events, "done"), 1);
  EXPECT_EQ(RoleOf(6)->node->GetName(), "Node6");
  // Two roles, two cards: the takeover must not leave a second set of models.
  EXPECT_EQ(player->hub->GetSceneObject()->GetComponentsInChildren<Card>().size(), 2u);
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(Loading, ABattleDoesWithoutWhatCannotBeHad) {
  Describe({6});
  player->SetBackground("no.sky", 0);
  player->RegisterActor(0, 0, "no.hero");
  // This prefab serves as a model elsewhere in these tests, but as a prelude it is reported like a
  // missing one.
  player->SetupPrelude("hero.prefab");
  player->SetupCutscene("no.scene");
  player->BeginSkill(6, "no.skill", 0);
  player->BeginSkill(0, "strike", 0);
  player->AppendBuffFx(6, "no.spark", 0);
  player->AppendAddSustainedBuffFx(6, 1, 1, "no.aura", 0, 0);
  player->AppendCountDamage(6, 0, 5, 0);
  Load();
  const Texts errors = TakeErrors();
  for (const std::string name :
       {"no.sky", "hero.prefab", "no.scene", "no.skill", "no.spark", "no.aura"}) {
    EXPECT_THAT(errors, Contains("Error: the battle can't load \"" + name + "\"")) << name;
  }
  EXPECT_THAT(errors, Contains("Error: role 0 can't have its model no.hero"));
  player->Play();
  PassUntilEnd();
  // The damage is still played, although the skill and effects around it are missing.
  EXPECT_THAT(events, Contains("damage 5 to 6"));
}

TEST_F(Loading, WithoutItsLayoutABattleNeverCountsAsLoaded) {
  // The first path names nothing, and the second is refused as a layout; both end in the same
  // error.
  for (const char* path : {"no.layout", "mask.prefab"}) {
    player->BattleBegin(path);
    player->Load();
    ASSERT_TRUE(game.RunUntil([&] { return player->layoutLoader->HasFailed(); }));
    Pass(0.25);
    EXPECT_THAT(TakeErrors(), Contains(Format("Error: the battle can't load \"{0}\"", path)));
    // Progress stays at 0.00 and no "done" follows, because the battle can't do without its
    // layout.
    EXPECT_THAT(TakeEvents(), ElementsAre("begin", "0.00"));
    player->ClearBattle();
  }
  Describe({0});
  Load();
}

TEST_F(Loading, WhatArrivesForAClearedBattleGoesBack) {
  Describe({0});
  player->Load();
  Pass(kFrame);  // the layout is asked for
  player->ClearBattle();
  Describe({1});
  Load();
  // One hub remains: the layout requested for the cleared battle must not stay beside the new one.
  EXPECT_EQ(SceneObject::FindComponents<BattleComponentHub>().size(), 1u);

  player->ClearBattleRightPals();
  player->RegisterActor(7, 7, "hero.prefab");
  // Holding the role keeps it alive past ClearBattle, so that its object can be checked
  // afterwards.
  const auto late = RoleOf(7);
  late->Load();
  player->ClearBattle();
  Pass(0.5);
  EXPECT_FALSE(late->roleGO);
  EXPECT_THAT(SceneObject::FindComponents<Card>(), IsEmpty());
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(Loading, SetsTheStageUpAnewForEachBattle) {
  const auto screen = SceneObject::Create("Screen");
  const auto ownCamera = screen->AddComponent<Camera>();
  player->UICanvas = screen->AddComponent<UICanvas>();
  // The second round shows that clearing restored what the first had changed.
  for (int battle = 0; battle < 2; ++battle) {
    Describe({0});
    player->SetBackground("sky.prefab", 3);
    Load();
    EXPECT_EQ(player->backgroundLoader->background->GetTransform()->GetPosition().y, 3);
    EXPECT_EQ(player->UICanvas->GetCamera(), player->hub->battleCamera);
    player->ClearBattle();
    EXPECT_EQ(player->UICanvas->GetCamera(), ownCamera);
    EXPECT_FALSE(player->hub);
  }
}

Occupied Positions(std::initializer_list<size_t> positions) {
  Occupied layout(kPositions);
  // Positions must be below 12, since operator[] doesn't check.
  for (const size_t position : positions) layout[position] = true;
  return layout;
}

TEST_F(Loading, ScoresLayoutsByTheirSpareSlots) {
  const BattleLayoutDirectory& directory = *player->layoutDirectory;
  constexpr int32_t kTooSmall = 10000;
  // "F3B3" for 3 and 2 leaves 0 + 1 = 1. "S5" has five slots for five occupants but fails because
  // both rows are used, and "F3B" is unusable for its odd length.
  const std::tuple<const char*, int, int, int32_t> cases[] = {
      {"F3B3", 3, 2, 1}, {"f3b2", 3, 2, 0},         {"F2B3", 3, 2, kTooSmall},
      {"S6", 4, 0, 2},   {"S5", 3, 2, kTooSmall},   {"X9", 3, 2, 0},
      {"", 1, 1, 0},     {"FxB3", 0, 0, kTooSmall}, {"F3B", 0, 0, INT32_MAX}};
  for (const auto& [descriptor, front, back, score] : cases) {
    // A new cache for each case, since its key ignores the counts.
    BattleLayoutDirectory::Scores cache;
    EXPECT_EQ(directory.Evaluate(descriptor, front, back, cache), score) << descriptor;
  }
  BattleLayoutDirectory::Scores down, up;
  // The lower side is full and the upper leaves 2 + 3 = 5.
  EXPECT_EQ(directory.Evaluate("a_F3B3_F3B3_b", 3, 3, 1, 0, down, up), 5);
  // The lone "F" makes the lower side unusable, and adding the upper side's 5 must not overflow.
  EXPECT_EQ(directory.Evaluate("a_F_F3B3_b", 3, 3, 1, 0, down, up), INT32_MAX);
}

TEST_F(Loading, ChoosesAmongTheBestLayoutsByTheSeed) {
  BattleLayoutDirectory& directory = *player->layoutDirectory;
  directory.names = {"three_parts_only", "a_F3B3_F3B3_1", "a_F2B0_S1_1", "a_S2_F1B0_2",
                     "a_S1_S1_1"};
  directory.bossNames = {"b_F3B3_x_1", "b_S2_7_1", "b_S3_5_1", "b_S6_5_1"};
  directory.defaultName = "plain";
  const Occupied layout = Positions({0, 1, 6});
  // Two in front below and one above: both winners leave 0. "a_F3B3_F3B3_1" leaves 9, "a_S1_S1_1"
  // is too small below, and the first name has three parts.
  EXPECT_THAT(directory.GetValidBattleLayout(layout), ElementsAre("a_F2B0_S1_1", "a_S2_F1B0_2"));

  std::set<std::string> chosen;
  for (int32_t seed = 0; seed < 20; ++seed) {
    const auto choose = [&] {
      return directory.SelectBattleLayout(layout, std::make_shared<BattleRandom>(seed));
    };
    // Choosing twice with equal seeds must give the same path, while the set gathers what
    // different seeds give.
    EXPECT_EQ(*chosen.insert(choose()).first, choose());
  }
  EXPECT_THAT(chosen,
              UnorderedElementsAre("layouts/a_F2B0_S1_1.prefab", "layouts/a_S2_F1B0_2.prefab"));

  player->BattleBegin(5, 0);
  player->InitializeRandom(1);
  player->layoutLoader->layout = layout;
  player->layoutLoader->Load();
  // With id 5, "S3" leaves 1 slot and "S6" leaves 4. "b_S2_7_1" would fit exactly but belongs to
  // id 7.
  EXPECT_EQ(player->layoutLoader->path, "layouts/b_S3_5_1.prefab");
  directory.names.clear();
  // No random source is needed when there is nothing to draw from.
  EXPECT_EQ(directory.SelectBattleLayout(layout, nullptr), "plain");
}

}  // namespace
}  // namespace Druv::Battle
