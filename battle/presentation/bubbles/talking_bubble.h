#pragma once

#include <string>

#include "battle/presentation/bubbles/bubble_style.h"
#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace scenix {
class UIImage;
class UIText;
}  // namespace scenix

namespace Druv::Battle {

class BattleTalkingBubbleManager;

// A line that an actor says. It fits itself around the text, grows and fades by its manager's
// style, and then destroys its object.
class BattleTalkingBubble : public scenix::Component {
 public:
  void Awake() override;
  void Show(const std::string& t);
  scenix::Routine Play(std::string content);

  // The room that the text needs when its lines break at `maxWidth`. Leaves the text empty.
  scenix::Vector2 DeterminSize(const std::string& content);
  void SetAlpha(float alpha);
  static scenix::Color SetAlpha(const scenix::Color& color, float alpha);
  void SetScale(float scale, const scenix::Vector3& snapshot);

  float maxWidth = 200;
  BubbleStyle style = BubbleStyle::TopLeft;  // the corners that it suits
  scenix::Ref<BattleTalkingBubbleManager> manager;
  scenix::Ref<scenix::UIImage> image;
  scenix::Ref<scenix::UIText> text;

 private:
  void FitAround(const std::string& content);
};

}  // namespace Druv::Battle
