/*
 * Runs systems in groups. Insert keeps a group's members sorted by rank, and OnUpdate gives those
 * that are enabled and in a world their turns, guarded so that an error of one doesn't stop the
 * rest. A group is a system too, so one placed in another runs its members in its own turn.
 */
#include "engine/entity/entity_system.h"

#include <algorithm>

#include "engine/base/guard.h"
#include "engine/entity/entity_world.h"
#include "engine/object/register.h"

namespace scenix {

EntityWorld& EntitySystem::GetWorld() const {
  if (world_ == nullptr) throw NullReference("the system is in no world of entities");
  return *world_;
}

EntityStore& EntitySystem::GetStore() const {
  return GetWorld().GetStore();
}

void SystemGroup::OnUpdate() {
  // Systems call scripts, which may add and destroy systems, or the world.
  for (size_t i = 0; i < members_.size(); ++i) {
    // Held here, so a system that is taken out in its turn lives until the turn ends.
    const SharedRef<EntitySystem> system = members_[i];
    if (system->Enabled && system->world_ != nullptr) Guard([&] { system->TakeTurn(); });
  }
}

void SystemGroup::Insert(SharedRef<EntitySystem> system) {
  const auto rankOf = [](const auto& member) { return member->GetPlace().rank; };
  // After equal ranks: into 0, 10, 10, 20 a new 10 goes just before the 20.
  const auto place = std::ranges::upper_bound(members_, rankOf(system), {}, rankOf);
  members_.insert(place, std::move(system));
}

namespace {
const auto kSystem = Register<EntitySystem>()
                         .Field<&EntitySystem::Enabled>()
                         .Step<&EntitySystem::OnCreate>()
                         .Step<&EntitySystem::OnUpdate>()
                         .Step<&EntitySystem::OnDestroy>();
const auto kGroup = Register<SystemGroup, EntitySystem>();
const auto kInitialization = Register<InitializationGroup, SystemGroup>();
const auto kSimulation = Register<SimulationGroup, SystemGroup>();
const auto kTransform = Register<TransformGroup, SystemGroup>();
const auto kPresentation = Register<PresentationGroup, SystemGroup>();
}  // namespace

}  // namespace scenix
