/*
 * Ties the tracks of an action's timeline to the things of the battle they work on, such as nodes,
 * animators, sounds and cameras. BindAll goes through the outputs of the timeline, Bind picks a
 * handler by the track's class, and the handler sets the director's binding, the track's own
 * fields or both. It takes them from the action's caster and, for many tracks, from the targets of
 * the track's segment. Tracks keep what is written into them, so a handler has to replace what an
 * earlier action left. The action needs a role, which the handlers use without a test.
 */
#include "battle/presentation/binding/battle_tracks_binding.h"

#include <utility>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/actors/role.h"
#include "battle/playback/episodes/episode_action.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/cinematic/outside_skill_manager.h"
#include "battle/presentation/tracks/animator_tracks.h"
#include "battle/presentation/tracks/engine_tracks.h"
#include "battle/presentation/tracks/event_track.h"
#include "battle/presentation/tracks/hud_track.h"
#include "battle/presentation/tracks/jumpout_track.h"
#include "battle/presentation/tracks/look_tracks.h"
#include "battle/presentation/tracks/move_attack_track.h"
#include "battle/presentation/tracks/outside_skill_track.h"
#include "battle/presentation/tracks/particle_attack_track.h"
#include "battle/presentation/tracks/transform_animation_track.h"
#include "core/logging/string_ex.h"
#include "engine/animation/animator.h"
#include "engine/audio/audio_source.h"
#include "engine/base/guard.h"
#include "engine/base/walk.h"
#include "engine/draw/camera.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/rig/camera_rig.h"
#include "ui/util/item_at.h"

