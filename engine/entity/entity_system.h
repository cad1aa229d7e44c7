#pragma once

#include <memory>
#include <vector>

#include "engine/entity/entity_store.h"
#include "engine/object/class.h"

namespace scenix {

class EntityWorld;

// Work on a world's entities, once a frame. A class of systems is registered; one that is
// registered with a constructor is in every default world from its beginning. An error that leaves
// a callback is logged and ends that call only. Main thread.
class EntitySystem : public std::enable_shared_from_this<EntitySystem> {
 public:
  // Where it runs: within its group a lower rank comes first, then the system that was made
  // earlier. Those that every default world has come into being together, by their ranks, so each
  // needs a rank of its own.
  struct Place {
    const Class* group = nullptr;  // null: SimulationGroup
    int rank = 0;
  };

  virtual ~EntitySystem() = default;

  virtual Place GetPlace() const { return {}; }
  virtual void OnCreate() {}  // the systems that came with it are in the world by now
  virtual void OnUpdate() {}
  virtual void OnDestroy() {}
  // Its turn in a frame; for a base whose systems have an update of another form.
  virtual void TakeTurn() { OnUpdate(); }

  // Both throw NullReference while it is in no world.
  EntityWorld& GetWorld() const;
  EntityStore& GetStore() const;

  bool Enabled = true;

 private:
  friend class EntityWorld;
  friend class SystemGroup;

  EntityWorld* world_ = nullptr;
};

// Runs the systems that name its class as their group.
class SystemGroup : public EntitySystem {
 public:
  void OnUpdate() override;

 private:
  friend class EntityWorld;

  void Insert(SharedRef<EntitySystem> system);

  std::vector<SharedRef<EntitySystem>> members_;
};

// The groups that the frame runs: before the updates of components; after them, these two; and
// after their late updates.
class InitializationGroup final : public SystemGroup {};
class SimulationGroup final : public SystemGroup {};
class TransformGroup final : public SystemGroup {};
class PresentationGroup final : public SystemGroup {};

}  // namespace scenix
