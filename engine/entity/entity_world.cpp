/*
 * Makes and ends the systems of a world and ties the default world to the frame loop.
 * CreateDefault enters the loop's steps, sets the default and then adds the automatic systems;
 * from there on each step looks the default world up anew and updates its groups. The steps
 * outlast a world and do nothing while there is none. The list of systems is kept in the order of
 * making, and disposal walks it backwards.
 */
#include "engine/entity/entity_world.h"

#include <algorithm>
#include <map>
#include <utility>

#include "engine/base/guard.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

SharedRef<EntityWorld> defaultWorld;
// Its systems ask for it while they end, so at the process's end it goes as at any other time.
const struct DisposalAtExit {
  // Declared after defaultWorld, this object is destroyed before it, so the world is still there
  // to be disposed.
  ~DisposalAtExit() { EntityWorld::DisposeDefault(); }
} disposalAtExit;

// Classes without a registered constructor are left out; GetOrCreateSystem is the way to ask for
// those.
std::vector<const Class*> AutomaticSystems() {
  std::vector<const Class*> types;
  for (const Class* type : Class::All()) {
    if (type->IsA(ClassOf<EntitySystem>()) && type->GetConstructors().size() > 0) {
      types.push_back(type);
    }
  }
  return types;
}

}  // namespace

SharedRef<EntityWorld> EntityWorld::GetDefault() noexcept {
  return defaultWorld;
}

SharedRef<EntityWorld> EntityWorld::CreateDefault(std::string name) {
  // The existing world comes back as it is, and the name passed in is ignored.
  if (defaultWorld) return defaultWorld;
  EnterFrame();
  // The default is set before the systems are added, so their OnCreate can already find it.
  const auto world = defaultWorld = std::make_shared<EntityWorld>(std::move(name));
  world->Add(AutomaticSystems());
  return world;
}

void EntityWorld::DisposeDefault() {
  // The local reference keeps the world alive until DestroySystems returns, even if a system
  // clears the default meanwhile.
  if (const auto world = defaultWorld) world->DestroySystems();
  defaultWorld = nullptr;
}

template <class... Groups>
void EntityWorld::Run() {
  const auto world = defaultWorld;
  if (!world) return;
  // The groups are looked up and held before the first of them updates, in the order of the
  // template arguments. Enabled is read just before each update, so an earlier group can still
  // switch off a later one.
  for (const System& group : {world->GetExistingSystem(ClassOf<Groups>())...}) {
    if (group && group->Enabled) group->OnUpdate();
  }
}

void EntityWorld::EnterFrame() {
  static bool isEntered = false;
  // FrameLoop::Reset leaves entered steps in place. Entering them again for a second world would
  // update it twice a frame.
  if (std::exchange(isEntered, true)) return;
  using Phase = FrameLoop::Phase;
  FrameLoop::AddStep(Phase::EntityInitialisation, &Run<InitializationGroup>);
  FrameLoop::AddStep(Phase::EntitySimulation, &Run<SimulationGroup, TransformGroup>);
  FrameLoop::AddStep(Phase::EntityPresentation, &Run<PresentationGroup>);
  FrameLoop::AddStep(Phase::Reset, &DisposeDefault);
  Drawing::Collecting().Add([](const Camera& camera, std::vector<Draw>& draws) {
    if (defaultWorld) defaultWorld->renderer_.Collect(defaultWorld->store_, camera, draws);
  });
}

EntityWorld::EntityWorld(std::string name) : name_(std::move(name)) {
  // The groups come first in the list and are therefore destroyed last, when the systems made
  // after them have already left them.
  for (const Class* type : {&ClassOf<InitializationGroup>(), &ClassOf<SimulationGroup>(),
                            &ClassOf<TransformGroup>(), &ClassOf<PresentationGroup>()}) {
    systems_.emplace_back(type, FromValue<System>(type->CreateShared())).second->world_ = this;
  }
}

EntityWorld::~EntityWorld() {
  DestroySystems();
}

EntityWorld::System EntityWorld::GetExistingSystem(const Class& type) const {
  const auto found = std::ranges::find(systems_, &type, &std::pair<const Class*, System>::first);
  return found == systems_.end() ? nullptr : found->second;
}

EntityWorld::System EntityWorld::GetOrCreateSystem(const Class& type) {
  // A class made this way is a batch of one, so its rank isn't compared with those of systems that
  // are already there.
  if (!GetExistingSystem(type)) Add({&type});
  return GetExistingSystem(type);
}

// Creates and checks the whole batch before touching the world, so an Error leaves the list of
// systems as it was. The map then yields the systems by rank, whatever order the classes came in.
void EntityWorld::Add(const std::vector<const Class*>& types) {
  std::map<int, std::pair<const Class*, System>> made;  // by rank
  for (const Class* type : types) {
    if (!type->IsA(ClassOf<EntitySystem>())) {
      throw Error(type->GetFullName() + " is no system of entities");
    }
    const auto system = FromValue<System>(type->CreateShared());
    const auto [other, isNew] = made.try_emplace(system->GetPlace().rank, type, system);
    if (!isNew) {
      throw Error(Format("{0} and {1} have the same rank, so nothing tells which comes first",
                         other->second.first->GetFullName(), type->GetFullName()));
    }
  }
  // Three separate passes: a system's group may belong to the same batch and has to be in the list
  // before GroupOf looks for it, and OnCreate may ask for any other system of the batch.
  for (const auto& [rank, entry] : made) systems_.emplace_back(entry).second->world_ = this;
  for (const auto& [rank, entry] : made) {
    if (const auto group = GroupOf(*entry.second)) group->Insert(entry.second);
  }
  for (const auto& [rank, entry] : made) Guard([&system = *entry.second] { system.OnCreate(); });
}

// A system that names no group belongs to SimulationGroup. The result is null when the group isn't
// in this world or its class is no SystemGroup.
SharedRef<SystemGroup> EntityWorld::GroupOf(const EntitySystem& system) const {
  const Class* group = system.GetPlace().group;
  return std::dynamic_pointer_cast<SystemGroup>(
      GetExistingSystem(group != nullptr ? *group : ClassOf<SimulationGroup>()));
}

void EntityWorld::DestroySystem(System system) {
  const auto isIt = [&](const auto& entry) { return entry.second == system; };
  // Taking the system off the list first makes a second call for it, even from its own OnDestroy,
  // return here. The parameter is a reference of its own and keeps the system alive to the end.
  if (std::erase_if(systems_, isIt) == 0) return;
  if (const auto group = GroupOf(*system)) std::erase(group->members_, system);
  Guard([&] { system->OnDestroy(); });
  // Cleared only now, because OnDestroy may still use its world.
  system->world_ = nullptr;
}

// Reads the last entry afresh each round, since an OnDestroy may itself make or destroy systems.
void EntityWorld::DestroySystems() {
  while (!systems_.empty()) DestroySystem(systems_.back().second);
}

namespace {
const auto kWorld = Register<EntityWorld>()
                        .Property<&EntityWorld::GetDefault>("Default")
                        .Property<&EntityWorld::GetName>("name")
                        .Method<&EntityWorld::CreateDefault>()
                        .Method<&EntityWorld::DisposeDefault>()
                        .Method<&EntityWorld::GetExistingSystem>()
                        .Method<&EntityWorld::GetOrCreateSystem>()
                        .Method<&EntityWorld::DestroySystem>();
}

}  // namespace scenix
