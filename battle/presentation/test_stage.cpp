/*
 * Plays a skill made by hand in a loaded battle and looks up what it put into the scene. SetUp
 * leaves an empty timeline in `skill`; a test adds its tracks and then calls Cast, which binds and
 * starts it. Instances finds the copies that came out of it.
 */
#include "battle/presentation/test_stage.h"

#include "battle/playback/player/battle_event.h"
#include "engine/scene/stored.h"

namespace Druv::Battle {

void TestStage::SetUp() {
  TestBattle::SetUp();
  Describe({0, 1, 2, 6, 7, 8});
  Load();
  Pass(kFrame);
  skill = scenix::Create<scenix::Timeline>();
  caster = RoleOf(kCaster);
  log.Take();
}

scenix::SharedRef<EpisodeAction> TestStage::Cast(const std::vector<RoleIds>& targets, uint32_t by) {
  const auto action = std::make_shared<EpisodeAction>();
  action->player = player;
  action->skill = skill;
  action->caster = by;
  action->role = RoleOf(by);
  action->targets = targets;
  // There is a slot for each group of targets, while rootSourceIds takes the ids in one row: {{6,
  // 7}, {8}} makes two slots and 6, 7, 8.
  action->onHitAction.resize(targets.size());
  for (const RoleIds& hit : targets)
    action->rootSourceIds.insert(action->rootSourceIds.end(), hit.begin(), hit.end());
  // The lambda holds `action` by reference, so it has to run before Cast returns.
  action->role->PlayDirector(action, SkillType::Unknown, [&](auto director, auto timeline) {
    BattleEvent::OnRoundActionBind(director, timeline, action);
  });
  Pass(kFrame);
  return action;
}

TestStage::Object TestStage::Template(std::string_view text) {
  return scenix::ReadTemplate(text, "a test's template", {});
}

std::vector<TestStage::Object> TestStage::Instances(const std::string& name) {
  std::vector<Object> found;
  for (const auto& place : scenix::SceneObject::FindComponents<scenix::Transform>()) {
    const Object object = place->GetSceneObject();
    // An object marked destroyed may still be found in the scene, but no longer counts as in use.
    if (object->GetName() == name + "(Clone)" && !object->IsMarkedDestroyed())
      found.push_back(object);
  }
  return found;
}

}  // namespace Druv::Battle
