#pragma once

#include <memory>
#include <optional>
#include <typeindex>
#include <vector>

#include "engine/frame/jobs.h"

namespace Entities {

class EntityManager;

// Where the systems of a class stand among those of others. Classes that the world has no system of
// don't count.
struct SystemOrder {
  std::optional<std::type_index> runAfter = {};
  std::vector<std::type_index> runBefore = {};
};

// One step of the batching world's frame. A class of systems that the world is to make is
// registered with a constructor. Main thread.
class SystemBase : public std::enable_shared_from_this<SystemBase> {
 public:
  virtual ~SystemBase() = default;

  virtual SystemOrder GetOrder() const;

  virtual void Dispose();  // these two are for scripts; the world doesn't call them
  virtual void Start();
  virtual void OnEnable();
  virtual void OnDisable();
  // Schedules the frame's jobs after `dependon`, and gives what the next system is to wait for.
  virtual scenix::JobHandle ScheduleUpdate(const scenix::JobHandle& dependon);
  virtual void OnDestroy();

  // That of World::Instance. Throws NullReference when there is none.
  scenix::SharedRef<EntityManager> GetEntityManager() const;
};

// A system whose class T knows the one that was made last, until that is destroyed.
template <class T>
class KnownSystem : public SystemBase {
 public:
  static scenix::SharedRef<T> GetInstance() {
    return instance_ ? std::static_pointer_cast<T>(instance_->weak_from_this().lock()) : nullptr;
  }
  static void SetInstance(const scenix::SharedRef<T>& system) { instance_ = system.get(); }

 protected:
  KnownSystem() noexcept { instance_ = this; }
  ~KnownSystem() override { ForgetInstance(); }

  void ForgetInstance() noexcept {
    if (instance_ == this) instance_ = nullptr;
  }

 private:
  static inline SystemBase* instance_ = nullptr;
};

}  // namespace Entities
