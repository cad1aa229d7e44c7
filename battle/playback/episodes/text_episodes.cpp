/*
 * Shows floating texts and speech bubbles at a role's node, through the managers of the layout.
 * Every Play first looks up the role, its node, the layout and the manager, and shows nothing if
 * one is missing. The text with several segments also keeps state between plays: each call moves
 * on by one segment and hands the text on show to the next one, until Rewind starts over.
 */
#include "battle/playback/episodes/text_episodes.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/role.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/bubbles/talking_bubble_manager.h"
#include "battle/presentation/texts/float_text_manager.h"
#include "engine/base/limits.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

void EpisodeFloatText::Play(bool) {
  const auto role = FindRole(caster);
  const auto hub = FindHub();
  if (!role || !role->node || !hub || !hub->textManager) return;
  hub->textManager->FloatText(style, text, role->node->GetTransform(), delay, false, offset, role,
                              colors);
}

// Segments may come in any order, and a repeated one replaces the earlier. Setting 2 and then 0
// gives three entries, with 1 left blank; Play recognises the gap by its empty style.
void EpisodeMultiSegmentFloatText::AppendSegment(const SegmentInfo& segmentInfo, int32_t segment) {
  if (segment < 0) throw Error(Format("a floating text has no segment {0}", segment));
  const size_t index = CheckedCount(segment, "segments of a floating text");
  if (index >= mutiSegmentInfo.size()) mutiSegmentInfo.resize(index + 1);
  mutiSegmentInfo[index] = segmentInfo;
}

void EpisodeMultiSegmentFloatText::Play(bool) {
  // Moves on even if nothing can be shown, so that the index keeps step with the hits: from -1 the
  // first play gets 0. The limit avoids an overflow, which is undefined for signed numbers.
  if (curSegmentIdx < INT32_MAX) ++curSegmentIdx;
  const auto index = static_cast<size_t>(curSegmentIdx);  // a negative one is huge
  if (index >= mutiSegmentInfo.size()) {
    return Log::Warning("多段伤害统计数不一致:{0},total:{1}", curSegmentIdx,
                        mutiSegmentInfo.size());
  }
  // A copy, which stays valid even if the list changes during the calls below.
  const SegmentInfo info = mutiSegmentInfo[index];
  const auto role = FindRole(info.caster);
  const auto hub = FindHub();
  if (info.style.empty() || !role || !role->node || !hub || !hub->textManager) return;

  SharedRef<BattleFloatText> previous;
  // -1 means that no text has been shown since the last Rewind. If the earlier text is already
  // gone, that is logged and the new one is shown without it.
  if (floatTextUUID != -1) {
    previous = hub->textManager->FindFloatText(floatTextUUID);
    if (!previous) Log::Error("can not find floattext:{0}", floatTextUUID);
  }
  floatTextUUID = hub->textManager->FloatText(info.style, info.text, role->node->GetTransform(),
                                              info.delay, false, info.offset, role, previous,
                                              info.multiStyle, curSegmentIdx, {});
}

// Keeps the segments, so a replay shows them again from the first. Without it, the first hit of a
// replay would already be past the end.
void EpisodeMultiSegmentFloatText::Rewind() {
  curSegmentIdx = -1;
  floatTextUUID = -1;
}

void EpisodeMultiSegmentFloatText::Clear() {
  mutiSegmentInfo.clear();
  Rewind();
  Episode::Clear();
}

void EpisodeTalkingBubble::Play(bool) {
  const auto role = FindRole(caster);
  const auto hub = FindHub();
  if (!role || !role->node || !hub || !hub->bubbleManager) return;
  hub->bubbleManager->Show(role->node, text);
  // Raised only once the bubble has been handed over, so a missing role makes no sound either; 0
  // stands for no sound.
  if (soundID != 0) RaiseGuarded(BattleEvent::OnBubbleShow, soundID);
}

namespace {
using Multi = EpisodeMultiSegmentFloatText;
const auto kText = Register<EpisodeFloatText, Episode>()
                       .Method<&EpisodeFloatText::Play>()
                       .Field<&EpisodeFloatText::caster>()
                       .Field<&EpisodeFloatText::style>()
                       .Field<&EpisodeFloatText::text>()
                       .Field<&EpisodeFloatText::colors>()
                       .Field<&EpisodeFloatText::delay>()
                       .Field<&EpisodeFloatText::offset>();
const auto kSegmentInfo = Register<Multi::SegmentInfo>()
                              .Field<&Multi::SegmentInfo::caster>()
                              .Field<&Multi::SegmentInfo::style>()
                              .Field<&Multi::SegmentInfo::multiStyle>()
                              .Field<&Multi::SegmentInfo::text>()
                              .Field<&Multi::SegmentInfo::delay>()
                              .Field<&Multi::SegmentInfo::offset>();
const auto kMulti = Register<Multi, Episode>()
                        .Method<&Multi::AppendSegment>()
                        .Method<&Multi::Play>()
                        .Method<&Multi::Clear>()
                        .Field<&Multi::mutiSegmentInfo>()
                        .Field<&Multi::curSegmentIdx>()
                        .Field<&Multi::floatTextUUID>();
const auto kBubble = Register<EpisodeTalkingBubble, Episode>()
                         .Method<&EpisodeTalkingBubble::Play>()
                         .Field<&EpisodeTalkingBubble::caster>()
                         .Field<&EpisodeTalkingBubble::text>()
                         .Field<&EpisodeTalkingBubble::soundID>();
}  // namespace

}  // namespace Druv::Battle
