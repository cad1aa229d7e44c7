/*
 * Switches lights in groups, where the groups of one conflict layer replace each other and those
 * of different layers shine together. `currentGroups` holds the lit group of each layer:
 * SwitchLight swaps the entry and then the lights, and TurnOffLight removes it. Start first makes
 * everything dark and then lights what was asked for before it ran.
 */
#include "battle/presentation/stage/light_controller.h"

#include <utility>

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using scenix::LightShadows;

namespace {

// Either light of a group may be missing.
void SetActive(const LightGroup& group, bool isOn) {
  for (const auto& light : {group.mainLight, group.subLight}) {
    if (light) light->GetSceneObject()->SetActive(isOn);
  }
}

}  // namespace

void LightController::Start() {
  // All go dark first, since the scene may come with any of them on; the groups asked for follow,
  // so that this does not put them out again.
  for (const Group& group : lightGroup) LightOff(group);
  // A battle may have asked for its light in the frame in which the scene was made.
  for (const auto& [layer, group] : currentGroups) LightOn(group);
  // Zero means no group, so the one at index 0 is lit only by a call to SwitchLight.
  if (startOn > 0) SwitchLight(startOn);
}

void LightController::OnDestroy() {
  currentGroups = {};
}

// Null for an index out of range, which SwitchLight reports and TurnOffLight passes over.
LightController::Group LightController::Find(int32_t index) const {
  const bool exists = index >= 0 && std::cmp_less(index, lightGroup.size());
  return exists ? lightGroup[static_cast<size_t>(index)] : nullptr;
}

void LightController::SwitchLight(int32_t _index) {
  if (lightGroup.empty()) return scenix::Log::Error("Light group has none");
  const Group group = Find(_index);
  if (!group) return scenix::Log::Error("Can't find light group，index ={0}", _index);
  // A layer used for the first time gives a null former group, which LightOff ignores.
  const Group former = std::exchange(currentGroups[group->confilictLayer], group);
  if (former == group) return;
  // Off before on, so that a light that both groups share ends up lit.
  LightOff(former);
  LightOn(group);
}

void LightController::TurnOffLight(int32_t _index) {
  const Group group = Find(_index);
  if (!group) return;
  // The index only picks the layer: what goes dark is the group lit there, which may be another
  // one. It is copied before the entry is erased.
  const Group current = currentGroups[group->confilictLayer];
  currentGroups.Erase(group->confilictLayer);
  LightOff(current);
}

// Shadows are set each time a group comes on, so a changed EnableShadow or ShadowResolution counts
// from the next switch. Only the main light casts any.
void LightController::LightOn(const Group& _group) const {
  if (!_group) return;
  SetActive(*_group, true);
  if (const auto main = _group->mainLight) {
    main->shadows = _group->EnableShadow ? LightShadows::Hard : LightShadows::None;
    main->shadowResolution = ShadowResolution;
  }
  if (_group->subLight) _group->subLight->shadows = LightShadows::None;
}

void LightController::LightOff(const Group& _group) const {
  if (_group) SetActive(*_group, false);
}

namespace {
using Layer = LightController::ConflictType;
const bool kLayers =
    scenix::RegisterEnum<Layer, Layer::node, Layer::skill, Layer::lobby, Layer::space,
                         Layer::other_1, Layer::other_2, Layer::other_3, Layer::other_4>();
const auto kGroup = scenix::Register<LightGroup>()
                        .Field<&LightGroup::mainLight>()
                        .Field<&LightGroup::subLight>()
                        .Field<&LightGroup::EnableShadow>()
                        .Field<&LightGroup::confilictLayer>();
const auto kController = scenix::Register<LightController, scenix::Component>()
                             .Field<&LightController::lightGroup>()
                             .Stored()
                             .Field<&LightController::ShadowResolution>()
                             .Field<&LightController::currentGroups>()
                             .Field<&LightController::startOn>()
                             .Method<&LightController::Start>()
                             .Method<&LightController::OnDestroy>()
                             .Method<&LightController::SwitchLight>()
                             .Method<&LightController::TurnOffLight>()
                             .Method<&LightController::LightOn>()
                             .Method<&LightController::LightOff>();
}  // namespace

}  // namespace Druv::Battle
