#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/object/class.h"
#include "engine/scene/component.h"
#include "world/batching/system_base.h"

namespace Entities {

// Lets scripts keep thousands of map objects in plain arrays while jobs cull, move and place them.
// After all other LateUpdates it has its systems schedule their jobs, each after the one before;
// LuaBarrierSystem completes them in the next frame. Nothing is scheduled without a main camera in
// perspective. Scripts make the systems that they need.
class World : public scenix::Component {
 public:
  using System = scenix::SharedRef<SystemBase>;

  static inline scenix::Ref<World> Instance;

  scenix::SharedRef<EntityManager> entityManager;

  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;
  void LateUpdate() override;  // an error of one system ends the frame's pass
  void OnDestroy() override;

  // Sorts it in by its order and enables it.
  System AddSystem(System system);
  void RemoveSystem(System system);
  // The system of exactly this class. Null for a class that is no system or can't be made.
  System GetOrCreateSystem(const scenix::Class& type);
  System CreateSystemInternal(const scenix::Class& type,
                              const scenix::ValueList& constructorArguments);
  template <class T>
  scenix::SharedRef<T> GetOrCreateSystem() {
    return std::static_pointer_cast<T>(GetOrCreateSystem(scenix::ClassOf<T>()));
  }

  const std::vector<System>& GetSystems() const noexcept { return systemBases_; }

 private:
  static const bool kSteps;

  void SortSystemsByDependency();
  template <class Visit>
  void ForEachSystem(const Visit& visit) const;

  std::vector<System> systemBases_;
};

namespace Hybrid {

class LuaVmWrapRegister {
 public:
  // Makes sure that the script environment knows the classes of the batching layers.
  static void Register();
};

}  // namespace Hybrid

}  // namespace Entities
