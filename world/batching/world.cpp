/*
 * Runs the systems of the batching world each frame as one chain of jobs. World keeps them in a
 * list that is sorted at every addition; LateUpdate walks it, passes each system the handle that
 * the one before returned, and gives the last handle to LuaBarrierSystem. A system is found or
 * made by its class, and a new one is listed and sorted in before it is enabled. The entity
 * manager is made in Awake and disposed of after the systems' OnDestroy.
 */
#include "world/batching/world.h"

#include <algorithm>
#include <functional>

#include "engine/base/log.h"
#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "luahost/lua_environment.h"
#include "world/batching/lua_barrier_system.h"
#include "world/batching/store/entity_manager.h"

namespace Entities {

using scenix::Class;

// Systems call scripts, which may add and remove systems.
template <class Visit>
void World::ForEachSystem(const Visit& visit) const {
  // Goes by index and reads the size each time, since an addition may reallocate the list. The
  // copy of the reference keeps a system alive that removes itself during its call.
  for (size_t i = 0; i < systemBases_.size(); ++i) std::invoke(visit, *System(systemBases_[i]));
}

void World::Awake() {
  Instance = this;
  entityManager = std::make_shared<EntityManager>();
}

void World::OnEnable() {
  ForEachSystem(&SystemBase::OnEnable);
}

void World::OnDisable() {
  ForEachSystem(&SystemBase::OnDisable);
}

void World::LateUpdate() {
  const auto camera = scenix::Camera::GetMain();
  // Without a perspective camera no system is scheduled and the barrier gets nothing.
  if (!camera || camera->orthographic) return;
  scenix::JobHandle last;
  ForEachSystem([&](SystemBase& system) { last = system.ScheduleUpdate(last); });
  LuaBarrierSystem::HandOver(last);
}

void World::OnDestroy() {
  // Systems go first, so that they still find their entities in OnDestroy.
  ForEachSystem(&SystemBase::OnDestroy);
  if (entityManager) entityManager->Dispose();
  if (Instance.Get() == this) Instance = nullptr;
}

World::System World::AddSystem(System system) {
  if (!system) throw scenix::NullReference("no system was given to add to the world");
  systemBases_.push_back(system);
  SortSystemsByDependency();
  system->OnEnable();
  return system;
}

void World::RemoveSystem(System system) {
  if (!system) return;
  system->OnDisable();
  system->OnDestroy();
  // Searched only after the hooks, which may have changed the list. The hooks run even for a
  // system that isn't in it.
  const auto listed = std::ranges::find(systemBases_, system);
  if (listed != systemBases_.end()) systemBases_.erase(listed);
}

World::System World::GetOrCreateSystem(const Class& type) {
  for (const System& system : systemBases_) {
    // Only the very class counts; a system of a derived class doesn't serve for its base.
    if (Class::OfObject(typeid(*system)) == &type) return system;
  }
  return CreateSystemInternal(type, {});
}

World::System World::CreateSystemInternal(const Class& type,
                                          const scenix::ValueList& constructorArguments) {
  // A class that isn't a system gives null, as does one without a fitting constructor.
  if (!type.IsA(scenix::ClassOf<SystemBase>())) return nullptr;
  for (const scenix::MethodInfo& constructor : type.GetConstructors()) {
    // Only the number of parameters is compared, so of two constructors with the same number the
    // first listed is called.
    if (constructor.type->parameters.size() != constructorArguments.size()) continue;
    return AddSystem(scenix::FromValue<System>(constructor.Call(nullptr, constructorArguments)));
  }
  return nullptr;
}

// A system stands for its class at the place of the first of that class. Those that wait for nobody
// keep their order, and one that is released goes behind all that are ready by then.
void World::SortSystemsByDependency() {
  // Counts for each place how many others must go before it, and takes a place once its count is
  // 0. For A, B, C where A runs after C, the queue starts with B and C, C releases A, and the
  // result is B, C, A.
  const size_t count = systemBases_.size();
  const auto placeOf = [&](std::type_index type) -> size_t {
    const auto isOfType = [&](const System& system) { return type == typeid(*system); };
    return std::ranges::find_if(systemBases_, isOfType) - systemBases_.begin();
  };
  std::vector<std::vector<size_t>> successors(count);
  std::vector<int> waitsFor(count);
  const auto addEdge = [&](size_t first, size_t then) {
    // placeOf gives `count` for a class that has no system here, and such a wish is dropped.
    if (first == count || then == count) return;
    successors[first].push_back(then);
    // If both sides ask for the same order, the pair is entered twice. That does no harm, as the
    // count is lowered once for each entry.
    ++waitsFor[then];
  };
  for (const System& system : systemBases_) {
    const size_t place = placeOf(typeid(*system));
    const SystemOrder order = system->GetOrder();
    if (order.runAfter) addEdge(placeOf(*order.runAfter), place);
    for (const std::type_index target : order.runBefore) addEdge(place, placeOf(target));
  }

  std::vector<size_t> queue;
  for (size_t place = 0; place < count; ++place) {
    const SystemBase& system = *systemBases_[place];
    if (waitsFor[place] == 0 && placeOf(typeid(system)) == place) queue.push_back(place);
  }
  std::vector<System> sorted;
  for (size_t next = 0; next < queue.size(); ++next) {
    sorted.push_back(systemBases_[queue[next]]);
    for (const size_t successor : successors[queue[next]]) {
      if (--waitsFor[successor] == 0) queue.push_back(successor);
    }
  }
  // Systems in a circle never get down to 0 and are missing from `sorted`. The list then stays as
  // it was, with the newest system last, so none is lost.
  if (sorted.size() != count) {
    return scenix::Log::Error("Circular dependency detected in system group!");
  }
  systemBases_ = std::move(sorted);
}

void Hybrid::LuaVmWrapRegister::Register() {
  scenix::Log::Warning("Entities.Hybrid.LuaVmWrapRegister.Register(), world");
  // Every environment finds every registered class by its name, so it only has to be there.
  Druv::Script::LuaEnvironment::LuaEnv();
}

namespace {

using GetByClass = World::System (World::*)(const Class&);

// The cast picks the overload that takes a Class, as the name alone would be ambiguous.
const auto kWorld = scenix::Register<World, scenix::Component>()
                        .Rank(1000)
                        .Field<&World::Instance>()
                        .Field<&World::entityManager>()
                        .Method<&World::AddSystem>()
                        .Method<&World::RemoveSystem>()
                        .Method<static_cast<GetByClass>(&World::GetOrCreateSystem)>()
                        .Method<&World::OnEnable>()
                        .Method<&World::OnDisable>()
                        .Method<&World::LateUpdate>()
                        .Method<&World::OnDestroy>();

const auto kWrapRegister =
    scenix::Register<Hybrid::LuaVmWrapRegister>().Method<&Hybrid::LuaVmWrapRegister::Register>();

}  // namespace

const bool World::kSteps = scenix::Extend<World>()
                               .Step<&World::CreateSystemInternal>()
                               .Step<&World::SortSystemsByDependency>();

}  // namespace Entities
