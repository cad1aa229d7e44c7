#include "pools/prefab_object_pool.h"

#include <memory>
#include <utility>
#include <vector>

#include "engine/asset/asset.h"
#include "engine/object/register.h"

namespace Druv::Base {

using scenix::SceneObject;

namespace {
// That of the copy which came back last. The next that goes out takes it, and needs no memory.
std::unordered_map<PrefabPool::Object, scenix::SharedRef<PrefabPool>>::node_type spareEntry;
}  // namespace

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

// A bundle that was unloaded comes back with new templates, and nobody can ask for the old ones.
void PrefabObjectPool::ForgetEndedTemplates() {
  std::vector<Pool> ended;
  std::erase_if(ms_Pools, [&](const auto& entry) {
    if (!entry.second->m_Prefab) ended.push_back(entry.second);
    return !entry.second->m_Prefab;
  });
  if (ended.empty()) return;
  for (const Pool& pool : ended) pool->Clear();
  // The others are still out, and are destroyed when they come back.
  std::erase_if(ms_Object2Pools,
                [](const auto& entry) { return !entry.first && !entry.second->m_Prefab; });
}

PrefabObjectPool::Object PrefabObjectPool::Get(const Object& prefab) {
  const int32_t id = prefab->GetInstanceId();
  auto known = ms_Pools.find(id);
  if (known == ms_Pools.end()) {
    ForgetEndedTemplates();
    known = ms_Pools.emplace(id, std::make_shared<PrefabPool>(prefab)).first;
  }
  const Pool pool = known->second;  // a copy's own start may end its template
  return pool->Get();
}

void PrefabObjectPool::Release(const Object& obj, bool destroy) {
  const auto known = ms_Object2Pools.find(obj);
  if (known != ms_Object2Pools.end()) known->second->Release(obj, destroy);
}

void PrefabObjectPool::Clear() {
  for (const auto& [copy, pool] : std::unordered_map(ms_Object2Pools)) {
    if (!copy) pool->Release(copy, true);  // destroyed while it was out
  }
  for (const auto& [id, pool] : std::unordered_map(ms_Pools)) {
    // Whatever a script's Clear answers: Get and Release rely on a pool that has copies to stay.
    if (pool->Clear() && pool->countAll == 0) ms_Pools.erase(id);
  }
  scenix::Resources::ReleaseUnused();
}

PrefabPool::Object PrefabPool::Get() {
  Object copy;
  while (!copy && !m_Stack.empty()) {
    copy = m_Stack.back();
    m_Stack.pop_back();
    if (!copy) --countAll;  // destroyed while it was idle
  }
  if (!copy) {
    ++countAll;  // first: the copy's own start may clear the pools
    try {
      copy = SceneObject::Instantiate(m_Prefab);
      copy->KeepAcrossScenes();
    } catch (...) {
      --countAll;
      throw;
    }
  }
  copy->GetTransform()->SetParent({}, false);  // before it is out, as its own start may release it
  if (spareEntry.empty()) {
    PrefabObjectPool::ms_Object2Pools[copy] = shared_from_this();
  } else {
    spareEntry.key() = copy;
    if (spareEntry.mapped().get() != this) spareEntry.mapped() = shared_from_this();
    PrefabObjectPool::ms_Object2Pools.insert(std::move(spareEntry));
  }
  return copy;
}

void PrefabPool::Release(const Object& element, bool destroy) {
  auto entry = PrefabObjectPool::ms_Object2Pools.extract(element);  // holds this pool
  if (!destroy && element && m_Prefab) {
    element->GetTransform()->SetParent(PrefabObjectPool::Root(), false);
  }
  // Asked last: what this switched off may have ended either, and had the pool forgotten.
  if (destroy || !element || !m_Prefab) {
    scenix::Destroy(element);
    --countAll;
  } else {
    m_Stack.push_back(element);
  }
  spareEntry = std::move(entry);
}

bool PrefabPool::Clear() {
  countAll -= GetCountInactive();
  for (const Object& copy : std::exchange(m_Stack, {})) scenix::Destroy(copy);
  return countAll == 0;
}

int32_t PrefabPool::GetCountAll() const {
  return countAll;
}

int32_t PrefabPool::GetCountActive() const {
  return countAll - GetCountInactive();
}

int32_t PrefabPool::GetCountInactive() const {
  return static_cast<int32_t>(m_Stack.size());
}

namespace {
const auto kPrefabObjectPool = scenix::Register<PrefabObjectPool>()
                                   .Method<&PrefabObjectPool::Get>()
                                   .Method<&PrefabObjectPool::Release>()
                                   .Method<&PrefabObjectPool::Clear>();
const auto kPrefabPool = scenix::Register<PrefabPool>()
                             .Property<&PrefabPool::GetCountAll>("countAll")
                             .Property<&PrefabPool::GetCountActive>("countActive")
                             .Property<&PrefabPool::GetCountInactive>("countInactive")
                             .Step<&PrefabPool::Get>()
                             .Step<&PrefabPool::Release>()
                             .Step<&PrefabPool::Clear>();
}  // namespace

}  // namespace Druv::Base
