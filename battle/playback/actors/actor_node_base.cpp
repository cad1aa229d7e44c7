/*
 * Holds the card of one actor on the battle field and passes placement, animation and reset on to
 * it. AttachActor finds or adds the Card on a model and fits it to the node's bounds, and
 * DettachActor restores and releases it. A background model has a card of its own beside it.
 * Animator calls do nothing while no card is attached, so tracks can call them at any time.
 */
#include "battle/playback/actors/actor_node_base.h"

#include "battle/playback/actors/card.h"
#include "battle/playback/actors/role.h"
#include "battle/presentation/effects/skill_effect_config.h"
#include "engine/animation/animator.h"
#include "engine/base/log.h"
#include "engine/effects/particle_system.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using namespace scenix;

// Transforms just two opposite corners. Corners (-1,-1) and (1,1) under scale 2 at x = 5 become
// (3,-2) and (7,2). This fits nodes that are moved or scaled; under a rotation two corners don't
// describe the whole box.
Bounds CornersInWorld(const Bounds& local, const Transform& space) {
  return Bounds::Between(space.TransformPoint(local.Min()), space.TransformPoint(local.Max()));
}

// Worked out at each call, so it follows the node when it moves.
Bounds ActorNodeBase::aligmentBounds() const {
  return CornersInWorld(bounds, *GetTransform());
}

bool ActorNodeBase::manualBound() const {
  return (static_cast<int>(flags) & static_cast<int>(Flag::ManualBound)) != 0;
}

// A model that already has a Card keeps it, so attaching it again doesn't add a second. The model
// must not be null.
Ref<Card> ActorNodeBase::CardOf(Model model) {
  const auto present = model->GetComponent<Card>();
  return present ? present : model->AddComponent<Card>();
}

// Overwrites the card held so far without releasing it, so DettachActor has to be called before
// another actor is attached.
void ActorNodeBase::AttachActor(Model actor, bool needLoadEffect, bool) {
  card = CardOf(actor);
  // Only ever turns the shadow on; a card that already has one keeps it.
  if (isSimpleShadow) card->EnableSimpleShadow(true);
  card->SetupTransform(aligmentBounds(), GetTransform(), order);
  card->SetGrayness(0);
  if (needLoadEffect) card->LoadStandEffect();
}

void ActorNodeBase::DettachActor() {
  Detach(card);
}

void ActorNodeBase::Detach(Ref<Card>& card) {
  // Empties the caller's reference first, so a second call finds nothing and returns.
  const auto leaving = std::exchange(card, nullptr);
  if (!leaving) return;
  // The model is made active and put back to position 0 and scale 1 before Released, so it doesn't
  // carry this node's placement to its next use.
  leaving->GetSceneObject()->SetActive(true);
  leaving->GetTransform()->SetLocalPosition(Vector3(0));
  leaving->GetTransform()->SetLocalScale(Vector3(1));
  leaving->Released();
}

void ActorNodeBase::AttackTrigger(const std::string& animStr, bool loop,
                                  const std::string& loopStr) {
  Trigger(card, animStr, loop, loopStr);
}

void ActorNodeBase::Trigger(Ref<Card> card, const std::string& animStr, bool loop,
                            const std::string& loopStr) {
  if (!card || !card->animator) return;
  // The loop flag is set before the trigger, so it already holds when the triggered state begins.
  card->animator->SetBool(loopStr, loop);
  card->animator->SetTrigger(animStr);
}

void ActorNodeBase::InitAnimatior() {
  InitAnimator(card);
}

// Clears both state flags and restores normal speed, in case an earlier action changed it.
void ActorNodeBase::InitAnimator(Ref<Card> card) {
  if (!card || !card->animator) return;
  card->animator->SetBool("Show", false);
  card->animator->SetBool("Stone", false);
  card->animator->speed = 1;
}

// Only remembered here; it takes effect at the next AttachActor and doesn't touch the card in
// place.
void ActorNodeBase::EnableSimpleShadow(bool enable) {
  isSimpleShadow = enable;
}

void ActorNodeBase::ResetRenderOrder() {
  if (card) card->RevertSortingOrderOffset();
}

// The card stays attached, and the marks gathered by MarkResetting are dropped.
void ActorNodeBase::Reset() {
  if (card) card->Reset();
  resetFlag = 0;
}

void ActorNodeBase::Clear() {}

// Marks add up until Reset. An unsupported one is logged, but its bits are still set.
void ActorNodeBase::MarkResetting(ActorNodeResetting resetting) {
  const auto bits = static_cast<int32_t>(resetting);
  if (resetting != ActorNodeResetting::HideBg) {
    Log::Error("unsupported ActorNodeResetting type:{0}", bits);
  }
  resetFlag |= bits;
}

// Null keeps the present background. The position is zeroed after the change of parent, as it is
// relative to the parent.
void ActorNodeBase::SetBackground(Model bg) {
  if (!bg) return;
  backgroundCard = CardOf(bg);
  bg->GetTransform()->SetParent(GetTransform(), true);
  bg->GetTransform()->SetLocalPosition(Vector3(0));
}

// Changes only the stencil; the background card stays attached.
void ActorNodeBase::ClearBackground() {
  if (backgroundCard) backgroundCard->SetupStencil(1, 0);
}

// The effect is placed before its particles start, so they begin at the right spot. Either
// component may be missing, but the object itself must not be null.
void ActorNodeBase::PlayShowUIEffect(Ref<SceneObject> effectObjdect) {
  if (const auto placement = effectObjdect->GetComponent<SkillEffectConfig>()) {
    placement->Initialize(0, this);
    placement->Tweak(this);
  }
  if (const auto particles = effectObjdect->GetComponent<ParticleSystem>()) particles->Play();
}

namespace {
using N = ActorNodeBase;
const bool kActorNodeResetting =
    RegisterEnum<N::ActorNodeResetting, N::ActorNodeResetting::HideBg>();
const bool kFlags = RegisterEnum<N::Flag, N::Flag::UseRayBackground, N::Flag::ManualBound>();
// manualBound and aligmentBounds are registered as properties because they are worked out on
// reading; the stored values behind them, flags and bounds, are fields.
const auto kNode = Register<ActorNodeBase, Component>()
                       .Method<&N::AttackTrigger>()
                       .Method<&N::EnableSimpleShadow>()
                       .Method<&N::AttachActor>()
                       .Method<&N::ResetRenderOrder>()
                       .Method<&N::InitAnimatior>()
                       .Method<&N::DettachActor>()
                       .Method<&N::Reset>()
                       .Method<&N::Clear>()
                       .Method<&N::PlayShowUIEffect>()
                       .Method<&N::MarkResetting>()
                       .Method<&N::SetBackground>()
                       .Method<&N::ClearBackground>()
                       .Property<&N::manualBound>()
                       .Property<&N::aligmentBounds>()
                       .Field<&N::flags>()
                       .Field<&N::order>()
                       .Field<&N::bounds>()
                       .Field<&N::vb>()
                       .Field<&N::ib>()
                       .Field<&N::isSimpleShadow>()
                       .Field<&N::resetFlag>()
                       .Field<&N::card>()
                       .Field<&N::backgroundCard>()
                       .Field<&N::role>();
}  // namespace

}  // namespace Druv::Battle
