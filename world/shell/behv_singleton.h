#pragma once

#include "engine/object/replaceable.h"
#include "engine/scene/scene_object.h"

namespace Druv::Script {

// A new object of this name below the holder of the singletons, which is made when there is none.
scenix::Ref<scenix::SceneObject> CreateSingletonObject(std::string_view name);

// The base of a component T of which there is one. A later one ends itself in its Awake. Main
// thread.
template <class T>
class BehvSingleton : public scenix::Component {
 public:
  // Looked for in the scenes, else made.
  SCENIX_REPLACEABLE static scenix::Ref<T> Instance() {
    if (!m_Instance) m_Instance = scenix::SceneObject::FindComponent<T>();
    if (!m_Instance) {
      const auto object = CreateSingletonObject(scenix::ClassOf<T>().GetFullName());
      m_Instance = object->template AddComponent<T>();
    }
    return m_Instance;
  }
  // Absent when there is none; for those who leave, and must not make one then.
  static scenix::Ref<T> Existing() noexcept { return m_Instance; }

  SCENIX_REPLACEABLE void Awake() override {
    if (m_Instance && m_Instance.Get() != this) return scenix::DestroyImmediate(this);
    m_Instance = static_cast<T*>(this);
    Init();
  }
  SCENIX_REPLACEABLE void OnDestroy() override {
    if (m_Instance.Get() == this) m_Instance = nullptr;
  }
  SCENIX_REPLACEABLE void OnApplicationQuit() override { m_Instance = nullptr; }

 protected:
  SCENIX_REPLACEABLE virtual void Init() {}

 private:
  static inline scenix::Ref<T> m_Instance;
};

}  // namespace Druv::Script
