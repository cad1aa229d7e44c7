/*
 * Carries the changes that scripts record through a frame. ECBInitSystem opens its buffer at its
 * update, the playback system in the simulation empties it once, and the late one in the
 * presentation empties it again and closes it. HybridWorld::Apply asks GetEcb which state holds,
 * and either records a change or makes it at once. The same system creates EntityHybridUtility's
 * state and ends it.
 */
#include "world/ecs/systems/command_systems.h"

#include "engine/entity/entity_world.h"
#include "engine/object/register.h"
#include "world/ecs/entity_hybrid_utility.h"
#include "world/ecs/hybrid_world.h"
#include "world/ecs/systems/system_order.h"

namespace Scenix::Entities {

using scenix::PresentationGroup;
using Place = scenix::EntitySystem::Place;

Place ECBInitSystem::GetPlace() const {
  return PlaceIn<scenix::InitializationGroup>(Turn::OpenCommands);
}

void ECBInitSystem::OnCreate() {
  EntityHybridUtility::Create();
}

void ECBInitSystem::OnUpdate() {
  isOpen_ = true;
}

void ECBInitSystem::OnDestroy() {
  // Dispose comes first, while the slot has not yet been emptied here.
  EntityHybridUtility::Dispose();
  HybridWorld::Slot() = nullptr;
}

scenix::EntityCommands* ECBInitSystem::GetEcb() noexcept {
  return isOpen_ ? &commands_ : nullptr;
}

void ECBInitSystem::PlayUpdateEcb() {
  // The buffer stays open, so changes recorded after this wait for the late playback.
  commands_.Playback(GetStore());
}

void ECBInitSystem::PlayLateUpdateEcb() {
  commands_.Playback(GetStore());
  // Nothing plays the buffer again in this frame, so a change recorded from here on would wait
  // until the next one; closed, it makes Apply act directly.
  isOpen_ = false;
}

Place ECBUpdatePlaybackSystem::GetPlace() const {
  return PlaceIn<scenix::SimulationGroup>(Turn::PlayUpdateCommands);
}

void ECBUpdatePlaybackSystem::OnUpdate() {
  // A world without an ECBInitSystem has nothing to play.
  if (const auto commands = GetWorld().Find<ECBInitSystem>()) commands->PlayUpdateEcb();
}

Place ECBLateUpdatePlaybackSystem::GetPlace() const {
  return PlaceIn<PresentationGroup>(Turn::PlayLateCommands);
}

void ECBLateUpdatePlaybackSystem::OnUpdate() {
  if (const auto commands = GetWorld().Find<ECBInitSystem>()) commands->PlayLateUpdateEcb();
}

Place StructuralChangePresentationSystemGroup::GetPlace() const {
  return PlaceIn<PresentationGroup>(Turn::StructuralChanges);
}

void StructuralChangePresentationSystemGroup::OnUpdate() {
  // Played before the group's systems run, so that they already see these changes.
  commands_.Playback(GetStore());
  SystemGroup::OnUpdate();
}

Place UpdatePresentationSystemGroup::GetPlace() const {
  return PlaceIn<PresentationGroup>(Turn::Presentation);
}

namespace {

using scenix::EntitySystem;
using scenix::Register;
using scenix::SystemGroup;

const auto kInit = Register<ECBInitSystem, EntitySystem>().Constructor<>();
const auto kPlayback = Register<ECBUpdatePlaybackSystem, EntitySystem>().Constructor<>();
const auto kLatePlayback = Register<ECBLateUpdatePlaybackSystem, EntitySystem>().Constructor<>();
const auto kChanges =
    Register<StructuralChangePresentationSystemGroup, SystemGroup>().Constructor<>();
const auto kPresentation = Register<UpdatePresentationSystemGroup, SystemGroup>().Constructor<>();

}  // namespace

}  // namespace Scenix::Entities
