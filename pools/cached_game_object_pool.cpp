#include "pools/cached_game_object_pool.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "pools/auto_release_to_pool.h"
#include "pools/game_object_pool.h"

namespace Druv::Base {

void CachedInfo::GetAsyncWithCache(const std::string& assetBundleName, const std::string& assetName,
                                   const ObjectPool::Callback& callback, bool autoRelease) {
  std::erase_if(unusedObj, [](const auto& idle) { return !idle.gameObject; });
  const auto oldest = std::find_if(unusedObj.rbegin(), unusedObj.rend(), [&](const auto& idle) {
    return idle.assetbundleName == assetBundleName && idle.assetName == assetName;
  });
  if (oldest != unusedObj.rend()) {
    const Object object = oldest->gameObject;
    usedObj[object] = std::move(*oldest);
    unusedObj.erase(std::next(oldest).base());
    if (callback) callback(object, true);
    return;
  }
  const auto self = shared_from_this();
  const auto take = [self, assetBundleName, assetName, callback](const Object& object,
                                                                 bool fromCache) {
    if (object) {
      self->usedObj[object] = {scenix::Time::SinceStartup(), assetBundleName, assetName, object,
                               object->GetName()};
    }
    if (callback) callback(object, fromCache);
  };
  GameObjectPool::GetAsync(assetBundleName, assetName, take, autoRelease);
}

bool CachedInfo::Release(const Object& obj) {
  auto used = usedObj.extract(obj);
  if (used.empty()) {
    const std::string start = "CachedGameObjectPool释放异常," + (obj ? obj->GetName() : "") +
                              "未能找到在正在使用的对象，可能被多次释放";
    if (obj) {
      GameObjectPool::PrintError(start + ",对象存在，直接调用GameObjectPool.Release(obj)");
      GameObjectPool::Release(obj);
    } else {
      GameObjectPool::PrintError(start);
    }
    return false;
  }
  if (!obj) return false;  // destroyed while it was out
  unusedObj.push_front(std::move(used.mapped()));
  while (!unusedObj.empty() && static_cast<int32_t>(unusedObj.size()) > maxCachedCount) {
    const Object evicted = unusedObj.back().gameObject;
    unusedObj.pop_back();
    if (evicted) GameObjectPool::Release(evicted);
  }
  return !unusedObj.empty();
}

void CachedInfo::ClearCache() {
  for (const auto& idle : std::exchange(unusedObj, {})) {
    if (idle.gameObject) GameObjectPool::Release(idle.gameObject);
  }
  std::erase_if(usedObj, [](const auto& entry) { return !entry.first; });
}

void CachedGameObjectPool::Initialize() {
  const auto root = scenix::SceneObject::Create("CachedGameObjectPool");
  root->SetActive(false);
  root->KeepAcrossScenes();
  rootTransform = root->GetTransform();
}

void CachedGameObjectPool::ResetAllMaxCachedCount(int32_t count) {
  AllMaxCachedCount = count;
  for (auto& [type, cap] : cachedTypeMap) cap = std::min(cap, count);
}

void CachedGameObjectPool::GetAsyncWithCache(const std::string& cacheType,
                                             const std::string& assetBundleName,
                                             const std::string& assetName,
                                             const ObjectPool::Callback& callback,
                                             bool autoRelease) {
  std::shared_ptr<CachedInfo>& cache = cachedPool[cacheType];
  if (!cache) {
    const auto cap = cachedTypeMap.find(cacheType);
    cache = std::make_shared<CachedInfo>(
        std::min(AllMaxCachedCount, cap == cachedTypeMap.end() ? defaultCachedCount : cap->second));
  }
  cache->GetAsyncWithCache(assetBundleName, assetName, callback, autoRelease);
}

void CachedGameObjectPool::Release(const std::string& cacheType, const Object& obj) {
  const auto cache = cachedPool.find(cacheType);
  if (cache == cachedPool.end() || !cache->second->Release(obj)) return;
  auto* object = dynamic_cast<scenix::SceneObject*>(obj.Get());
  if (object == nullptr) return;
  AutoReleaseToPool::Cancel(*object);
  if (rootTransform) object->GetTransform()->SetParent(rootTransform, true);
}

void CachedGameObjectPool::Clear() {
  for (const auto& [type, cache] : cachedPool) cache->ClearCache();
}

namespace {
const auto kCachedInfo = scenix::Register<CachedInfo>()
                             .Method<&CachedInfo::GetAsyncWithCache>(false)
                             .Method<&CachedInfo::Release>()
                             .Method<&CachedInfo::ClearCache>();
const auto kCachedGameObjectPool = scenix::Register<CachedGameObjectPool>()
                                       .Method<&CachedGameObjectPool::Initialize>()
                                       .Method<&CachedGameObjectPool::ResetAllMaxCachedCount>()
                                       .Method<&CachedGameObjectPool::GetAsyncWithCache>(false)
                                       .Method<&CachedGameObjectPool::Release>()
                                       .Method<&CachedGameObjectPool::Clear>()
                                       .Field<&CachedGameObjectPool::Cached_Type_Character>()
                                       .Field<&CachedGameObjectPool::AllMaxCachedCount>();
}  // namespace

}  // namespace Druv::Base