namespace Druv::Battle {

using scenix::ClassOf;
using scenix::Log;
using scenix::Ref;
using Binding = BattleTracksBinding;

namespace {

using Roles = std::vector<scenix::SharedRef<Role>>;
using Nodes = std::vector<Ref<BattleActorNode>>;

// For handlers that Bind has picked by the track's class, so that T fits the source object.
template <class T>
T& TrackOf(Binding::Output binding) {
  return *scenix::FromValue<Ref<T>>(binding.sourceObject);
}

const Role& CasterOf(Binding::Action action) {
  return *action->role;
}

// Null for a role without a card.
Ref<scenix::Animator> AnimatorOf(const Role& role) {
  const Ref<Card> card = role.GetCard();
  return card ? card->animator : nullptr;
}

// Null for a role that belongs to no player, so callers test the result before they reach for
// cameras or managers.
Ref<BattleComponentHub> HubOf(const Role& role) {
  return role.player ? role.player->hub : nullptr;
}

// Whether an id without a role is logged as an error or left out in silence.
enum class Missing { Reported, PassedOver };

// Keeps the order of the ids but leaves out those without a role, so the result can be shorter: 5,
// 9, 6 gives the roles of 5 and 6 if there is no 9. An index into the ids is therefore no index
// into the roles.
Roles FindRoles(const Role& caster, const RoleIds& ids, Missing missing) {
  Roles roles;
  for (const uint32_t id : scenix::Walk(ids)) {
    // A caster without a player finds nobody, and then every id counts as missing.
    if (auto role = caster.player ? caster.player->GetRole(id, true) : nullptr)
      roles.push_back(std::move(role));
    else if (missing == Missing::Reported)
      Log::Error("Get target Error >>> {0}", id);
  }
  return roles;
}

bool Reaches(Binding::Action action, int32_t segment) {
  return UI::HasItemAt(action->targets, segment);
}

// None for a hit that the action doesn't have.
Roles TargetsOf(Binding::Action action, int32_t segment, Missing missing = Missing::Reported) {
  // Has to come before the segment is cast and used as an index below.
  if (!Reaches(action, segment)) return {};
  return FindRoles(CasterOf(action), action->targets[static_cast<size_t>(segment)], missing);
}

// One node for each role, in the same order, so the result can be read side by side with other
// lists made from the same roles.
Nodes NodesOf(const Roles& roles) {
  Nodes nodes;
  for (const auto& role : roles) nodes.push_back(role->node);
  return nodes;
}

// The whole binding for tracks that need nothing but the caster's node. Flash tracks use it too,
// after their clips have got nodes of their own.
void BindToNode(Binding::Director director, Binding::Output binding, Binding::Action action) {
  director->SetBinding(binding.sourceObject, CasterOf(action).node);
}

void BindToRoot(Binding::Director director, Binding::Output binding, const Role& caster,
                std::string_view handler) {
  const Ref<scenix::Transform> root = caster.GetRoleTransform();
  // A missing root is logged, but the track is bound all the same, to the director's own
  // transform. So it doesn't stay with the root of an earlier caster. `handler` only names the
  // caller in the message.
  if (!root) Log::Error("{0} can not find role's root transform", handler);
  director->SetBinding(binding.sourceObject, root ? root : director->GetTransform());
}

}  // namespace

Binding::BattleTracksBinding() {
  // Keyed by the address of the class, so a track is found by its exact class and not through a
  // base class. A new kind of track needs an entry here, or Bind passes it over without a message.
  bindings = {
      {&ClassOf<AnimationSpeedTrack>(), own_(&Binding::BindingAnimationSpeedTrack)},
      {&ClassOf<scenix::AnimationTrack>(), own_(&Binding::BindingAnimationTrack)},
      {&ClassOf<AnimationTriggerTrack>(), own_(&Binding::BindingAnimationTriggerTrack)},
      {&ClassOf<scenix::AudioTrack>(), own_(&Binding::BindingAudioTrack)},
      {&ClassOf<AudioExTrack>(), own_(&Binding::BindingAudioExTrack)},
      {&ClassOf<CardDissolveTrack>(), own_(&Binding::BindingCardDissolveTrack)},
      {&ClassOf<CameraShakeTrack>(), own_(&Binding::BindingCameraShakeTrack)},
      {&ClassOf<EventTrack>(), own_(&Binding::BindingEventTrack)},
      {&ClassOf<FlashTrack>(), own_(&Binding::BindingFlashTrack)},
      {&ClassOf<GraynessTrack>(), own_(&Binding::BindingGraynessTrack)},
      {&ClassOf<HudTrack>(), own_(&Binding::BindingHudTrack)},
      {&ClassOf<JumpoutTrack>(), own_(&Binding::BindingJumpoutTrack)},
      {&ClassOf<ParticleSpawnTrack>(), own_(&Binding::BindingParticleSpawnTrack)},
      {&ClassOf<ParticleAttackTrack>(), own_(&Binding::BindingParticleAttackTrack)},
      {&ClassOf<ShrinkTrack>(), own_(&Binding::BindingShrinkTrack)},
      {&ClassOf<TransformAnimationTrack>(), own_(&Binding::BindingTransformAnimationTrack)},
      {&ClassOf<MoveAttackTrack>(), own_(&Binding::BindingMoveAttackTrack)},
      {&ClassOf<CrazingTrack>(), own_(&Binding::BindCrazingTrack)},
      {&ClassOf<scenix::CameraShotTrack>(), own_(&Binding::BindingLenzrig)},
      {&ClassOf<OutsideSkillTrack>(), own_(&Binding::BindingOutsideSkillTrack)},
  };
}

void Binding::Bind(Director director, Output binding, Action action) const {
  // Comes before the test for null, so that a marker output without a source object isn't reported
  // as an error.
  if (binding.streamName == scenix::MarkerTrack::kName) return;
  if (!binding.sourceObject) {
    return Base::StringEx::PrintError(
        "", {"BattleTracksBinding bind error binding.sourceObject==null", director->GetName()});
  }
  // A track without a handler is left just as it is, as this return comes before UnbindTrack.
  const BindingHandler* found = bindings.Find(binding.sourceObject->GetClass());
  if (found == nullptr) return;
  // Copied, because `found` points into the table and would dangle if `bindings` changed while the
  // handler runs.
  const BindingHandler handler = *found;
  // Has to come before the handler, whose new binding it could otherwise undo. Some handlers
  // return early without setting anything.
  UnbindTrack(binding.sourceObject);
  handler(director, binding, action);
}

// A track that fails must not leave the later ones, the events among them, to an earlier action.
void Binding::BindAll(Director director, Ref<scenix::Timeline> timeline, Action action) const {
  for (const scenix::TimelineOutput& output : timeline->GetOutputs()) {
    scenix::Guard([&] { Bind(director, output, action); }, director.Get());
  }
}

void Binding::BindingAnimationSpeedTrack(Director director, Output binding, Action action) const {
  BindToNode(director, binding, action);
}

void Binding::BindingCardDissolveTrack(Director director, Output binding, Action action) const {
  BindToNode(director, binding, action);
}

void Binding::BindingGraynessTrack(Director director, Output binding, Action action) const {
  BindToNode(director, binding, action);
}

void Binding::BindingHudTrack(Director director, Output binding, Action action) const {
  BindToNode(director, binding, action);
}

void Binding::BindingJumpoutTrack(Director director, Output binding, Action action) const {
  BindToNode(director, binding, action);
}

void Binding::BindingShrinkTrack(Director director, Output binding, Action action) const {
  BindToNode(director, binding, action);
}

void Binding::BindingTransformAnimationTrack(Director director, Output binding,
                                             Action action) const {
  BindToNode(director, binding, action);
}

void Binding::BindingAnimationTrack(Director director, Output binding, Action action) const {
  // A caster without a card binds null here, which replaces the animator of an earlier action.
  director->SetBinding(binding.sourceObject, AnimatorOf(CasterOf(action)));
}

void Binding::BindingAnimationTriggerTrack(Director director, Output binding, Action action) const {
  auto& track = TrackOf<AnimationTriggerTrack>(binding);
  const Role& caster = CasterOf(action);
  if (!caster.GetCard()) return;
  director->SetBinding(&track, AnimatorOf(caster));
  // Set before the return below, so that a track whose segment the action doesn't reach still gets
  // its flag.
  track.muted = !action->IsTrackValid(track.segment);
  // Testing here keeps the lists for the hits that the action has. TargetsOf makes the same test,
  // but would give an empty list.
  if (!caster.player || !Reaches(action, track.segment)) return;
  track.dests = NodesOf(TargetsOf(action, track.segment));
  track.source = caster.node;
}

void Binding::BindingAudioTrack(Director director, Output binding, Action action) const {
  // The clips take the game's speed as it is at this moment: at a scale of 2 each gets 2. A change
  // while the timeline plays isn't followed here, but the next binding writes the scale anew.
  for (scenix::TimelineClip& clip : binding.sourceObject->clips)
    clip.timeScale = scenix::Time::GetScale();
  director->SetBinding(binding.sourceObject, CasterOf(action).audio);
}

void Binding::BindingAudioExTrack(Director director, Output binding, Action action) const {
  auto& track = TrackOf<AudioExTrack>(binding);
  // An ordinary audio track in all but the segment, which can mute it.
  BindingAudioTrack(director, binding, action);
  track.muted = !action->IsTrackValid(track.segment);
}

void Binding::BindingCameraShakeTrack(Director director, Output binding, Action action) const {
  if (const auto hub = HubOf(CasterOf(action))) {
    // The shaking is played by the animator on the hub's object, not by one on the camera. Without
    // a hub nothing is bound.
    director->SetBinding(binding.sourceObject,
                         hub->GetSceneObject()->GetComponent<scenix::Animator>());
  }
}

void Binding::BindingEventTrack(Director, Output binding, Action action) const {
  auto& track = TrackOf<EventTrack>(binding);
  // The track gets the action itself, and the director gets no binding. A track left with an
  // earlier action would tie its events to the wrong one.
  track.bindEpisode = action;
  track.muted = !action->IsTrackValid(track.segment);
}

void Binding::BindingFlashTrack(Director director, Output binding, Action action) const {
  auto& track = TrackOf<FlashTrack>(binding);
  const Role& caster = CasterOf(action);
  // The segment is tested before the place, so even a flash at the caster gets no nodes if the
  // action lacks that hit. With targets for segments 0 and 1, a track of segment 2 is cleared.
  if (!caster.player || !Reaches(action, track.segment))
    track.SetClipNodes({});
  else if (track.IsAtCaster())
    track.SetClipNodes({caster.node});
  else
    track.SetClipNodes(NodesOf(TargetsOf(action, track.segment)));
  // The track as a whole is bound to the caster's node, wherever its clips flash.
  BindToNode(director, binding, action);
}

void Binding::BindingParticleSpawnTrack(Director director, Output binding, Action action) const {
  auto& track = TrackOf<ParticleSpawnTrack>(binding);
  const Role& caster = CasterOf(action);
  Ref<scenix::Transform> parent;
  // The loop below only appends to `parents`, so those of an earlier action have to go first.
  track.Unbind();
  if (track.bindingStamp == TrackBindingStamp::Binding_Dest) {
    // Missing targets are passed over here without an error, unlike in the other handlers.
    for (const auto& target : TargetsOf(action, track.segment, Missing::PassedOver)) {
      if (target->roleGO) track.parents.push_back(target->roleGO->GetTransform());
    }
    // A single target becomes the parent through the director, and the list is emptied. With two
    // or more the parent stays null and the list keeps them all. Only targets with a roleGO count:
    // of two targets, one of them without it, the other becomes the parent.
    if (track.parents.size() == 1) parent = std::exchange(track.parents, {}).front();
  } else if (track.bindingStamp <= TrackBindingStamp::Binding_Src && caster.roleGO) {
    // Relies on the order of the enum's values: every stamp up to Binding_Src means the caster.
    // The stamps that neither branch takes leave the parent null.
    parent = caster.roleGO->GetTransform();
  }
  // Set even if it is null, so that no parent of an earlier action remains.
  director->SetBinding(&track, parent);
}

void Binding::BindingParticleAttackTrack(Director director, Output binding, Action action) const {
  auto& track = TrackOf<ParticleAttackTrack>(binding);
  const Role& caster = CasterOf(action);
  // Without a player there is nobody to look up and the fields stay as they are, but the track
  // still gets its root below.
  if (caster.player) {
    track.source = caster.node;
    track.dest = NodesOf(TargetsOf(action, track.segment));
    // These ids belong to the action as a whole and not to a segment. Those without a role are
    // logged, as the targets' are.
    track.rootSources = NodesOf(FindRoles(caster, action->rootSourceIds, Missing::Reported));
    track.muted = !action->IsTrackValid(track.segment);
    track.player = caster.player;
    if (const auto hub = HubOf(caster); hub && hub->outsideManager)
      track.manager = hub->outsideManager;
  }
  BindToRoot(director, binding, caster, "BindingParticleAttackTrack");
}

void Binding::BindingMoveAttackTrack(Director director, Output binding, Action action) const {
  auto& track = TrackOf<MoveAttackTrack>(binding);
  const Role& caster = CasterOf(action);
  if (caster.player) {
    // Looked up once and used for both lists, so that dest and targetPosSet agree in length and
    // order. It also keeps a missing target from being logged twice.
    const Roles targets = TargetsOf(action, track.segment);
    track.source = caster.node;
    track.dest = NodesOf(targets);
    // The positions are appended below, so without this they would pile up from action to action.
    track.targetPosSet.clear();
    for (const auto& target : targets) track.targetPosSet.push_back(target->position);
    // Null takes the camera control away from a track whose hit the action doesn't have.
    track.cineControl = Reaches(action, track.segment) ? caster.player->lensrigController : nullptr;
    if (caster.GetCard()) track.animator = AnimatorOf(caster);
  }
  BindToRoot(director, binding, caster, "BindingMoveAttackTrack");
}

void Binding::BindCrazingTrack(Director director, Output binding, Action action) const {
  // The track needs both the node as its source and the root transform as its binding.
  TrackOf<CrazingTrack>(binding).source = CasterOf(action).node;
  BindToRoot(director, binding, CasterOf(action), "BindCrazingTrack");
}

void Binding::BindingLenzrig(Director director, Output binding, Action action) const {
  const auto hub = HubOf(CasterOf(action));
  if (!hub || !hub->battleCamera) return;
  // The brain is looked up on the object of the battle's camera. A camera without one is allowed,
  // and then the track isn't bound.
  if (const auto brain = hub->battleCamera->GetSceneObject()->GetComponent<scenix::CameraBrain>()) {
    director->SetBinding(binding.sourceObject, brain);
  }
}

void Binding::BindingOutsideSkillTrack(Director director, Output binding, Action action) const {
  const auto hub = HubOf(CasterOf(action));
  if (!hub) return;
  if (hub->outsideManager) director->SetBinding(binding.sourceObject, hub->outsideManager);
  // Set even if the hub has no outside manager, in which case the track has a player but no new
  // binding on the director.
  TrackOf<OutsideSkillTrack>(binding).player = CasterOf(action).player;
}

// Separate from the table in the constructor: a handler added there isn't registered by that and
// needs its line here too.
static const auto kBinding = scenix::Register<Binding>()
                                 .Field<&Binding::bindings>()
                                 .Method<&Binding::Bind>()
                                 .Method<&Binding::BindAll>()
                                 .Method<&Binding::BindingAnimationSpeedTrack>()
                                 .Method<&Binding::BindingAnimationTrack>()
                                 .Method<&Binding::BindingAnimationTriggerTrack>()
                                 .Method<&Binding::BindingAudioTrack>()
                                 .Method<&Binding::BindingAudioExTrack>()
                                 .Method<&Binding::BindingCardDissolveTrack>()
                                 .Method<&Binding::BindingCameraShakeTrack>()
                                 .Method<&Binding::BindingEventTrack>()
                                 .Method<&Binding::BindingFlashTrack>()
                                 .Method<&Binding::BindingGraynessTrack>()
                                 .Method<&Binding::BindingHudTrack>()
                                 .Method<&Binding::BindingJumpoutTrack>()
                                 .Method<&Binding::BindingParticleSpawnTrack>()
                                 .Method<&Binding::BindingParticleAttackTrack>()
                                 .Method<&Binding::BindingShrinkTrack>()
                                 .Method<&Binding::BindingTransformAnimationTrack>()
                                 .Method<&Binding::BindingMoveAttackTrack>()
                                 .Method<&Binding::BindCrazingTrack>()
                                 .Method<&Binding::BindingLenzrig>()
                                 .Method<&Binding::BindingOutsideSkillTrack>();

}  // namespace Druv::Battle
