#include "engine/entity/entity_system.h"

#include <algorithm>

#include "engine/base/guard.h"
#include "engine/entity/entity_world.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

const Class* ClassOfSystem(const std::shared_ptr<EntitySystem>& system) {
  return Class::OfObject(typeid(*system));
}

}  // namespace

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
    const std::shared_ptr<EntitySystem> system = members_[i];
    if (system->Enabled && system->world_ != nullptr) Guard([&] { system->OnUpdate(); });
  }
}

void SystemGroup::Sort() {
  std::ranges::stable_sort(members_, {}, [](const auto& system) {
    const Class* type = ClassOfSystem(system);
    return std::pair(!system->GetPlace().isFirst, type ? type->GetFullName() : std::string());
  });
  for (auto next = members_.begin(); next != members_.end(); ++next) {
    const auto ready = std::find_if(next, members_.end(), [&](const auto& system) {
      const Class* after = system->GetPlace().after;
      return after == nullptr ||
             std::ranges::find(next, members_.end(), after, &ClassOfSystem) == members_.end();
    });
    if (ready == members_.end()) return Log::Error("systems of entities wait for each other");
    std::rotate(next, ready, ready + 1);
  }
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
