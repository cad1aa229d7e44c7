#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/object/replaceable.h"
#include "engine/scene/scene_object.h"

namespace zerk::MiniGameBase {

// Where the object of a singleton is made. A class, or a base of it, says so with
//
//   static inline const BehvSingletonPathAttribute kPath{"Managers/Audio"};
struct BehvSingletonPathAttribute {
  std::string mPathInHierarchy;

  const std::string& PathInHierarchy() const noexcept { return mPathInHierarchy; }
};

// Finds or makes the objects of singletons.
class BehvSingletonCreator {
 public:
  // Objects aren't kept across scenes then, and disposing ends them at once.
  static inline bool IsUnitTestMode = false;

  // An active one of the class, else a new one.
  static scenix::Ref<scenix::Component> CreateBehvSingleton(const scenix::Class& type,
                                                            const std::optional<std::string>& path);
  static scenix::Ref<scenix::Component> CreateComponentOnGameObject(const scenix::Class& type,
                                                                    std::string_view path,
                                                                    bool dontDestroy);
  // The first part of the path is any active object of that name. With `build`, what is missing is
  // made.
  static scenix::Ref<scenix::SceneObject> FindGameObject(std::string_view path, bool build,
                                                         bool dontDestroy);
  static scenix::Ref<scenix::SceneObject> FindGameObject(scenix::Ref<scenix::SceneObject> root,
                                                         const std::vector<std::string>& subPath,
                                                         uint32_t index, bool build,
                                                         bool dontDestroy);
  static void DestroyObjectOf(const scenix::Component& singleton);
  // Sets the flag until the engine has ended all objects.
  static void NoteQuit(bool& isQuitting);
};

// The one component of a class, made at its first use on an object that outlives scenes.
template <class T>
class BehvSingleton : public scenix::Component {
 public:
  // Absent while the application quits.
  SCENIX_REPLACEABLE static scenix::Ref<T> Instance() {
    if (!m_instance && !mOnApplicationQuit) {
      std::optional<std::string> path;
      if constexpr (requires { T::kPath; }) path = T::kPath.PathInHierarchy();
      m_instance = dynamic_cast<T*>(
          BehvSingletonCreator::CreateBehvSingleton(scenix::ClassOf<T>(), path).Get());
      if (m_instance) m_instance->OnSingletonInit();
    }
    return m_instance.Get();
  }
  static bool IsApplicationQuit() { return mOnApplicationQuit; }

  // It stays the instance until its object has ended.
  SCENIX_REPLACEABLE static void Dispose() {
    if (!m_instance) return;
    m_instance->OnDispose();
    if (m_instance) BehvSingletonCreator::DestroyObjectOf(*m_instance);
  }
  SCENIX_REPLACEABLE void StartUp() {}  // reaching it has made the instance

  SCENIX_REPLACEABLE virtual void OnSingletonInit() {}
  SCENIX_REPLACEABLE virtual void OnDispose() {}

  SCENIX_REPLACEABLE void OnApplicationQuit() override {
    BehvSingletonCreator::NoteQuit(mOnApplicationQuit);
    if (!m_instance) return;
    m_instance->OnDispose();
    scenix::Destroy(m_instance->GetSceneObject());
    m_instance = nullptr;
  }

 private:
  static inline scenix::Ref<T> m_instance;
  static inline bool mOnApplicationQuit = false;
};

}  // namespace zerk::MiniGameBase
