#include "pools/prefab_object_pool.h"

#include <iterator>
#include <utility>

#include "engine/asset/asset.h"
#include "engine/object/register.h"

namespace Druv::Base {

using scenix::SceneObject;

// Hides idle copies. A restart of the game ends it with all that lie there; then there is a new
// one.
const scenix::Ref<scenix::Transform>& PrefabObjectPool::Root() {
  if (!ms_PoolRootTrans) {
    const auto root = SceneObject::Create("PrefabPool");
    root->KeepAcrossScenes();
    root->SetActive(false);
    ms_PoolRootTrans = root->GetTransform();
  }
  return ms_PoolRootTrans;
}

PrefabObjectPool::Object PrefabObjectPool::Get(const Object& prefab) {
  const int32_t id = prefab->GetInstanceId();
  Object copy;
  for (PrefabPool& pool = ms_Pools[id]; !copy && !pool.m_Stack.empty();) {
    copy = pool.m_Stack.back();
    pool.m_Stack.pop_back();
    if (!copy) --pool.countAll;  // destroyed while it was idle
  }
  if (!copy) {
    copy = SceneObject::Instantiate(prefab);
    copy->KeepAcrossScenes();
    ++ms_Pools[id].countAll;  // the copy's own start may have cleared the pools
  }
  ms_Object2Pools[copy] = id;
  copy->GetTransform()->SetParent({}, false);
  return copy;
}

void PrefabObjectPool::Release(const Object& obj, bool destroy) {
  const auto known = ms_Object2Pools.extract(obj);
  if (known.empty()) return;
  PrefabPool& pool = ms_Pools[known.mapped()];
  if (destroy || !obj) {
    scenix::Destroy(obj);
    --pool.countAll;
    return;
  }
  obj->GetTransform()->SetParent(Root(), false);
  pool.m_Stack.push_back(obj);
}

void PrefabObjectPool::Clear() {
  std::erase_if(ms_Object2Pools, [](const auto& entry) {
    if (entry.first) return false;
    --ms_Pools[entry.second].countAll;  // destroyed while it was out
    return true;
  });
  for (auto entry = ms_Pools.begin(); entry != ms_Pools.end();) {
    PrefabPool& pool = entry->second;
    pool.countAll -= static_cast<int32_t>(pool.m_Stack.size());
    for (const Object& copy : std::exchange(pool.m_Stack, {})) scenix::Destroy(copy);
    entry = pool.countAll == 0 ? ms_Pools.erase(entry) : std::next(entry);
  }
  scenix::Resources::ReleaseUnused();
}

namespace {
const auto kPrefabObjectPool = scenix::Register<PrefabObjectPool>()
                                   .Method<&PrefabObjectPool::Get>()
                                   .Method<&PrefabObjectPool::Release>()
                                   .Method<&PrefabObjectPool::Clear>();
}

}  // namespace Druv::Base
