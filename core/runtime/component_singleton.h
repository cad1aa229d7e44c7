#pragma once

#include <mutex>

#include "engine/frame/frame_loop.h"
#include "engine/scene/scene_object.h"

namespace Druv::Script {

// The base of a component of which there is one. The first use finds it in the scenes, or makes it
// on an object named after its class; it survives scene loads, and is made again after a restart
// has ended it. Main thread.
//
//   class HttpUtils : public Singleton<HttpUtils> { ... };
template <class T>
class Singleton : public scenix::Component {
 public:
  // Absent only when it has ended, or was never used, before the application ends.
  static scenix::Ref<T> Instance() {
    if (_instance || scenix::FrameLoop::HasEnded()) return _instance;
    _instance = scenix::SceneObject::FindComponent<T>();
    if (!_instance) {
      const auto object = scenix::SceneObject::Create(scenix::ClassOf<T>().GetFullName());
      _instance = object->template AddComponent<T>();
    }
    _instance->GetSceneObject()->KeepAcrossScenes();
    return _instance;
  }

  static scenix::Ref<T> InstanceThreadSafe() {
    std::lock_guard lock(_lock);
    return Instance();
  }

 private:
  static inline scenix::Ref<T> _instance;
  static inline std::recursive_mutex _lock;
};

}  // namespace Druv::Script
