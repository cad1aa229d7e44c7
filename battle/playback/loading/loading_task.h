#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/object/method_shape.h"
#include "engine/object/shared_ref.h"

namespace Druv::Battle {

enum class LoadingState { Unloaded = 0, Loading = 1, Loaded = 2 };

class LoadingTask;
using LoadingTasks = std::vector<scenix::SharedRef<LoadingTask>>;

// Something that a battle loads before it plays. After Load it comes to be loaded or to have
// failed, at once or on a later frame. Always held by a shared_ptr. Main thread.
class LoadingTask : public std::enable_shared_from_this<LoadingTask> {
 public:
  virtual ~LoadingTask() = default;

  virtual void Load() = 0;
  virtual void Unload() = 0;  // in any state; what arrives afterwards is given back
  virtual bool IsLoaded() = 0;
  // Appends what has to be loaded for this object: itself, its children's tasks, or nothing.
  virtual void CollectLoadingTask(scenix::InOut<LoadingTasks> taskList) = 0;
  virtual std::string GetResourceName() = 0;

  // The last Load is over, and its resource can't be had.
  bool HasFailed() const { return failed_; }

 protected:
  template <class T>
  static scenix::SharedRef<T> Shared(T* self) {
    return std::static_pointer_cast<T>(self->shared_from_this());
  }

  bool failed_ = false;
};

}  // namespace Druv::Battle
