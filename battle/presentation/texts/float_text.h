#pragma once

#include <memory>

#include "battle/presentation/bubbles/identify_collection.h"
#include "battle/presentation/texts/float_text_style.h"
#include "engine/math/color.h"

namespace scenix {
class Camera;
class SceneObject;
class Transform;
class UILabel;
class UIRectangle;
}  // namespace scenix

namespace Druv::Battle {

// One floating text on a display object, from Bind to Unbind: it waits, plays its style's clip
// while it follows a node of the scene, and may then hold still.
//
// The display object's first child is what the clip animates. It has a label for the first segment,
// and may have images "imgType" and "imagebg" for an icon and its background.
class BattleFloatText {
 public:
  using Style = scenix::Ref<BattleFloatTextStyle>;
  using Texts = const std::vector<std::string>&;
  using Icon = scenix::SharedRef<BattleAssetIdentifyCollection::IdentifyingInfo>;

  // A style and, where it wants one, an entry of colours for each text. `newMultiStyle` may stand
  // in for the first style's clip and scale. `revert` has no effect.
  void Bind(const std::vector<Style>& newStyles, scenix::Ref<scenix::SceneObject> go,
            scenix::Ref<scenix::Transform> followed, Texts textStrs, float delay, bool revert,
            const scenix::Vector2& newOffset, Style newMultiStyle, Texts colorInfos,
            const Icon& identifying);
  scenix::Ref<scenix::SceneObject> Unbind();
  bool Update(float deltaTime, scenix::Ref<scenix::Camera> camera);  // true when it is over
  bool IsEndless() const;  // it stays until it is bound again

  // "top-bottom" or "top-bottom-outline". One that can't be read is no colour.
  void SetTextColor(bool needColor, scenix::Ref<scenix::UILabel> textObj,
                    const std::string& colorInfo);
  // "rrggbb" or "rrggbbaa"; clear black for anything else.
  scenix::Pixel HexToColor(const std::string& hex) const;
  void SetIdentifying(const Icon& identifyingInfo);

  int32_t uuid = -1;
  Style style;  // the first one
  std::vector<Style> styles;
  Style multiStyle;
  scenix::Ref<scenix::SceneObject> root;
  scenix::Ref<scenix::SceneObject> animated;
  scenix::Ref<scenix::UIRectangle> rect;
  scenix::Ref<scenix::Transform> binded;
  scenix::Vector2 offset{0};       // on the canvas
  float timeElapsed = 0;           // negative while it waits
  scenix::Vector3 prePosition{0};  // of `binded`, when the text was last placed
  bool hasSyncPosition = false;
  scenix::Vector3 localScale{1};
  scenix::Vector3 tmpLocalScale{1};  // what the clip gave in this frame
  bool needScale = false;

 private:
  void ShowSegments(Texts textStrs, Texts colorInfos);
  void ShowSegment(scenix::Ref<scenix::UILabel> label, const BattleFloatTextStyle& look,
                   const std::string& colorInfo);
  void HideIcons(bool keepsIcon);
  Style GetMovingStyle() const;
  void Play(const BattleFloatTextStyle& moving);
  void Follow(scenix::Ref<scenix::Camera> camera);
};

}  // namespace Druv::Battle
