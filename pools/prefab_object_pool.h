#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "engine/scene/scene_object.h"

namespace Druv::Base {

// The copies of one template in PrefabObjectPool.
class PrefabPool : public std::enable_shared_from_this<PrefabPool> {
 public:
  using Object = scenix::Ref<scenix::SceneObject>;

  explicit PrefabPool(const Object& prefab) : m_Prefab(prefab) {}

  Object Get();
  void Release(const Object& element, bool destroy);
  bool Clear();  // ends the idle copies; true when none is out

  int32_t GetCountAll() const;  // made and not destroyed
  int32_t GetCountActive() const;
  int32_t GetCountInactive() const;

 private:
  friend class PrefabObjectPool;

  Object m_Prefab;
  std::vector<Object> m_Stack;  // idle copies, the latest last
  int32_t countAll = 0;
};

// Copies of templates that the caller holds himself. Main thread.
class PrefabObjectPool {
 public:
  using Object = PrefabPool::Object;

  static Object Get(const Object& prefab);
  // Ends the copy instead of keeping it with `destroy`, or when its template has ended. One that
  // came from elsewhere is left alone.
  static void Release(const Object& obj, bool destroy);
  // Ends the idle copies, forgets templates without any copy out, and frees unused memory.
  static void Clear();

 private:
  friend class PrefabPool;
  using Pool = scenix::SharedRef<PrefabPool>;

  static const scenix::Ref<scenix::Transform>& Root();
  static void ForgetEndedTemplates();

  static inline scenix::Ref<scenix::Transform> ms_PoolRootTrans;
  static inline std::unordered_map<int32_t, Pool> ms_Pools;        // by the template's id
  static inline std::unordered_map<Object, Pool> ms_Object2Pools;  // of the copies that are out
};

}  // namespace Druv::Base
