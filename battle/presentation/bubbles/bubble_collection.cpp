/*
 * Picks bubble templates and pictures out of the lists of one asset. Both selections by corner go
 * through Suiting, which filters a list; talking bubbles then draw one match at random, while
 * introductions take the first. The other getters look up a single entry. Whatever is missing
 * comes back as null, so callers have to check the result.
 */
#include "battle/presentation/bubbles/bubble_collection.h"

#include "battle/playback/player/battle_random.h"
#include "battle/presentation/bubbles/introduction_bubble.h"
#include "battle/presentation/bubbles/talking_bubble.h"
#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "ui/sprites/sprite_assets.h"

namespace Druv::Battle {

using namespace scenix;
using Collection = BattleTalkingBubbleCollection;

namespace {

// Works for both bubble lists, as their classes each have a `style`. Empty slots are skipped and
// the list's order is kept. Styles are compared as bits: a template for TopLeft and BottomLeft has
// 1 + 4 = 5, which suits BottomLeft (5 & 4 = 4) but not TopRight (5 & 2 = 0).
template <class Bubble>
std::vector<Collection::Template> Suiting(const std::vector<Ref<Bubble>>& bubbles,
                                          BubbleStyle corner) {
  std::vector<Collection::Template> suiting;
  for (const Ref<Bubble>& bubble : bubbles) {
    if (bubble && Overlap(bubble->style, corner)) suiting.push_back(bubble->GetSceneObject());
  }
  return suiting;
}

}  // namespace

Collection::Template Collection::SelectTalkingBubble(BubbleStyle styleFlag,
                                                     const SharedRef<BattleRandom>& random) const {
  const auto suiting = Suiting(bubbles, styleFlag);
  if (suiting.empty()) return nullptr;
  // The upper end has to be exclusive: with 3 matches the index must be 0, 1 or 2, and at() throws
  // for anything else. A single match is drawn for as well, so `random` is needed whenever
  // something suits.
  const int32_t index = random->Range(0, static_cast<int32_t>(suiting.size()));
  return suiting.at(static_cast<size_t>(index));
}

// The order of the asset's list decides, so the same corner gives the same template each time.
Collection::Template Collection::SelectIntroductionBubble(BubbleStyle styleFlag) const {
  const auto suiting = Suiting(introductionBubbles, styleFlag);
  return suiting.empty() ? nullptr : suiting.front();
}

Collection::Template Collection::GetSkillDetailBubble() const {
  return skillDetail;
}

// IDs start at 1 and the list at 0: ID 1 gives camps[0], and with 3 camps both 0 and 4 give null.
Ref<Sprite> Collection::GetSpriteByCampID(int32_t campID) const {
  return campID < 1 || campID > std::ssize(camps) ? nullptr
                                                  : camps[static_cast<size_t>(campID - 1)];
}

Ref<Sprite> Collection::GetCharImageByName(const std::string& name) const {
  // Logged before the check, so requests without a CharImage show up too.
  Log::Info("获取角色图片：{0}", name);
  return CharImage ? CharImage->GetSpriteByName(name) : nullptr;
}

namespace {
// These constants exist for their initializers, which register the classes. A new field needs a
// line here to be registered as well.
const auto kStyle = Register<BattleTalkingBubbleStyle, DataAsset>()
                        .Field<&BattleTalkingBubbleStyle::scale>()
                        .Field<&BattleTalkingBubbleStyle::alpha>();
const auto kBattleTalkingBubbleCollection = Register<Collection, DataAsset>()
                                                .Method<&Collection::SelectTalkingBubble>()
                                                .Method<&Collection::SelectIntroductionBubble>()
                                                .Method<&Collection::GetSkillDetailBubble>()
                                                .Method<&Collection::GetSpriteByCampID>()
                                                .Method<&Collection::GetCharImageByName>()
                                                .Field<&Collection::bubbles>()
                                                .Field<&Collection::introductionBubbles>()
                                                .Field<&Collection::camps>()
                                                .Field<&Collection::skillDetail>()
                                                .Field<&Collection::CharImage>()
                                                .Field<&Collection::ShowDuring>();
}  // namespace

}  // namespace Druv::Battle
