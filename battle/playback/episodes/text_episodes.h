#pragma once

#include "battle/playback/episodes/episode.h"
#include "engine/math/math.h"

// Steps that show a text over an actor and leave it to itself.
namespace Druv::Battle {

// See BattleFloatTextManager for what the fields mean.
class EpisodeFloatText : public Episode {
 public:
  void Play(bool main) override;

  uint32_t caster = 0;
  std::string style;
  std::string text;
  std::string colors;
  float delay = 0;
  scenix::Vector2 offset{0};
};

// One floating text for all hits of a skill. Each Play shows the next entry in it, whichever
// segment was hit.
class EpisodeMultiSegmentFloatText : public Episode {
 public:
  struct SegmentInfo {
    uint32_t caster = 0;
    std::string style;  // empty: this hit shows nothing
    std::string multiStyle;
    std::string text;
    float delay = 0;
    scenix::Vector2 offset{0};
  };

  // Entries before it that are missing show nothing. Throws Error for a negative segment.
  void AppendSegment(const SegmentInfo& segmentInfo, int32_t segment);
  void Play(bool main) override;
  void Rewind();  // to before the first hit
  void Clear() override;

  std::vector<SegmentInfo> mutiSegmentInfo;
  int32_t curSegmentIdx = -1;
  int32_t floatTextUUID = -1;
};

class EpisodeTalkingBubble : public Episode {
 public:
  void Play(bool main) override;

  uint32_t caster = 0;
  std::string text;
  int32_t soundID = 0;  // for the scripts to play; 0: none
};

}  // namespace Druv::Battle
