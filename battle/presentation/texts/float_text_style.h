#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/asset/asset.h"
#include "engine/base/ordered_map.h"
#include "engine/math/math.h"
#include "engine/ui/text/font.h"

namespace scenix {
class AnimationClip;
}

namespace Druv::Battle {

// Where a segment gets its colours: from its style, or from the caller.
enum class TextType { number = 0, buff = 1 };

class BattleFloatTextStyle : public scenix::DataAsset {
 public:
  enum class PlayerProperty { Unknown = 0, HP = 1, Segment = 2 };
  enum class AnimationDuration { Animation = 0, FixedTime = 1 };

  struct ScaleRange {
    float max = 1;
    float scale = 1;
  };
  // A scale by the share of health that a hit takes, or by the hit's number: that of the first
  // range that reaches so far, else of the last.
  struct ScaleInfo {
    PlayerProperty playerProperty = PlayerProperty::Unknown;
    bool enable = false;
    std::vector<ScaleRange> scaleRanges;
  };
  struct AnimationInfo {
    AnimationDuration durationType = AnimationDuration::Animation;
    float duration = 1;  // FixedTime: the last frame stays until then; -1: for ever
  };

  scenix::Vector3 GetScale() const;
  void SetScale(const scenix::Vector3& value);

  std::string styleName;
  scenix::Ref<scenix::Font> font;
  scenix::Ref<scenix::AnimationClip> animation;
  int32_t fontSize = 0;  // 0: the text element's
  scenix::FontStyle fontStyle = scenix::FontStyle::Normal;
  scenix::Color color;   // top
  scenix::Color color2;  // bottom
  TextType type = TextType::number;
  std::vector<ScaleInfo> scaleInfos;
  scenix::Vector3 scale{1};     // changed while the game runs, for all texts of the style
  std::string identifyingName;  // of an icon; may be empty
  AnimationInfo animationInfo;
};

class BattleFloatTextStyleCollection : public scenix::DataAsset {
 public:
  using Style = scenix::Ref<BattleFloatTextStyle>;

  void OnLoaded() override;
  // The last one of that name. When there is none, that is logged.
  Style GetStyleByName(const std::string& name) const;

  std::vector<Style> styles;
  scenix::OrderedMap<std::string, Style> stylesmap;
};

}  // namespace Druv::Battle
