#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "battle/presentation/bubbles/bubble_style.h"
#include "engine/asset/asset.h"
#include "engine/math/curve.h"

namespace scenix {
class SceneObject;
class Sprite;
}  // namespace scenix

namespace Druv::UI {
class SpriteAssets;
}

namespace Druv::Battle {

class BattleIntroductionBubble;
class BattleRandom;
class BattleTalkingBubble;

// How a talking bubble grows and fades, over seconds. It lives as long as the longer curve.
class BattleTalkingBubbleStyle : public scenix::DataAsset {
 public:
  scenix::Curve scale;
  scenix::Curve alpha;
};

// The templates and pictures of a layout's bubbles. What it doesn't have is absent.
class BattleTalkingBubbleCollection : public scenix::DataAsset {
 public:
  using Template = scenix::Ref<scenix::SceneObject>;

  // Any that suits the corner. Nothing is drawn from `random` when none does.
  Template SelectTalkingBubble(BubbleStyle styleFlag,
                               const scenix::SharedRef<BattleRandom>& random) const;
  Template SelectIntroductionBubble(BubbleStyle styleFlag) const;  // the first that does
  Template GetSkillDetailBubble() const;
  scenix::Ref<scenix::Sprite> GetSpriteByCampID(int32_t campID) const;  // from 1 on
  scenix::Ref<scenix::Sprite> GetCharImageByName(const std::string& name) const;

  std::vector<scenix::Ref<BattleTalkingBubble>> bubbles;
  std::vector<scenix::Ref<BattleIntroductionBubble>> introductionBubbles;
  std::vector<scenix::Ref<scenix::Sprite>> camps;
  Template skillDetail;
  scenix::Ref<UI::SpriteAssets> CharImage;
  float ShowDuring = 0.4f;  // how long a skill's detail stays, once it has slid in
};

}  // namespace Druv::Battle
