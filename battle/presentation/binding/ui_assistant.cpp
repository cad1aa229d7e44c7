/*
 * Plays a skill's timeline on one node, without a battle. Play halts a running show, hands the
 * timeline to the director, binds its tracks and starts a routine that raises "PlayBegin", runs
 * the director and raises "PlayEnd" once it no longer plays. Bind clears what an earlier use left
 * on a track, then finds a handler by the track's class. The handlers pick the node, its
 * transform, its card's animator, the audio source or the director's own transform. Binding comes
 * before the routine, whose first step already starts the director.
 */
#include "battle/presentation/binding/ui_assistant.h"

#include <utility>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/presentation/register_global.h"
#include "battle/presentation/tracks/animator_tracks.h"
#include "battle/presentation/tracks/battle_track.h"
#include "battle/presentation/tracks/card_skill_track.h"
#include "battle/presentation/tracks/jumpout_track.h"
#include "battle/presentation/tracks/look_tracks.h"
#include "battle/presentation/tracks/particle_attack_track.h"
#include "battle/presentation/tracks/transform_animation_track.h"
#include "engine/animation/animator.h"
#include "engine/audio/audio_source.h"
#include "engine/base/guard.h"
#include "engine/timeline/tracks.h"

namespace Druv::Battle {

using scenix::ClassOf;
using scenix::Ref;
using scenix::Track;

namespace {

void BindNode(Track& track, const UIAssistant& show) {
  show.director->SetBinding(&track, show.node);
}

// A show without a node, or a node without a card, binds null instead of failing.
void BindAnimator(Track& track, const UIAssistant& show) {
  const Ref<Card> card = show.node ? show.node->card : nullptr;
  show.director->SetBinding(&track, card ? card->animator : nullptr);
}

void BindAudio(Track& track, const UIAssistant& show) {
  show.director->SetBinding(&track, show.audioSource);
}

// A flash needs its nodes on the clips as well as a binding on the director. One meant for the
// targets returns early and keeps neither, since Bind has already cleared the track.
void BindFlash(Track& track, const UIAssistant& show) {
  auto& flash = *scenix::FromValue<Ref<FlashTrack>>(Ref(&track));
  if (!flash.IsAtCaster()) return;
  flash.SetClipNodes({show.node});
  BindNode(track, show);
}

// Relies on the order of the stamps: those up to Binding_Src are bound, while later ones such as
// Binding_Dest stay without a parent.
void BindSpawn(Track& track, const UIAssistant& show) {
  auto& spawn = *scenix::FromValue<Ref<ParticleSpawnTrack>>(Ref(&track));
  if (spawn.bindingStamp > TrackBindingStamp::Binding_Src) return;
  show.director->SetBinding(&track, show.node ? show.node->GetTransform() : nullptr);
}

// The attacker goes onto the track itself, and the binding is merely the director's transform. No
// targets are set, so the clips play with an empty `dest`.
void BindAttack(Track& track, const UIAssistant& show) {
  auto& attack = *scenix::FromValue<Ref<ParticleAttackTrack>>(Ref(&track));
  attack.source = show.node;
  show.director->SetBinding(&track, show.director->GetTransform());
}

// Gives a handler the signature that the table needs. It dereferences the track unchecked, which
// holds because Bind skips outputs without one.
template <auto Bind>
void BindOutput(const scenix::TimelineOutput& binding, Ref<UIAssistant> show) {
  Bind(*binding.sourceObject, *show);
}

}  // namespace

// Looked up with the track's own class, so a subclass needs its own entry. Kinds without one, such
// as EventTrack, MoveAttackTrack and AudioExTrack, stay unbound in a show.
const scenix::OrderedMap<const scenix::Class*, UIAssistant::BindingHandler> UIAssistant::bindings =
    {
        {&ClassOf<AnimationSpeedTrack>(), &BindOutput<BindNode>},
        {&ClassOf<scenix::AnimationTrack>(), &BindOutput<BindAnimator>},
        {&ClassOf<AnimationTriggerTrack>(), &BindOutput<BindAnimator>},
        {&ClassOf<scenix::AudioTrack>(), &BindOutput<BindAudio>},
        {&ClassOf<CardDissolveTrack>(), &BindOutput<BindNode>},
        {&ClassOf<CardSkillTrack>(), &BindOutput<BindNode>},
        {&ClassOf<FlashTrack>(), &BindOutput<BindFlash>},
        {&ClassOf<GraynessTrack>(), &BindOutput<BindNode>},
        {&ClassOf<JumpoutTrack>(), &BindOutput<BindNode>},
        {&ClassOf<ParticleSpawnTrack>(), &BindOutput<BindSpawn>},
        {&ClassOf<ParticleAttackTrack>(), &BindOutput<BindAttack>},
        {&ClassOf<ShrinkTrack>(), &BindOutput<BindNode>},
        {&ClassOf<TransformAnimationTrack>(), &BindOutput<BindNode>},
};

// The old routine is stopped first, or its loop would go on to watch the new timeline and raise a
// second "PlayEnd".
void UIAssistant::Play(Ref<scenix::Timeline> timeline) {
  routine.Stop();
  director->SetTimeline(timeline);
  Bind(director, timeline);
  routine = StartRoutine(PlayWork());
}

// The routine ends before the director does, so it can't take the halt for a normal end and raise
// "PlayEnd". The timeline is taken off only while it plays; after a show that ran out it stays.
void UIAssistant::Stop() {
  std::exchange(routine, {}).Stop();
  if (IsPlaying()) director->SetTimeline(nullptr);
}

// An absent director counts as not playing, so Stop can be called without one.
bool UIAssistant::IsPlaying() const {
  return director && director->IsPlaying();
}

void UIAssistant::RegisterHandler(const EventHandler& handler) {
  onEvent.Add(handler);
}

void UIAssistant::Bind(Ref<scenix::Director>, Ref<scenix::Timeline> timeline) {
  for (const scenix::TimelineOutput& output : timeline->GetOutputs()) {
    if (!output.sourceObject) continue;
    // A battle may have played the timeline, for its actors and for some of its hits.
    UnbindTrack(output.sourceObject);
    // The battle's binding mutes the tracks of hits that its action didn't reach, and that flag
    // stays on the timeline. Tracks without a segment keep the flag they have.
    if (SegmentOf(output.sourceObject)) output.sourceObject->muted = false;
    if (const auto* handler = bindings.Find(output.sourceObject->GetClass()))
      (*handler)(output, this);
  }
}

// Runs up to its first wait within Play. A timeline without length never waits, so its "PlayEnd"
// is raised before Play returns.
scenix::Routine UIAssistant::PlayWork() {
  scenix::RaiseGuarded(onEvent, "PlayBegin");
  director->Play();
  while (IsPlaying()) co_await scenix::NextFrame();
  scenix::RaiseGuarded(onEvent, "PlayEnd");
}

static const auto kUIAssistant = RegisterGlobal<UIAssistant, scenix::Component>()
                                     .Field<&UIAssistant::director>()
                                     .Field<&UIAssistant::node>()
                                     .Field<&UIAssistant::audioSource>()
                                     .Field<&UIAssistant::onEvent>()
                                     .Field<&UIAssistant::routine>()
                                     .NotStored()
                                     .Field<&UIAssistant::bindings>()
                                     .Method<&UIAssistant::Play>()
                                     .Method<&UIAssistant::Stop>()
                                     .Method<&UIAssistant::IsPlaying>()
                                     .Method<&UIAssistant::RegisterHandler>()
                                     .Method<&UIAssistant::Bind>()
                                     .Method<&UIAssistant::PlayWork>();

}  // namespace Druv::Battle
