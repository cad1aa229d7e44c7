/*
 * Shows a particle effect above the caster's bars after a delay. Play starts a routine on the hub
 * that waits, then Appear takes an instance from the pool, places it on the canvas, starts its
 * particles and leaves its return to the watch of the base class. What Play has checked is checked
 * again in Appear, because role and template can go during the wait. The canvas root is looked up
 * once and kept until Clear.
 */
#include "battle/playback/episodes/episode_winning_streak.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/role.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/hud/canvas_point.h"
#include "battle/presentation/hud/hud_manager.h"
#include "engine/draw/renderer.h"
#include "engine/effects/particle_system.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

constexpr float kHeight = 80;  // above the caster, in units of the canvas

// Moves only renderers on the "Hud" layer; those on other layers keep the order their template
// gave them.
void DrawAboveBars(const SceneObject& effect) {
  for (const auto& renderer : effect.GetComponentsInChildren<Renderer>()) {
    if (renderer->GetSortingLayerName() == "Hud") renderer->SetSortingLayerName("HudLayer1");
  }
}

}  // namespace

EpisodeWinningStreak::EpisodeWinningStreak()
    : EpisodeParticle(Base::PoolType::WinningStreak, "EpisodeWinningStreak") {}

void EpisodeWinningStreak::Play(bool) {
  const auto hub = FindHub();
  if (!GetTemplate() || !FindRole(caster) || !hub) return;
  if (!manager) manager = hub->hudManager;
  // A second Play during the wait starts the delay over, so one appearance is pending at most.
  delayPlayRoutine.Stop();
  delayPlayRoutine = hub->StartRoutine(AppearLater(Shared(this)));
}

Routine EpisodeWinningStreak::AppearLater(SharedRef<EpisodeWinningStreak> self) {
  co_await Seconds(self->delayTime);
  // The wait is over, so the handle is dropped before Appear; a later Play or Clear then has
  // nothing to stop.
  self->delayPlayRoutine = {};
  self->Appear();
}

void EpisodeWinningStreak::Appear() {
  const auto role = GetTemplate() ? FindRole(caster) : nullptr;
  if (!role || !role->node) return;
  if (!winningStreakRootTrans) {
    const auto root = SceneObject::Find(kBelowHudCanvas);
    if (root) winningStreakRootTrans = root->GetTransform();
  }
  // The root must be a UI rectangle, as the position is worked out on it. This is tested first, so
  // that no instance is taken in vain.
  if (!UIRectangle::Of(winningStreakRootTrans) || !TakeInstance(winningStreakRootTrans)) return;
  PlaceAbove(*role->node);

  const auto systems = instance->gameObject->GetComponentsInChildren<ParticleSystem>();
  // Nothing in the effect could play, so it goes straight back.
  if (systems.empty()) return GiveBackInstance();
  for (const auto& system : systems) system->Play();
  DrawAboveBars(*instance->gameObject);
  // `particle` is the system on the root alone. If only children have one they still play, but
  // unwatched, and the effect stays until the next appearance or Clear.
  if (particle) BeginWatch();
}

void EpisodeWinningStreak::PlaceAbove(const BattleActorNode& node) {
  const Bounds box = node.aligmentBounds();
  // The corner with the lowest x, highest y and lowest z: centre (0, 1, 0) and extents (0.5, 1,
  // 0.2) give (-0.5, 2, -0.2), plus `offset`. The placing below doesn't use it.
  tmpFrontLeftUp = box.center + box.extents * Vector3(-1, 1, -1) + offset;

  // The pool has kept its place in the world; under the canvas it wants that of its template.
  Transform& place = *instance->gameObject->GetTransform();
  const Transform& authored = *GetTemplate()->GetTransform();
  place.SetLocalPosition(authored.GetLocalPosition());
  place.SetLocalRotation(authored.GetLocalRotation());
  place.SetLocalScale(authored.GetLocalScale());

  const auto slot = node.GetTransform();
  // The first child of the node marks the spot if there is one, else the node itself.
  const auto anchor = slot->GetChildCount() > 0 ? slot->GetChild(0) : slot;
  const auto point =
      WorldToCanvas(anchor->GetPosition(), winningStreakRootTrans, FindHub()->battleCamera);
  // A canvas point of (120, 40) becomes (120, 120, 0). Without a point the effect stays where its
  // template has it.
  if (point) place.SetLocalPosition({point->x, point->y + kHeight, 0});
}

void EpisodeWinningStreak::Clear() {
  // A pending appearance must be stopped first, or it would take an instance for a step that is
  // already cleared.
  std::exchange(delayPlayRoutine, {}).Stop();
  winningStreakRootTrans = nullptr;
  EpisodeParticle::Clear();
}

std::string EpisodeWinningStreak::GetResourceName() {
  return assetPath;
}

namespace {
using Streak = EpisodeWinningStreak;
// The inherited `instance` is registered under another name, particleObjInfo, so renaming the C++
// field leaves that name as it is.
const auto kStreak = Register<EpisodeWinningStreak, EpisodeParticle>()
                         .Method<&Streak::Play>()
                         .Method<&Streak::Clear>()
                         .Method<&Streak::GetResourceName>()
                         .Field<&Streak::instance>("particleObjInfo")
                         .Field<&Streak::assetPath>()
                         .Field<&Streak::caster>()
                         .Field<&Streak::delayTime>()
                         .Field<&Streak::winningStreakRootTrans>()
                         .Field<&Streak::delayPlayRoutine>()
                         .Field<&Streak::targetId>()
                         .Field<&Streak::offset>()
                         .Field<&Streak::tmpFrontLeftUp>()
                         .Field<&Streak::manager>();
}  // namespace

}  // namespace Druv::Battle
