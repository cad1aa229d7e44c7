#pragma once

#include <memory>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/draw/light.h"

namespace Druv::Battle {

struct LightGroup;

// Switches groups of lights, by their index. At most one group of each conflict layer is on.
class LightController : public scenix::Component {
 public:
  using Group = scenix::SharedRef<LightGroup>;

  enum class ConflictType {
    node = 1,
    skill = 2,
    lobby = 3,
    space = 4,
    other_1 = 5,
    other_2 = 6,
    other_3 = 7,
    other_4 = 8
  };

  void Start() override;  // all off, then `startOn`
  void OnDestroy() override;

  void SwitchLight(int32_t _index);   // an index without a group is reported
  void TurnOffLight(int32_t _index);  // whichever group is on in that one's layer
  void LightOn(const Group& _group) const;
  void LightOff(const Group& _group) const;

  std::vector<Group> lightGroup;
  scenix::ShadowResolution ShadowResolution = scenix::ShadowResolution::High;
  scenix::OrderedMap<ConflictType, Group> currentGroups;
  int32_t startOn = -1;  // counts from 1 on

 private:
  Group Find(int32_t index) const;
};

struct LightGroup {
  scenix::Ref<scenix::Light> mainLight;
  scenix::Ref<scenix::Light> subLight;
  bool EnableShadow = false;  // of the main light
  LightController::ConflictType confilictLayer = LightController::ConflictType::node;
};

}  // namespace Druv::Battle
