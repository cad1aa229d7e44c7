#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "battle/presentation/bubbles/bubble_style.h"
#include "engine/base/ordered_map.h"
#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace scenix {
class Sprite;
class UIImage;
class UIRectangle;
class UIText;
}  // namespace scenix

namespace Druv::Battle {

class BattleTalkingBubbleManager;
struct BattleBubbleData;

// The card that introduces a tapped hero. Further taps lead from a tip to the introduction, then to
// the hero's words, and then close it. It is pooled, and finds its parts by their paths.
class BattleIntroductionBubble : public scenix::Component {
 public:
  using Text = const std::string&;
  using Label = scenix::Ref<scenix::UIText>;
  using Frame = scenix::Ref<scenix::UIRectangle>;

  enum class BubbleState {
    STATE_UNKNOWN = 0,
    STATE_INTRADUCTION = 1,
    STATE_TALKING = 2,
    STATE_TIPS_CLICK = 3
  };
  enum class Hero_Star {
    Green = 1,
    Blue,
    BluePlus,
    Purple,
    PurplePlus,
    Yellow,
    YellowPlus,
    Red,
    RedPlus,
    White,
    White_1,
    White_2,
    White_3,
    White_4,
    White_5
  };
  struct BubbleStarInfo {
    int32_t langKey = 0;
    scenix::Color color;
  };
  struct BubbleInfo {
    scenix::Vector2 sizeDelta{0};
    scenix::Vector3 localPosition{0};
  };

  void Awake() override;
  void Reset();  // before it goes back to the pool

  void SetData(const scenix::SharedRef<BattleBubbleData>& data, BubbleState state, Text tipStr);
  void SetHeroName(Text text);  // SetName to the scripts
  void SetWords(Text text);
  void SetTipWords(Text text);
  void SetIntroduction1(Text text);
  void SetIntroduction2(Text text);
  void SetCamp(scenix::Ref<scenix::Sprite> sprite);
  void SetStar(int32_t starLv);  // nothing until the scripts give texts

  void SwitchState(BubbleState state);
  void SwitchState();  // to the next one
  void onClick();
  // A frame later, makes room for introductions of more than one line.
  scenix::Routine DetermineFrameSize(float wait);
  static float Clamp1(float value, float max);  // only divides

  static const scenix::OrderedMap<std::string, scenix::Color> bubbleColor;
  static const scenix::OrderedMap<int32_t, BubbleStarInfo> kStars;

  BubbleStyle style = BubbleStyle::TopLeft;  // the corners that it suits
  float defaultHeight = 30.667f;             // of one line
  scenix::OrderedMap<int32_t, BubbleStarInfo> starDesc = kStars;

  scenix::Ref<BattleTalkingBubbleManager> manager;
  BubbleState curState = BubbleState::STATE_UNKNOWN;
  Frame bubbleFrame, textFrame1, textFrame2, stars, superStar;
  Label info1, _info1, info2, _info2;  // the second of each pair lies in the first
  Label heroName, words, tipsWord;
  scenix::Ref<scenix::UIImage> camp;
  scenix::OrderedMap<Frame, BubbleInfo> defaultBubbleInfo;  // the frames as they were made

 private:
  void ShowIntroduction(Label outer, Label inner, Text text);
  void Grow(Frame frame, float height, float up = 0);
};

}  // namespace Druv::Battle
