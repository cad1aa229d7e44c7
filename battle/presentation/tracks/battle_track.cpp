/*
 * Implements what the battle's timeline tracks share. When a play is built, CreateMixer has the
 * track fill its clips with the bound actors, and the clips later copy them into their behaviours.
 * The other functions read a track's hit, drop old actors and help behaviours to reach a node's
 * card.
 */
#include "battle/presentation/tracks/battle_track.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/presentation/register_global.h"

namespace Druv::Battle {

using scenix::Ref;

// The field is found by name through reflection, so a kind of track takes part by registering an
// int32_t called "segment". A null track gives no value either.
std::optional<int32_t> SegmentOf(Ref<scenix::Track> track) {
  const scenix::FieldInfo* field = track ? track->GetClass()->FindField("segment") : nullptr;
  if (field == nullptr) return std::nullopt;
  return scenix::FromValue<int32_t>(field->Get(static_cast<scenix::Object*>(track.Get())));
}

void UnbindTrack(Ref<scenix::Track> track) {
  if (auto* own = dynamic_cast<BattleTrack*>(track.Get())) own->Unbind();
}

bool BattleBehaviour::HasRunOut(const FrameData& frame) {
  // A pause with no time passed, or outside of playback, does not count as the end.
  return frame.kind == FrameData::Kind::Playback && frame.deltaTime != 0;
}

float BattleBehaviour::InverseDuration(const Playable& playable) {
  return playable.GetDuration() > 0 ? 1 / static_cast<float>(playable.GetDuration()) : 0;
}

Ref<BattleActorNode> BattleBehaviour::AsNode(Bound bound) {
  return dynamic_cast<BattleActorNode*>(bound.Get());
}

Ref<Card> BattleBehaviour::CardOf(Node node) {
  return node ? node->card : nullptr;
}

// The clips are filled here because their playables copy the actors when they are created. The
// mixer itself has no inputs and does nothing.
scenix::Playable BattleTrack::CreateMixer(Ref<scenix::Director> director, int) {
  FillClips(*director);
  return {std::make_shared<DefaultMixerBehaviour>(), 0};
}

Ref<BattleActorNode> BattleTrack::GetBoundNode(const scenix::Director& director) const {
  return director.GetBindingAs<BattleActorNode>(this);
}

namespace {
using enum TrackBindingStamp;
const bool kStamps =
    scenix::RegisterEnum<TrackBindingStamp, Binding_Default, Binding_Src, Binding_Dest,
                         Binding_SrcArea, Binding_DestArea>("TrackBindingStamp");
const auto kMixer = RegisterGlobal<DefaultMixerBehaviour, scenix::PlayableBehaviour>();
const auto kBattleTrack =
    RegisterGlobal<BattleTrack, scenix::Track>().Method<&BattleTrack::CreateMixer>();
}  // namespace

}  // namespace Druv::Battle
