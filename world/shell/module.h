#pragma once

#include <memory>
#include <string>

#include "engine/base/event.h"
#include "engine/object/shared_ref.h"

namespace Druv::Script {

class IPluginManager;

// A long-lived service of the application. It is taken through these steps in their order; Update
// and LateUpdate come each frame. An error that leaves a step ends that pass for all. Main thread.
class IModule {
 public:
  virtual ~IModule() = default;

  virtual bool Initialized() = 0;
  virtual void BeforeInit() = 0;
  virtual void Init() = 0;
  // After Init: calls `complete` when the module is initialised, at once if it is so already.
  virtual void WaitInitAsync(scenix::Delegate<void()> complete) = 0;
  virtual void AfterInit() = 0;
  virtual void Update() = 0;
  virtual void LateUpdate() = 0;
  virtual void BeforeShut() = 0;
  virtual void Shut() = 0;
};

// Whether something is initialised, and who waits for that.
class InitProgress {
 public:
  bool IsComplete() const noexcept { return isComplete_; }
  void Complete();
  void Undo() noexcept { isComplete_ = false; }
  void Wait(const scenix::Delegate<void()>& complete);
  // Counts one more of the `total` items that it waits for; true for the last.
  bool CountLoaded(size_t total) noexcept { return ++loadedCount_ == total; }

 private:
  bool isComplete_ = false;
  size_t loadedCount_ = 0;
  scenix::Event<> waiting_;
};

// A module that has nothing to do. One whose initialisation takes time overrides Init and calls
// OnInitialized when it is through.
class Module : public IModule, public std::enable_shared_from_this<Module> {
 public:
  Module();

  bool Initialized() override;
  void BeforeInit() override;
  void Init() override;
  void WaitInitAsync(scenix::Delegate<void()> complete) override;
  void AfterInit() override;
  void Update() override;
  void LateUpdate() override;
  void BeforeShut() override;
  void Shut() override;

 protected:
  void OnInitialized();
  // The one that there was when the module was made. Throws NullReference once that is gone.
  scenix::SharedRef<IPluginManager> GetPluginManager() const;

  InitProgress progress_;

 private:
  static const bool kSteps;

  std::weak_ptr<IPluginManager> pluginManager_;
};

}  // namespace Druv::Script
