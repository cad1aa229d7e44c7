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

bool HasEnded(const PrefabPool::Object& idle) {
  const SceneObject* copy = idle.Get();
  return copy == nullptr || copy->IsMarkedDestroyed();
}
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
// Copies that are out are destroyed when they come back; until then the pool stays.
void PrefabObjectPool::ForgetEndedTemplates() {
  std::vector<Pool> ended;
  for (const auto& [id, pool] : ms_Pools) {
    if (!pool->m_Prefab) ended.push_back(pool);
  }
  if (ended.empty()) return;
  for (const Pool& pool : ended) pool->Clear();
  std::erase_if(ms_Object2Pools, [](const auto& entry) {
    const bool isLost = !entry.first && !entry.second->m_Prefab;
    if (isLost) --entry.second->countAll;
    return isLost;
  });
  std::erase_if(ms_Pools, [](const auto& entry) {
    return !entry.second->m_Prefab && entry.second->countAll == 0;
  });
}

PrefabObjectPool::Object PrefabObjectPool::Get(const Object& prefab) {
  const int32_t id = prefab->GetInstanceId();
  auto known = ms_Pools.find(id);
  if (known == ms_Pools.end()) {
    ForgetEndedTemplates();
    known = ms_Pools.emplace(id, std::make_shared<PrefabPool>(prefab)).first;
  }
  return known->second->Get();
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
  while (!m_Stack.empty() && HasEnded(m_Stack.back())) {
    m_Stack.pop_back();
    --countAll;
  }
  Object copy;
  if (!m_Stack.empty()) {
    copy = m_Stack.back();
    m_Stack.pop_back();
  } else {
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
  spareEntry = PrefabObjectPool::ms_Object2Pools.extract(element);
  SceneObject* copy = element.Get();
  if (destroy || copy == nullptr || !m_Prefab) {
    scenix::Destroy(copy);
    --countAll;
    return;
  }
  copy->GetTransform()->SetParent(PrefabObjectPool::Root(), false);
  m_Stack.push_back(element);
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
