/*
 * Drives animators from a skill's timeline: their speed, the caster's parameters and trigger, and
 * the camera shake. For triggers and shakes, the track hands the bound animator to its clips, each
 * clip copies it into a behaviour for the play, and the behaviour acts in the callbacks. The speed
 * behaviour instead finds its animator through the bound node, in the first frame that has one.
 * The card is shared between behaviours: it keeps the speed from before the clips and receives the
 * targets for the animator's states.
 */
#include "battle/presentation/tracks/animator_tracks.h"

#include <utility>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/presentation/effects/particle_utility.h"
#include "battle/presentation/tracks/register_track.h"
#include "engine/animation/animator.h"
#include "engine/base/log.h"

namespace Druv::Battle {

using scenix::Log;
using scenix::Ref;

namespace {
constexpr std::string_view kCanMove = "CanMove";
}

// Computed once for the whole play. A clip without length gets 0, which keeps the progress at the
// start of the curve.
void AnimationSpeedBehaviour::OnGraphStart(const Playable& playable) {
  inverseDuration = InverseDuration(playable);
}

void AnimationSpeedBehaviour::ProcessFrame(const Playable& playable, const FrameData&,
                                           Bound bound) {
  // Caught only once; until the node has a card with an animator, each frame tries again and
  // changes nothing.
  if (!animator) {
    const auto card = CardOf(AsNode(bound));
    if (!card || !card->animator) return;
    animator = card->animator;
    card_ = card;
    // This may already be another clip's speed. If the model ran at 1 and a first clip set it to
    // 2, a second clip reads 2 here but takes the 1 kept on the card.
    oldSpeed = animator->speed;
    // All clips give back what the first one found, in whichever order they are stopped.
    if (revertWhenEnd)
      card->speedBeforeClips = oldSpeed = card->speedBeforeClips.value_or(oldSpeed);
    card->MarkResetting(CardResetting::AnimationSpeed);
  }
  // In a clip of 2 seconds, 0.5 seconds in gives 0.25.
  const float progress = inverseDuration * static_cast<float>(playable.GetTime());
  animator->speed = speedCurve.keys.empty() ? speed : speedCurve.Evaluate(progress);
}

// Clearing the card's value lets the next play record the speed anew. The other clips hold their
// own copy in oldSpeed, so they still give back the right one. Without revertWhenEnd the last
// speed set remains.
void AnimationSpeedBehaviour::OnGraphStop(const Playable&) {
  if (!revertWhenEnd) return;
  if (animator) animator->speed = oldSpeed;
  if (card_) card_->speedBeforeClips.reset();
}

// The target's place is taken when the play starts, so a target that moves later does not change
// the facing. Without a target the position stays zero, which OnClipStart reads as "nothing to
// face".
void AnimationTriggerBehaviour::OnGraphStart(const Playable&) {
  if (TargetCards.empty()) return;
  if (const auto target = CardOf(TargetCards.front())) {
    mainTargetPos = target->GetTransform()->GetPosition();
  }
}

void AnimationTriggerBehaviour::OnClipStart(const Playable&, const FrameData&) {
  // The flag is set before the event runs. If the clip starts again in the same play, that is
  // logged and the parameters are not set twice, but the model still turns.
  if (std::exchange(excuted, true))
    Log::Error("excuted animator >>>> {0}", animator ? animator->GetName() : "");
  else
    ExeEvent();

  // Asked only after ExeEvent, which may clear needRote when the animator's states are to do the
  // turning.
  const auto model = GetTurnedModel();
  if (!model || mainTargetPos == scenix::Vector3(0)) return;
  tempFacing =
      ParticleUtility::GetRotation(SourceCard->GetTransform()->GetPosition(), mainTargetPos);
  model->SetLocalRotation(tempFacing);
}

void AnimationTriggerBehaviour::ProcessFrame(const Playable& playable, const FrameData&, Bound) {
  const auto model = GetTurnedModel();
  if (!model) return;
  disTime = static_cast<float>(playable.GetDuration() - playable.GetTime());
  if (disTime > roteBackTime) return;
  // Without time for turning back, the model snaps back at the end, and nothing is divided by
  // zero.
  percent = roteBackTime > 0 ? 1 - disTime / roteBackTime : 1;
  model->SetLocalRotation(scenix::Nlerp(tempFacing, scenix::kNoRotation, percent));
}

// Also covers a clip that is cut short, which would otherwise leave the model turned.
void AnimationTriggerBehaviour::OnClipPause(const Playable&, const FrameData&) {
  if (const auto model = GetTurnedModel()) model->SetLocalRotation(scenix::kNoRotation);
}

// When playback never entered the clip, the parameters and the trigger still reach the animator
// here.
void AnimationTriggerBehaviour::OnGraphStop(const Playable&) {
  if (!excuted) ExeEvent();
}

// Null means that there is nothing to turn. A result also proves that SourceCard is set, which
// OnClipStart relies on when it reads the caster's position.
Ref<scenix::Transform> AnimationTriggerBehaviour::GetTurnedModel() const {
  const auto card = CardOf(SourceCard);
  return needRote && card ? card->GetTransform() : nullptr;
}

void AnimationTriggerBehaviour::ExeEvent() {
  if (!animator) return Log::Error("Behaviour animator >>>> ");
  for (const AttachBoolConfig& conflict : ConflitBool) {
    // Checked before anything is written, so a conflict leaves the animator and needRote
    // untouched.
    if (animator->GetBool(conflict.animStr) == conflict.animBool) return;
  }
  bool canMove = false;
  for (const AttachBoolConfig& flag : boolConfig) {
    // A true CanMove is held back from the animator until the targets have been handed over below.
    if (flag.animStr == kCanMove && flag.animBool) {
      needRote = false;
      canMove = true;
    } else {
      animator->SetBool(flag.animStr, flag.animBool);
    }
  }
  for (const AttachIntConfig& number : IntConfig)
    animator->SetInteger(number.animStr, number.value);
  if (canMove && (trigger == "Ability" || trigger == "SpecialAbility")) HandOverTargets();
  // Written in every case, so that a true value left by an earlier skill is cleared.
  animator->SetBool(kCanMove, canMove);
  // The trigger comes last, when the parameters that a transition may test are in place. An empty
  // one sets the parameters only.
  if (!trigger.empty()) animator->SetTrigger(trigger);
}

// The config is created at first need and then reused, so each handover overwrites the nodes and
// targets of the one before.
void AnimationTriggerBehaviour::HandOverTargets() {
  const auto card = CardOf(SourceCard);
  if (!card) return;
  if (!card->actConfig) card->actConfig = std::make_shared<ActingConfig>();
  card->actConfig->ActingNode = SourceCard;
  card->actConfig->TargetNodes = TargetCards;
  card->actConfig->moveTo = m_moveTo;
}

void AnimationTriggerClip::Fill(AnimationTriggerBehaviour& behaviour,
                                const scenix::Director&) const {
  behaviour.animator = animator;
  behaviour.SourceCard = source;
  // An empty list leaves the targets that the behaviour copied from the template.
  if (!dests.empty()) behaviour.TargetCards = dests;
}

// The clips are cleared along with the track because FillClips returns early without an animator,
// and they would then still hold the actors of the play before.
void AnimationTriggerTrack::Unbind() {
  source = nullptr;
  dests.clear();
  for (const auto& clip : GetClipAssets<AnimationTriggerClip>()) {
    clip->animator = nullptr;
    clip->source = nullptr;
    clip->dests.clear();
  }
}

void AnimationTriggerTrack::FillClips(const scenix::Director& director) {
  const auto animator = director.GetBindingAs<scenix::Animator>(this);
  if (!animator) return;
  for (const auto& clip : GetClipAssets<AnimationTriggerClip>()) {
    clip->animator = animator;
    clip->source = source;
    clip->dests = dests;
  }
}

void CameraShakeBehaviour::OnClipStart(const Playable&, const FrameData&) {
  // A missing trigger or animator is passed over without a log, unlike in ExeEvent.
  if (!trigger.empty() && animator) animator->SetTrigger(trigger);
}

void CameraShakeClip::Fill(CameraShakeBehaviour& behaviour, const scenix::Director&) const {
  behaviour.animator = animator;
}

void CameraShakeTrack::FillClips(const scenix::Director& director) {
  for (const auto& clip : GetClipAssets<CameraShakeClip>()) {
    // Without a binding this writes null, so no animator from an earlier play is left in the clip.
    clip->animator = director.GetBindingAs<scenix::Animator>(this);
  }
}

namespace {

const auto kSpeed = RegisterBehaviour<AnimationSpeedBehaviour>()
                        .Field<&AnimationSpeedBehaviour::speedCurve>()
                        .Field<&AnimationSpeedBehaviour::speed>()
                        .Field<&AnimationSpeedBehaviour::revertWhenEnd>()
                        .Field<&AnimationSpeedBehaviour::oldSpeed>()
                        .Field<&AnimationSpeedBehaviour::animator>()
                        .Field<&AnimationSpeedBehaviour::inverseDuration>();
const auto kSpeedClip = RegisterClip<AnimationSpeedClip>();
const auto kSpeedTrack = RegisterTrack<AnimationSpeedTrack>();

using Trigger = AnimationTriggerBehaviour;
const auto kTrigger = RegisterBehaviour<Trigger>()
                          .Field<&Trigger::trigger>()
                          .Field<&Trigger::boolConfig>()
                          .Field<&Trigger::IntConfig>()
                          .Field<&Trigger::m_moveTo>()
                          .Field<&Trigger::ConflitBool>()
                          .Field<&Trigger::needRote>()
                          .Field<&Trigger::roteBackTime>()
                          .Field<&Trigger::SourceCard>()
                          .Field<&Trigger::TargetCards>()
                          .Field<&Trigger::animator>()
                          .Field<&Trigger::excuted>()
                          .Field<&Trigger::mainTargetPos>()
                          .Field<&Trigger::tempFacing>()
                          .Field<&Trigger::percent>()
                          .Field<&Trigger::disTime>()
                          .Method<&Trigger::ExeEvent>();
const auto kTriggerClip = RegisterClip<AnimationTriggerClip>()
                              .Field<&AnimationTriggerClip::animator>()
                              .Field<&AnimationTriggerClip::source>()
                              .Field<&AnimationTriggerClip::dests>();
// `segment` has to stay registered under this name, as SegmentOf looks it up by its text.
const auto kTriggerTrack = RegisterTrack<AnimationTriggerTrack>()
                               .Field<&AnimationTriggerTrack::segment>()
                               .Field<&AnimationTriggerTrack::source>()
                               .Field<&AnimationTriggerTrack::dests>();

const auto kShake = RegisterBehaviour<CameraShakeBehaviour>()
                        .Field<&CameraShakeBehaviour::trigger>()
                        .Field<&CameraShakeBehaviour::animator>();
const auto kShakeClip = RegisterClip<CameraShakeClip>().Field<&CameraShakeClip::animator>();
const auto kShakeTrack = RegisterTrack<CameraShakeTrack>();

}  // namespace

}  // namespace Druv::Battle
