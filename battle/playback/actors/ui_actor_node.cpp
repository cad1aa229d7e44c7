/*
 * Shows a hero on a screen, turns him, and carries a second card for a summon beside him. Attack
 * triggers, animator set-up, resetting and detaching go to the base class first and then to
 * `summonCard`. Update writes the node's rotation from the sway and the fixed angles, unless
 * `allowRotate` is off. An effect shown over the hero takes his stand effect away, and a routine
 * brings it back shortly before the effect's timeline ends; detaching stops that routine. The
 * registrations at the end open the members to scripts.
 */
#include "battle/playback/actors/ui_actor_node.h"

#include <cmath>

#include "battle/playback/actors/card.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/effects/skill_effect_config.h"
#include "battle/presentation/stage/light_controller.h"
#include "engine/base/walk.h"
#include "engine/draw/renderer.h"
#include "engine/frame/time.h"
#include "engine/math/rotation.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/timeline/director.h"

namespace Druv::Battle {

using namespace scenix;

namespace {
constexpr int kRenderQueue = 2450;  // behind all that is transparent
}

void UIActorNode::Update() {
  if (!card || !allowRotate) return;
  const Vector3 amplitudes(maxAngleX, maxAngleY, maxAngleZ);
  if (amplitudes != Vector3(0)) isRotaDirty = true;
  if (!isRotaDirty) return;
  // With the default speed of pi/2 a full swing takes 4 seconds. A `maxAngleX` of 4 gives 4
  // degrees at second 1, 0 at 2 and -4 at 3.
  const Vector3 sway = amplitudes * std::sin(Time::Now() * speed);
  // The sway swings around a fixed turn about y: an offset of 180 and an `AngleY_Rotate` of 30
  // make 210.
  GetTransform()->SetLocalEulerAngles(sway + Vector3(0, angleY_offset + AngleY_Rotate, 0));
}

float UIActorNode::GetAngleYRotate() const {
  return AngleY_Rotate;
}

// Only marks the rotation as dirty, and only for a changed angle; the transform follows in Update.
void UIActorNode::SetAngleYRotate(float degrees) {
  if (std::exchange(AngleY_Rotate, degrees) != degrees) isRotaDirty = true;
}

// The base class has to go first, as the lines after it use `card`. `actor` must not be null.
void UIActorNode::AttachActor(Model actor, bool needLoadEffect, bool useMeshSimplify) {
  ActorNodeBase::AttachActor(actor, needLoadEffect, useMeshSimplify);
  card->SetupShadow(-1, -1, 0);
  // Inactive meshes are included, since they may be switched on later and must then be drawn in
  // the same queue.
  for (const auto& skin : actor->GetComponentsInChildren<SkinnedMeshRenderer>(Include::Inactive)) {
    if (const auto material = skin->GetMaterial()) material->SetRenderQueue(kRenderQueue);
  }
  // A screen may show a hero while no battle player exists; the lights are then left alone.
  const auto player = BattlePlayer::Instance;
  if (player && player->lightController) player->lightController->SwitchLight(kScreenLights);
}

// The summon is fitted to the same transform, bounds and order as the hero. The hero's own card
// isn't touched.
void UIActorNode::AttachSummonActor(Model actor, bool needLoadEffect) {
  summonCard = CardOf(actor);
  summonCard->SetupTransform(aligmentBounds(), GetTransform(), order);
  if (needLoadEffect) summonCard->LoadStandEffect();
}

// The routines stop first: a PlayTimeline still waiting would otherwise load a stand effect for
// whatever card is there when it ends.
void UIActorNode::DettachActor() {
  StopAllRoutines();
  ActorNodeBase::DettachActor();
  DettachSummon();
}

void UIActorNode::DettachSummon() {
  Detach(summonCard);
}

void UIActorNode::AttackTrigger(const std::string& animStr, bool loop, const std::string& loopStr) {
  ActorNodeBase::AttackTrigger(animStr, loop, loopStr);
  Trigger(summonCard, animStr, loop, loopStr);
}

void UIActorNode::InitAnimatior() {
  ActorNodeBase::InitAnimatior();
  InitAnimator(summonCard);
}

void UIActorNode::Reset() {
  ActorNodeBase::Reset();
  if (summonCard) summonCard->Reset();
}

// An effect without a director is left to the base class. One whose config waits keeps the stand
// effect in place and needs no routine to restore it.
void UIActorNode::PlayShowUIEffect(Ref<SceneObject> effectObjdect) {
  ActorNodeBase::PlayShowUIEffect(effectObjdect);
  const auto director = effectObjdect->GetComponent<Director>();
  if (!director) return;
  director->Play();
  const auto placement = effectObjdect->GetComponent<SkillEffectConfig>();
  if (placement && placement->GetWaitShowEffect()) return;
  if (card) card->UnloadStandEffect();
  StartRoutine(PlayTimeline(director));
}

// With a timeline of 2 seconds and an offset of 0.1, the stand effect returns at about 1.9. It
// also returns if the director stops early or is destroyed, which is why the reference is tested
// again after each frame.
Routine UIActorNode::PlayTimeline(Ref<Director> director) {
  if (!director || !director->GetTimeline()) co_return;
  const double duration = director->GetDuration();
  // A long frame may pass over the last part, and then its time is 0 again.
  while (director && director->GetState() != Director::State::Stopped &&
         duration - director->GetTime() > showEndOffset) {
    co_await NextFrame();
  }
  if (card) card->LoadStandEffect();
}

// Switching off also sets the rotation straight, and Update then leaves it so. Once switched on
// again, Update turns the node anew.
void UIActorNode::SetBackgroudActive(bool enable) {
  allowRotate = enable;
  if (!enable) GetTransform()->SetRotation(kNoRotation);
}

void UIActorNode::SetBackgroundActive(int32_t index) {
  for (int32_t i = 0; const auto& background : Walk(Backgrounds)) {
    // The count must come first in the condition, so that it advances for each entry, empty ones
    // included. Of three backgrounds, index 1 activates the second and leaves the others as they
    // are, -1 hides all three, and 5 touches none.
    if ((i++ == index || index < 0) && background) background->SetActive(index >= 0);
  }
}

void UIActorNode::SetMaskScale(const Vector2&) {
  Log::Error("UIActorNode.SetMaskScale() function is abandoned！");
}

void UIActorNode::SetMaskEnable(bool) {
  Log::Error("UIActorNode.SetMaskEnable() function is abandoned！");
}

void UIActorNode::SetEffectEnable(bool) {
  Log::Error("UIActorNode.SetEffectEnable() function is abandoned！");
}

void UIActorNode::RealesTexure() {}

namespace {
using UINode = UIActorNode;
// Scripts reach the angle in two ways: the property `angleY_Rotate` goes through the setter and
// marks a change, while the field `AngleY_Rotate` is written directly and leaves `isRotaDirty`
// alone.
const auto kUIActorNode =
    Register<UIActorNode, ActorNodeBase>()
        .Method<&UINode::Update>()
        .Method<&UINode::AttackTrigger>()
        .Method<&UINode::AttachActor>()
        .Method<&UINode::AttachSummonActor>()
        .Method<&UINode::InitAnimatior>()
        .Method<&UINode::DettachActor>()
        .Method<&UINode::DettachSummon>()
        .Method<&UINode::Reset>()
        .Method<&UINode::PlayShowUIEffect>()
        .Method<&UINode::PlayTimeline>()
        .Property<&UINode::GetAngleYRotate, &UINode::SetAngleYRotate>("angleY_Rotate")
        .Method<&UINode::SetBackgroudActive>()
        .Method<&UINode::SetBackgroundActive>()
        .Method<&UINode::SetMaskScale>()
        .Method<&UINode::SetMaskEnable>()
        .Method<&UINode::SetEffectEnable>()
        .Method<&UINode::RealesTexure>()
        .Field<&UINode::maxAngleX>()
        .Field<&UINode::maxAngleY>()
        .Field<&UINode::maxAngleZ>()
        .Field<&UINode::speed>()
        .Field<&UINode::angleY_offset>()
        .Field<&UINode::allowRotate>()
        .Field<&UINode::Backgrounds>()
        .Field<&UINode::AngleY_Rotate>()
        .Field<&UINode::isRotaDirty>()
        .Field<&UINode::summonCard>()
        .Field<&UINode::showEndOffset>();
const auto kUIActorNodeConfig = Register<UIActorNodeConfig, DataAsset>()
                                    .Field<&UIActorNodeConfig::m_size>()
                                    .Field<&UIActorNodeConfig::m_defaultAngle>()
                                    .Field<&UIActorNodeConfig::m_mainLightColor>()
                                    .Field<&UIActorNodeConfig::m_subLightColor>()
                                    .Field<&UIActorNodeConfig::m_mainLightRota>()
                                    .Field<&UIActorNodeConfig::m_subLightRota>()
                                    .Field<&UIActorNodeConfig::m_shadowAlpha>()
                                    .Field<&UIActorNodeConfig::m_shadowLength>()
                                    .Field<&UIActorNodeConfig::m_shadowAngle>()
                                    .Field<&UIActorNodeConfig::m_ambientColor>()
                                    .Field<&UIActorNodeConfig::uiobject>()
                                    .Field<&UIActorNodeConfig::defaultobject>();
}  // namespace

}  // namespace Druv::Battle
