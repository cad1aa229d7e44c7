#pragma once

#include <optional>
#include <string>

#include "engine/scene/component.h"

namespace scenix {
class UIImage;
class UIText;
}  // namespace scenix

namespace Druv::Battle {

class BattleTalkingBubbleManager;

// A speech bubble that is a part of the layout. The scripts have its text.
class BattleStaticBubble : public scenix::Component {
 public:
  void Awake() override;
  void Show(const std::optional<std::string>& t);  // no text hides it

  int32_t bubbleId = 0;
  scenix::Ref<BattleTalkingBubbleManager> manager;
  scenix::Ref<scenix::UIImage> image;
  scenix::Ref<scenix::UIText> text;
};

// For the scripts: how far above a hero its marker stands.
class BattleSelectHeroHud : public scenix::Component {
 public:
  float headOffset = 1;
};

}  // namespace Druv::Battle
