/*
 * Shows a node's card twice at once: the card itself, driven by `inner`, and a copy in a jumpout
 * node, driven by `outter`. OnGraphStart takes the jumpout node and gets the copy from the
 * character cache, or by cloning in a preview or for a node without a role. ProcessFrame sets
 * alpha and scale on both, holds the copy within the scene and fires the animator triggers.
 * OnGraphStop gives back the copy and the jumpout node. The cache answers through a callback,
 * which reads bDisposed to learn whether the play is over.
 */
#include "battle/presentation/tracks/jumpout_track.h"

#include <utility>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/actors/card_config.h"
#include "battle/playback/actors/role.h"
#include "battle/playback/layout/battle_actor_manager.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/layout/battle_jumpout_manager.h"
#include "battle/presentation/tracks/register_track.h"
#include "core/config/config.h"
#include "engine/animation/animator.h"
#include "engine/math/vectors.h"
#include "pools/game_object_pool.h"

namespace Druv::Battle {

using Base::GameObjectPool;
using scenix::Ref;
using scenix::SceneObject;
using scenix::Vector3;

namespace {

constexpr char kCharacterCache[] = "character";

// `isDone` is the caller's flag and lets the trigger go off once. With a delay of 0.3 that is the
// first frame whose progress is 0.3 or more. The flag is set even for a card without an animator.
void TriggerWhenDue(Ref<Card> card, const JumpoutBehaviour::Param& param, float progress,
                    bool& isDone) {
  if (!card || isDone || param.animatorTrigger.empty() || progress < param.animationDelay) return;
  if (card->animator) card->animator->SetTrigger(param.animatorTrigger);
  isDone = true;
}

scenix::Matrix4 LocalMatrix(const scenix::Transform& place) {
  return scenix::Compose(place.GetLocalPosition(), place.GetLocalRotation(), place.GetLocalScale());
}

}  // namespace

Ref<BattleJumpoutManager> JumpoutBehaviour::FindManager() const {
  if (!node || !node->manager || !node->manager->hub) return nullptr;
  return node->manager->hub->jumpoutManager;
}

void JumpoutBehaviour::OnGraphStart(const Playable&) {
  const auto manager = FindManager();
  // FindManager gives a manager only when there is a node, so node->card can be read after that
  // test.
  if (!Base::Config::EnableJumpOut || !manager || !node->card) return;
  bDisposed = false;
  // Kept for OnGraphStop, which must return the copy the way it came: to the cache, or by
  // destroying a clone.
  bUseCache = !scenix::Director::isPreviewing && node->role;
  jumpout = manager->AllocJumpoutNode();
  pos = node->GetTransform()->GetPosition();
  jumpout->SetPosition(pos);
  // The cache's callback uses bDisposed and jumpout, so both are set by now.
  if (bUseCache)
    AskCache(manager);
  else
    InitJumperCard(SceneObject::Instantiate(node->card->GetSceneObject()), manager);
}

void JumpoutBehaviour::AskCache(Ref<BattleJumpoutManager> manager) {
  // Holds a shared pointer to this behaviour, which keeps it alive until the answer comes, even if
  // the play has ended by then.
  const auto take = [self = shared_from_this(), manager](const Ref<scenix::Object>& object, bool) {
    if (!object) return;
    if (!self->bDisposed && manager && CardOf(self->node)) {
      self->InitJumperCard(dynamic_cast<SceneObject*>(object.Get()), manager);
      // Still null when the object has no Card. Such an object goes back to the cache, like one
      // that comes after the end of the play.
      if (self->jumperCard) return;
    }
    GameObjectPool::ReleaseWithCache(kCharacterCache, object);
  };
  GameObjectPool::GetAsyncWithCache(kCharacterCache, node->role->res, "", take, false);
}

void JumpoutBehaviour::InitJumperCard(Ref<SceneObject> jumpActor,
                                      Ref<BattleJumpoutManager> manager) {
  if (!jumpActor) return;
  jumpActor->SetActive(true);  // the pool keeps idle ones switched off
  const auto card = jumpActor->GetComponent<Card>();
  if (!card) return;
  jumperCard = card;
  card->Renew();
  if (scenix::Director::isPreviewing) card->Initialize();
  card->SetupTransform(manager->GetJumpBounds(node), jumpout, 0);
  // The node's card knows its copy from here until OnGraphStop sets this back to null.
  node->card->avatar = card;
  card->SetupLayer(jumpoutLayer);
  card->SetupStencil(1, 0);
  card->SetupSortingLayerName("Jumpout");
  // Hidden until the first ProcessFrame reads the curve, or the copy could show at full alpha
  // before its time.
  card->SetSpriteAlpha(0, outter.alphaLayer);
}

void JumpoutBehaviour::ProcessFrame(const Playable& playable, const FrameData&, Bound) {
  // Until the copy is there the node's own card is left alone as well, so the two change together.
  if (!jumperCard) return;
  // AdjustCard adds its shift to this position. Without the return to `pos` a shift made for a
  // large card would remain after the card had shrunk.
  if (const auto holder = jumperCard->GetTransform()->GetParent()) holder->SetPosition(pos);
  const float progress = playable.GetProgress();
  ProcessCard(CardOf(node), inner, progress);
  ProcessCard(jumperCard, outter, progress);
  // Comes after ProcessCard, because the scale set there decides how far the card reaches.
  if (node && node->manager) AdjustCard(jumperCard, node->manager->sceneBounds);
  TriggerWhenDue(jumperCard, outter, progress, outterAnimated);
  TriggerWhenDue(CardOf(node), inner, progress, innerAnimated);
}

void JumpoutBehaviour::ProcessCard(Ref<Card> card, const Param& param, float normalizedTime) const {
  if (!card) return;
  card->SetSpriteAlpha(param.alphaCurve.Evaluate(normalizedTime), param.alphaLayer);
  if (const auto holder = card->GetTransform()->GetParent()) {
    // The scale goes on the card's parent and replaces the former one: a curve value of 1.2 with a
    // factor of 1.5 gives 1.8 on each axis.
    holder->SetLocalScale(Vector3(param.scaleCurve.Evaluate(normalizedTime) * param.scaleFactor));
  }
}

void JumpoutBehaviour::AdjustCard(Ref<Card> card, const scenix::Bounds& scene) const {
  const auto holder = card->GetTransform()->GetParent();
  if (!holder || !card->config) return;
  // All in the space that the holder moves in.
  const scenix::Matrix4 fromCard = LocalMatrix(*holder) * LocalMatrix(*card->GetTransform());
  // A holder without a parent moves in world space, where the identity matrix changes nothing.
  const scenix::Matrix4 fromWorld =
      holder->GetParent() ? holder->GetParent()->GetWorldToLocal() : scenix::Matrix4(1);
  const Vector3 half(card->config->size / 2);
  const Vector3 low = scenix::TransformPoint(fromCard, card->config->center - half);
  const Vector3 high = scenix::TransformPoint(fromCard, card->config->center + half);
  const Vector3 sceneLow = scenix::TransformPoint(fromWorld, scene.Min());
  const Vector3 sceneHigh = scenix::TransformPoint(fromWorld, scene.Max());

  Vector3 shift{0};
  for (const int axis : {0, 1}) {
    // A high edge at 5.5 with the scene ending at 5 gives a shift of -0.5. A card that sticks out
    // on both sides is lined up with the high edge only. The z axis is not corrected.
    if (high[axis] > sceneHigh[axis])
      shift[axis] = sceneHigh[axis] - high[axis];
    else if (low[axis] < sceneLow[axis])
      shift[axis] = sceneLow[axis] - low[axis];
  }
  holder->SetLocalPosition(holder->GetLocalPosition() + shift);
}

void JumpoutBehaviour::OnGraphStop(const Playable&) {
  // Set even if no copy has come yet, so that a late answer from the cache is given back and not
  // turned into a copy that nobody would release.
  bDisposed = true;
  // Emptied while it is read, so a second stop finds no copy to release.
  if (const auto copy = std::exchange(jumperCard, nullptr)) {
    if (bUseCache)
      ReleaseCardWithCache(copy);
    else
      scenix::DestroyImmediate(copy->GetSceneObject());
    if (const auto card = CardOf(node)) card->avatar = nullptr;
  }
  // Done whether or not a copy ever came, since OnGraphStart takes the node before it asks for
  // one.
  if (const auto manager = FindManager(); manager && jumpout) {
    manager->ReleaseJumpoutNode(std::exchange(jumpout, nullptr));
  }
}

void JumpoutBehaviour::ReleaseCardWithCache(Ref<Card> card) const {
  // Both marks must be set before Reset runs. They concern what the play changed on the copy, its
  // alpha and its sorting layer, and the cache may hand the same object to another user.
  card->MarkResetting(CardResetting::CardColor);
  card->MarkResetting(CardResetting::SortingLayer);
  card->Reset();
  GameObjectPool::ReleaseWithCache(kCharacterCache, card->GetSceneObject());
}

namespace {
using Jump = JumpoutBehaviour;
const auto kParam = RegisterGlobal<Jump::Param>()
                        .Field<&Jump::Param::alphaCurve>()
                        .Field<&Jump::Param::alphaLayer>()
                        .Field<&Jump::Param::scaleCurve>()
                        .Field<&Jump::Param::scaleFactor>()
                        .Field<&Jump::Param::animatorTrigger>()
                        .Field<&Jump::Param::animationDelay>();
const auto kJumpoutBehaviour = RegisterBehaviour<Jump>()
                                   .Field<&Jump::inner>()
                                   .Field<&Jump::outter>()
                                   .Field<&Jump::jumpoutLayer>()
                                   .Field<&Jump::node>()
                                   .Field<&Jump::jumperCard>()
                                   .Field<&Jump::innerAnimated>()
                                   .Field<&Jump::outterAnimated>()
                                   .Field<&Jump::pos>()
                                   .Field<&Jump::jumpout>()
                                   .Field<&Jump::bDisposed>()
                                   .Field<&Jump::bUseCache>()
                                   .Method<&Jump::InitJumperCard>()
                                   .Method<&Jump::ProcessCard>()
                                   .Method<&Jump::AdjustCard>()
                                   .Method<&Jump::ReleaseCardWithCache>();
const auto kJumpoutClip = RegisterClip<JumpoutClip>().Field<&JumpoutClip::node>();
const auto kJumpoutTrack = RegisterTrack<JumpoutTrack>();
}  // namespace

}  // namespace Druv::Battle
