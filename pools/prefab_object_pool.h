#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "engine/scene/scene_object.h"

namespace Druv::Base {

// Copies of templates that the caller holds himself. Main thread.
class PrefabObjectPool {
 public:
  using Object = scenix::Ref<scenix::SceneObject>;

  static Object Get(const Object& prefab);
  // Ends the copy instead of keeping it with `destroy`. One that came from elsewhere is left alone.
  static void Release(const Object& obj, bool destroy);
  // Ends the idle copies, forgets templates without any copy out, and frees unused memory.
  static void Clear();

 private:
  struct PrefabPool {
    std::vector<Object> m_Stack;
    int32_t countAll = 0;  // made and not destroyed
  };

  static const scenix::Ref<scenix::Transform>& Root();

  static inline scenix::Ref<scenix::Transform> ms_PoolRootTrans;
  static inline std::unordered_map<int32_t, PrefabPool> ms_Pools;     // by the template's id
  static inline std::unordered_map<Object, int32_t> ms_Object2Pools;  // of the copies that are out
};

}  // namespace Druv::Base
