/*
 * Lends the battle tests' content to the scenarios that fight battles. It is written into the
 * scenario's sources together with two stage layouts, which share all their additions and differ
 * in path and boss position.
 */
#include "client/scenarios/test_battle_sources.h"

#include "battle/playback/test_battle.h"

namespace client {

using Druv::Battle::TestBattle;

namespace {

// The battle tests' layout with all that a layout can have.
TestBattle::Additions WholeStage(int bossPosition) {
  // These pieces are spliced into the JSON of a layout, so their commas matter: what is added
  // behind existing entries begins with one, and fields put before others end in one. "#films" and
  // "#motto" refer to the objects whose id is films and motto.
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

}  // namespace

void AddBattleSources(Scenario& scenario) {
  auto files = TestBattle::Content();
  files.push_back(TestBattle::Layout("stages/field_F3B3_F3B3_day.prefab", WholeStage(-1)));
  files.push_back(TestBattle::Layout("stages/lair_F3B3_9_night.prefab", WholeStage(7)));
  for (const auto& [path, content] : files) {
    // The battle tests' own scripts are left out, so that they don't take the place of the
    // scenario's.
    if (!path.starts_with("bundles/luascript/")) scenario.Write(path, content);
  }
}

}  // namespace client
