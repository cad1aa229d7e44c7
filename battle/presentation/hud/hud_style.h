#pragma once

#include "engine/asset/asset.h"
#include "engine/math/math.h"

namespace scenix {
class SceneObject;
}

namespace Druv::UI {
class SpriteAssets;
}

namespace Druv::Battle {

// The look and pace that all bars of a layout share. Speeds are whole bars in a second.
class BattleHudStyle : public scenix::DataAsset {
 public:
  // What shows a bar's value: its width, its height, or its image's fill.
  enum class Direction { Default = 0, Horizontal = 1, Vertical = 2, Fill = 3 };

  Direction direction = Direction::Horizontal;
  float animatSpeed = 0.5f;
  float animatHPSpeed = 0.5f;  // only kept for the scripts
  float fadeSpeed = 0.5f;
  // A boss's bars take no more than so many seconds, however far they have to go.
  float bossHpAnimSpeed = 0.5f;
  float bossHpAnimMaxTime = 1;
  float bossMpAnimSpeed = 0.5f;
  float bossMpAnimMaxTime = 1;
  float spAnimateMaxLimit = 2;  // health and shield together, above which the shield shows full

  scenix::Ref<UI::SpriteAssets> buffIcons;
  scenix::Ref<scenix::SceneObject> buffTemplate;  // an image, with a text below it for the count
  scenix::Ref<scenix::SceneObject> mpEffect;      // while the energy is full
  scenix::Vector3 mpEffectOffset{0};
  scenix::Ref<scenix::SceneObject> hpWarningEffect;
  scenix::Vector3 hpWarningEffectOffset{0};
  float hpWarningMinLimit = 0.3f;  // the share of health below which it is low
  bool enableHpWarningBlink = false;
};

}  // namespace Druv::Battle
