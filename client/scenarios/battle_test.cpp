#include <gtest/gtest.h>

#include "battle/playback/test_battle.h"
#include "client/scenarios/test_scenario.h"

namespace client {
namespace {

using Druv::Battle::TestBattle;

// The battle tests' layout with all that a layout can have.
TestBattle::Additions WholeStage(int bossPosition) {
  return {.hubFields = R"("outsideManager": "#films", "outsideManagerNew": "#films",)",
          .cameraComponents = R"(, {"class": "CameraBrain"})",
          .children = R"(,
        {"name": "CloseUp", "position": [0, 0, -10], "components": [
          {"class": "VirtualCamera", "fields": {"priority": -1}}]},
        {"name": "Wide", "position": [0, 0, -10], "components": [{"class": "VirtualCamera"}]},
        {"name": "Lantern", "active": false},
        {"name": "Torch", "active": false},
        {"name": "Films", "id": "films", "components": [
          {"class": "UIRectangle"}, {"class": "UICanvas"}, {"class": "UIRawImage"},
          {"class": "UICanvasGroup", "fields": {"alpha": 0}},
          {"class": "BattleOutsideSkillManager", "fields": {"image": "#films", "_canvasGroup": "#films"}},
          {"class": "BattleOutsideSkillManagerNew", "fields": {"skillNamePrefabs": "shows/banners"}}]})",
          .bubbleFields = R"("staticBubbles": ["#motto"],)",
          .bubbles = R"({"name": "Motto_7", "id": "motto", "components": [
          {"class": "UIRectangle"}, {"class": "scenix.UIText"},
          {"class": "BattleStaticBubble", "fields": {"bubbleId": 5}}]})",
          .bossPosition = bossPosition};
}

TEST(BattleScenario, IsFoughtSkippedReplayedClearedAndFollowedByOthers) {
  Scenario scenario("battle");
  auto files = TestBattle::Content();
  files.push_back(TestBattle::Layout("stages/field_F3B3_F3B3_day.prefab", WholeStage(-1)));
  files.push_back(TestBattle::Layout("stages/lair_F3B3_9_night.prefab", WholeStage(7)));
  for (const auto& [path, content] : files) {
    if (!path.starts_with("bundles/luascript/")) scenario.Write(path, content);
  }
  // Battles trace these at the level of errors.
  for (const char* trace : {"播放一个战斗中过场动画", "--------->", "找不到对象", "Screen >>>> "}) {
    scenario.allowedErrors.push_back(trace);
  }
  EXPECT_TRUE(scenario.Play());
}

}  // namespace
}  // namespace client
