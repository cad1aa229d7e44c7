#pragma once

#include <memory>
#include <unordered_map>

#include "world/ecs/entity_hybrid_utility.h"
#include "world/ecs/systems/command_systems.h"

namespace Scenix::Entities {

// What EntityHybridUtility keeps for one default world, and the steps that its files share.
class HybridWorld {
 public:
  // Throws NullReference when there is none.
  static HybridWorld& Get();
  static std::unique_ptr<HybridWorld>& Slot() noexcept;  // empty once that world is gone

  explicit HybridWorld(scenix::EntityWorld& world);

  // A warning in the log when it doesn't.
  bool Exists(Entity entity) const;
  EntityHybridUtility::Template FindTemplate(int32_t key) const;
  EntityHybridUtility::Template TemplateOf(Entity entity) const;
  // Null unless it has a scene object that lives. Good until an entity changes its components.
  const EntityGameObject* FindObject(Entity entity) const;
  GPUAnimationBaker::Engine::StateTable StatesOf(Entity entity) const;

  // Makes it follow that transform instead of the one that it did; absent: none.
  void Follow(Entity entity, scenix::Ref<scenix::Transform> transform);

  // `change(EntityStore&)` at the next playback, or now when none is to come in this frame.
  template <class Change>
  void Apply(const Change& change) {
    if (scenix::EntityCommands* commands = commands_ ? commands_->GetEcb() : nullptr)
      commands->Record(change);
    else
      change(store);
  }

  // Calls `visit` with the entity if it has a T, else with its children that do. False for none.
  template <class T, class Visit>
  static bool ForHolders(const scenix::EntityStore& store, Entity entity, const Visit& visit) {
    if (store.Has<T>(entity)) return visit(entity), true;
    bool isFound = false;
    for (size_t i = 0; i < store.GetChildren(entity).size(); ++i) {
      const Entity child = store.GetChildren(entity)[i];
      if (store.Has<T>(child)) visit(child), isFound = true;
    }
    return isFound;
  }

  // Applies `edit(T&)` to the values of those.
  template <class T, class Edit>
  bool EditAll(Entity entity, const Edit& edit) {
    return ForHolders<T>(store, entity, [&](Entity holder) {
      Apply([holder, edit](scenix::EntityStore& later) {
        if (T* value = later.FindToWrite<T>(holder)) edit(*value);
      });
    });
  }
  template <class T>
  bool WriteAll(Entity entity, const T& value) {
    return EditAll<T>(entity, [value](T& place) { place = value; });
  }

  scenix::EntityWorld& world;
  scenix::EntityStore& store;
  std::unordered_map<int32_t, EntityHybridUtility::Template> templates;
  bool isDispose = false;

 private:
  std::weak_ptr<scenix::EntityWorld> owner_;
  scenix::SharedRef<ECBInitSystem> commands_;
};

}  // namespace Scenix::Entities
