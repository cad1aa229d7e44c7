#include "pools/cached_game_object_pool.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "engine/frame/time.h"
#include "engine/scene/scene_object.h"
#include "pools/game_object_pool.h"

namespace Druv::Base {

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
  const auto [entry, isNew] = cachedPool.try_emplace(cacheType);
  CachedInfo& cache = entry->second;
  if (isNew) {
    const auto cap = cachedTypeMap.find(cacheType);
    cache.maxCachedCount =
        std::min(AllMaxCachedCount, cap == cachedTypeMap.end() ? defaultCachedCount : cap->second);
  }

  std::erase_if(cache.unusedObj, [](const auto& idle) { return !idle.gameObject; });
  const auto oldest =
      std::find_if(cache.unusedObj.rbegin(), cache.unusedObj.rend(), [&](auto& idle) {
        return idle.assetbundleName == assetBundleName && idle.assetName == assetName;
      });
  if (oldest != cache.unusedObj.rend()) {
    const Object object = oldest->gameObject;
    cache.usedObj[object] = std::move(*oldest);
    cache.unusedObj.erase(std::next(oldest).base());
    if (callback) callback(object, true);
    return;
  }
  const auto take = [this, cacheType, assetBundleName, assetName, callback](const Object& object,
                                                                            bool fromCache) {
    if (object) {
      cachedPool[cacheType].usedObj[object] = {scenix::Time::SinceStartup(), assetBundleName,
                                               assetName, object, object->GetName()};
    }
    if (callback) callback(object, fromCache);
  };
  GameObjectPool::GetAsync(assetBundleName, assetName, take, autoRelease);
}

void CachedGameObjectPool::Release(const std::string& cacheType, const Object& obj) {
  const auto cache = cachedPool.find(cacheType);
  if (cache == cachedPool.end() || !Store(cache->second, obj)) return;
  auto* object = dynamic_cast<scenix::SceneObject*>(obj.Get());
  if (object != nullptr && rootTransform) object->GetTransform()->SetParent(rootTransform, true);
}

bool CachedGameObjectPool::Store(CachedInfo& cache, const Object& obj) {
  auto used = cache.usedObj.extract(obj);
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
  cache.unusedObj.push_front(std::move(used.mapped()));
  while (static_cast<int32_t>(cache.unusedObj.size()) > cache.maxCachedCount) {
    const Object evicted = cache.unusedObj.back().gameObject;
    cache.unusedObj.pop_back();
    if (evicted) GameObjectPool::Release(evicted);
  }
  return true;
}

void CachedGameObjectPool::Clear() {
  for (auto& [type, cache] : cachedPool) {
    for (const auto& idle : std::exchange(cache.unusedObj, {})) {
      if (idle.gameObject) GameObjectPool::Release(idle.gameObject);
    }
  }
}

}  // namespace Druv::Base
