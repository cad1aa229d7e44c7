/*
 * Puts a character model on a slot of the battle layout and passes on to its card and its bar what
 * happens to the slot. AttachActor does most of the work: it restores the node's scale, hands the
 * layout's band scales to the card, places it, and then sets up shadows, effect, bar and mesh. The
 * other methods act on the card attached last and skip it when there is none. Two static helpers
 * test points against triangles.
 */
#include "battle/playback/actors/battle_actor_node.h"

#include <algorithm>

#include "battle/playback/actors/card.h"
#include "battle/playback/layout/battle_actor_manager.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/presentation/hud/battle_hud.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using namespace scenix;

namespace {
// Gives each node order a block of its own, so order 3 starts at 3000 and order 4 at 4000.
constexpr int32_t kSortingOrdersOfANode = 1000;
}

void BattleActorNode::AttachActor(Model actor, bool needLoadEffect, bool useMeshSimplify) {
  // Against another right team the node may have been left at any scale.
  if (!authoredScale_) authoredScale_ = GetTransform()->GetLocalScale();
  // Undoes what SetScale did for an earlier model. It comes before the card is placed, as the card
  // sits under this node.
  GetTransform()->SetLocalScale(*authoredScale_);
  card = CardOf(actor);
  if (manager && manager->hub) {
    const std::vector<float>& scales = manager->hub->layerScale;
    // Copies no more entries than both lists have, so a short list in the hub leaves the card's
    // remaining scales alone. This must precede SetupTransform, which picks the card's scale from
    // the list.
    std::copy_n(scales.begin(), std::min(scales.size(), card->layerScale.size()),
                card->layerScale.begin());
  }
  card->SetupTransform(aligmentBounds(), GetTransform(), order);
  if (isSimpleShadow) card->EnableSimpleShadow(true);
  // The two -1 keep the shadow's angle and length.
  card->SetupShadow(-1, -1, 0);
  // Needed for reused models, since Card::Released switches the shadow off.
  card->EnableShadow(true);
  card->EnableRealTimeShadow(false);
  if (needLoadEffect) card->LoadStandEffect();
  if (Hud) {
    Hud->actorNode = this;
    Hud->UpdateHudPosition();
  }
  card->SetSimplifyMesh(useMeshSimplify);
}

void BattleActorNode::DettachActor() {
  ActorNodeBase::DettachActor();
}

void BattleActorNode::AutoAssignRenderOrder() {
  if (!manager || !card) return;
  card->GetSortingOrderRange();
  // Multiplied in 64 bits, because an order above 2147483 would overflow an int32_t here.
  card->SetupSortingOrderOffset(static_cast<int32_t>(int64_t{order} * kSortingOrdersOfANode));
}

void BattleActorNode::SetScale(float scale) {
  // With an attenuation of 0.5, a scale of 0.6 becomes 0.8; with 0 the result is 1 for any scale.
  // It replaces the node's scale and doesn't multiply it, until the next AttachActor brings the
  // authored one back.
  const Vector3 weakened((scale - 1) * scaleAttenuation + 1);
  GetTransform()->SetLocalScale(weakened);
  if (Hud) Hud->SetScale(weakened);
}

void BattleActorNode::NotifyDead() {
  if (card) card->GetSceneObject()->SetActive(false);
  MarkResetting(ActorNodeResetting::HideBg);
}

// Only shows the model again. The HideBg mark set by NotifyDead stays.
void BattleActorNode::NotifyRevive() {
  if (card) card->GetSceneObject()->SetActive(true);
}

bool BattleActorNode::Intersect(const Vector2&) const {
  return false;
}

// The cross product of the edges from p3 to p1 and to p2. Its sign tells on which side of the line
// through p2 and p3 the point p1 lies, and 0 means on the line.
float BattleActorNode::sign(const Vector2& p1, const Vector2& p2, const Vector2& p3) {
  return (p1.x - p3.x) * (p2.y - p3.y) - (p2.x - p3.x) * (p1.y - p3.y);
}

bool BattleActorNode::PointInTriangle(const Vector2& pt, const Vector2& v1, const Vector2& v2,
                                      const Vector2& v3) {
  // A point inside has all three edges on the same side, whichever way round the corners are
  // given. A zero belongs to neither side, so it never rules a point out, and edges and corners
  // count as inside.
  const auto [lowest, highest] =
      std::minmax({sign(pt, v1, v2), sign(pt, v2, v3), sign(pt, v3, v1)});
  return !(lowest < 0 && highest > 0);
}

namespace {
using enum BubbleStyle;
const bool kCorners = RegisterEnum<BubbleStyle, TopLeft, TopRight, BottomLeft, BottomRight>();
// Makes the class known by its members' names. A method or field added to the class is not
// included until it is listed here.
const auto kBattleActorNode = Register<BattleActorNode, ActorNodeBase>()
                                  .Method<&BattleActorNode::AttachActor>()
                                  .Method<&BattleActorNode::DettachActor>()
                                  .Method<&BattleActorNode::AutoAssignRenderOrder>()
                                  .Method<&BattleActorNode::SetScale>()
                                  .Method<&BattleActorNode::NotifyDead>()
                                  .Method<&BattleActorNode::NotifyRevive>()
                                  .Method<&BattleActorNode::Intersect>()
                                  .Method<&BattleActorNode::sign>()
                                  .Method<&BattleActorNode::PointInTriangle>()
                                  .Field<&BattleActorNode::manager>()
                                  .Field<&BattleActorNode::Hud>()
                                  .Field<&BattleActorNode::Frame>()
                                  .Field<&BattleActorNode::torward>()
                                  .Field<&BattleActorNode::bubbleStyle>()
                                  .Field<&BattleActorNode::scaleAttenuation>()
                                  .Field<&BattleActorNode::Position>()
                                  .Field<&BattleActorNode::row>()
                                  .Field<&BattleActorNode::area>();
}  // namespace

}  // namespace Druv::Battle
