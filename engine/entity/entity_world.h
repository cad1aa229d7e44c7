#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/entity/entity_renderer.h"
#include "engine/entity/entity_system.h"

namespace scenix {

// Entities with the systems that work on them. The frame runs and draws the default world; there is
// none until somebody makes it. Main thread.
class EntityWorld {
 public:
  using System = SharedRef<EntitySystem>;

  static SharedRef<EntityWorld> GetDefault() noexcept;            // null when there is none
  static SharedRef<EntityWorld> CreateDefault(std::string name);  // unless there is one
  // Destroys its systems, the last made first. The frame loop's reset does this.
  static void DisposeDefault();

  explicit EntityWorld(std::string name);
  EntityWorld(const EntityWorld&) = delete;
  ~EntityWorld();

  const std::string& GetName() const noexcept { return name_; }
  EntityStore& GetStore() noexcept { return store_; }
  EntityRenderer& GetRenderer() noexcept { return renderer_; }

  // Of exactly this class; null when there is none.
  System GetExistingSystem(const Class& type) const;
  System GetOrCreateSystem(const Class& type);  // throws Error for a class that is no system
  void DestroySystem(System system);

  template <class T>
  SharedRef<T> Find() const {
    return std::static_pointer_cast<T>(GetExistingSystem(ClassOf<T>()));
  }
  template <class T>
  SharedRef<T> GetOrCreate() {
    return std::static_pointer_cast<T>(GetOrCreateSystem(ClassOf<T>()));
  }

 private:
  template <class... Groups>
  static void Run();
  static void EnterFrame();
  void Add(const std::vector<const Class*>& types);
  SharedRef<SystemGroup> GroupOf(const EntitySystem& system) const;
  void DestroySystems();

  std::string name_;
  EntityStore store_;
  EntityRenderer renderer_;
  std::vector<std::pair<const Class*, System>> systems_;  // in the order of their making
};

}  // namespace scenix
