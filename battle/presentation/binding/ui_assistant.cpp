#include "battle/presentation/binding/ui_assistant.h"

#include <unordered_map>
#include <utility>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/presentation/register_global.h"
#include "battle/presentation/tracks/animator_tracks.h"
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

using BindingHandler = void (*)(Track& track, const UIAssistant& show);

void BindNode(Track& track, const UIAssistant& show) {
  show.director->SetBinding(&track, show.node);
}

void BindAnimator(Track& track, const UIAssistant& show) {
  const Ref<Card> card = show.node ? show.node->card : nullptr;
  show.director->SetBinding(&track, card ? card->animator : nullptr);
}

void BindAudio(Track& track, const UIAssistant& show) {
  show.director->SetBinding(&track, show.audioSource);
}

void BindFlash(Track& track, const UIAssistant& show) {
  auto& flash = static_cast<FlashTrack&>(track);
  if (!flash.IsAtCaster()) return flash.SetClipNodes({});
  flash.SetClipNodes({show.node});
  BindNode(track, show);
}

void BindSpawn(Track& track, const UIAssistant& show) {
  auto& spawn = static_cast<ParticleSpawnTrack&>(track);
  spawn.ForgetPlaces();
  if (spawn.bindingStamp > TrackBindingStamp::Binding_Src) return;
  show.director->SetBinding(&track, show.node ? show.node->GetTransform() : nullptr);
}

void BindAttack(Track& track, const UIAssistant& show) {
  auto& attack = static_cast<ParticleAttackTrack&>(track);
  attack.source = show.node;
  attack.dest.clear();
  show.director->SetBinding(&track, show.director->GetTransform());
}

const std::unordered_map<const scenix::Class*, BindingHandler> bindings = {
    {&ClassOf<AnimationSpeedTrack>(), BindNode},
    {&ClassOf<scenix::AnimationTrack>(), BindAnimator},
    {&ClassOf<AnimationTriggerTrack>(), BindAnimator},
    {&ClassOf<scenix::AudioTrack>(), BindAudio},
    {&ClassOf<CardDissolveTrack>(), BindNode},
    {&ClassOf<CardSkillTrack>(), BindNode},
    {&ClassOf<FlashTrack>(), BindFlash},
    {&ClassOf<GraynessTrack>(), BindNode},
    {&ClassOf<JumpoutTrack>(), BindNode},
    {&ClassOf<ParticleSpawnTrack>(), BindSpawn},
    {&ClassOf<ParticleAttackTrack>(), BindAttack},
    {&ClassOf<ShrinkTrack>(), BindNode},
    {&ClassOf<TransformAnimationTrack>(), BindNode},
};

}  // namespace

void UIAssistant::Play(Ref<scenix::Timeline> timeline) {
  routine.Stop();
  director->SetTimeline(timeline);
  Bind(director, timeline);
  routine = StartRoutine(PlayWork());
}

void UIAssistant::Stop() {
  std::exchange(routine, {}).Stop();
  if (IsPlaying()) director->SetTimeline(nullptr);
}

bool UIAssistant::IsPlaying() const {
  return director && director->IsPlaying();
}

void UIAssistant::RegisterHandler(const EventHandler& handler) {
  onEvent.Add(handler);
}

void UIAssistant::Bind(Ref<scenix::Director>, Ref<scenix::Timeline> timeline) {
  for (const scenix::TimelineOutput& output : timeline->GetOutputs()) {
    if (!output.sourceObject) continue;
    const auto handler = bindings.find(output.sourceObject->GetClass());
    if (handler != bindings.end()) handler->second(*output.sourceObject, *this);
  }
}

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
                                     .Method<&UIAssistant::Play>()
                                     .Method<&UIAssistant::Stop>()
                                     .Method<&UIAssistant::IsPlaying>()
                                     .Method<&UIAssistant::RegisterHandler>()
                                     .Method<&UIAssistant::Bind>()
                                     .Method<&UIAssistant::PlayWork>();

}  // namespace Druv::Battle
