#pragma once

#include <memory>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/object/ref.h"
#include "engine/object/value.h"

namespace scenix {
class Component;
}

namespace Druv::Base {

// Implemented by whatever keeps state in static variables, so that the client can start over
// without ending the process.
class IStaticCleanup {
 public:
  virtual ~IStaticCleanup() = default;

  // Puts the static state back to how it was at the start of the process.
  virtual void CleanupStaticVariables() = 0;
  virtual int GetCleanupPriority() = 0;  // lower ones are cleaned up first
  virtual std::string GetCleanupTargetName() = 0;
};

// Knows everything that has static state, and cleans it all up for a restart inside the process.
//
//   StaticVariableCleanupManager::RegisterCleanupTarget(this);    // a component, in its Awake
//   StaticVariableCleanupManager::UnregisterCleanupTarget(this);  // and in its OnDestroy
//
//   StaticVariableCleanupManager::RegisterCleanupTarget(std::make_shared<Statics>());
//
// Targets are held until they are unregistered. Registering, unregistering, count and names may
// come from any thread (components: the main thread); the rest belongs to the main thread. No
// failure reaches the caller.
class StaticVariableCleanupManager {
 public:
  // Registering a target again changes nothing.
  static void RegisterCleanupTarget(scenix::SharedRef<IStaticCleanup> target);
  template <class T>
  requires(std::is_base_of_v<scenix::Component, T>) static void RegisterCleanupTarget(T* target) {
    // The memory of an ended component stays readable as long as the registry holds it.
    auto keep = std::make_shared<scenix::Keep<T>>(target);
    RegisterCleanupTarget(scenix::SharedRef<IStaticCleanup>(std::move(keep), target));
  }
  static void UnregisterCleanupTarget(const IStaticCleanup* target);

  // Cleans up every target, by priority and then in order of registration. One that fails is logged
  // and the others go on. Targets may register and unregister meanwhile; that counts from the next
  // run on. A call from inside a run only warns.
  static void CleanupAll();
  static bool IsCleaningUp();

  static int GetRegisteredTargetCount();
  static std::vector<std::string> GetRegisteredTargetNames();
};

}  // namespace Druv::Base
