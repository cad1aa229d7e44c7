#pragma once

#include <algorithm>
#include <exception>
#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/base/walk.h"
#include "engine/frame/time.h"
#include "engine/object/replaceable.h"
#include "pools/core_pool.h"
#include "pools/game_object_info.h"

namespace GenericObjectPool {

using Info = scenix::SharedRef<GameObjectInfo>;

// The objects of one template, by category. Idle ones lie under `rootTransform`.
template <class Type>
class GameObjectPool {
 public:
  explicit GameObjectPool(scenix::Ref<scenix::Transform> rootTransform)
      : rootTransform(rootTransform) {}

  void SetMaxCachedCount(Type type, int maxCount) { cachedPool.SetMaxCachedCount(type, maxCount); }

  // True when the element was made for this. Null when it can't be made.
  bool GetElement(Type type, scenix::Ref<scenix::SceneObject> original,
                  scenix::Ref<scenix::Transform> parent, bool instantiateInWorldSpace,
                  Info& element) {
    bool isNew = false;
    const auto make = [&]() -> Info {
      isNew = true;
      if (!original) return nullptr;
      try {
        const auto copy =
            scenix::SceneObject::Instantiate(original, parent, instantiateInWorldSpace);
        return object2GameObjectInfo.emplace_back(std::make_shared<GameObjectInfo>(copy));
      } catch (const std::exception& error) {
        scenix::Log::Error("BasePool GetElement 323: {0}  {1}", original ? original->GetName() : "",
                           error.what());
        return nullptr;
      }
    };
    element = cachedPool.GetElement(type, make);
    while (element && !isNew && HasEnded(*element)) {
      std::erase(object2GameObjectInfo, element);
      element = cachedPool.GetElement(type, make);
    }
    if (element) element->SetActive(true);
    return isNew;
  }

  void ReleaseElement(Type type, const Info& element,
                      const typename CorePool<Info>::Destroy& destroyFunc) {
    if (std::find(object2GameObjectInfo.begin(), object2GameObjectInfo.end(), element) ==
        object2GameObjectInfo.end()) {
      scenix::Destroy(element->gameObject);
      return;
    }
    const auto forget = [&](const Info& gone) {
      DestroyGameObject(gone);
      if (destroyFunc) destroyFunc(gone);
    };
    if (!element->gameObject) return forget(element);  // destroyed while it was out
    element->SetActive(false);
    element->gameObject->GetTransform()->SetParent(rootTransform, true);
    // Asked last: what this switched off may have ended either, or released the object, too.
    if (isDestroyed || !element->gameObject) return forget(element);
    if (cachedPool.IsIdle(element)) {
      scenix::Log::Error("a pooled object was released twice: {0}", element->gameObject->GetName());
      return;
    }
    cachedPool.ReleaseElement(type, element, forget);
  }

  void DestroyGameObject(const Info& obj) {
    std::erase(object2GameObjectInfo, obj);
    scenix::DestroyImmediate(obj->gameObject);
  }
  // Ends the idle objects, and one that is on its way back.
  void Destroy() {
    isDestroyed = true;
    cachedPool.Destroy([this](const Info& element) { DestroyGameObject(element); });
  }
  void ClearPool(Type type) {
    cachedPool.Destroy(type, [this](const Info& element) { DestroyGameObject(element); });
  }
  int TotalCount() const { return cachedPool.TotalCount(); }

 private:
  static bool HasEnded(const GameObjectInfo& idle) {
    return !idle.gameObject || idle.gameObject->IsMarkedDestroyed();
  }

  BasePool<Type, Info> cachedPool;
  std::vector<Info> object2GameObjectInfo;  // all that it made and didn't destroy
  scenix::Ref<scenix::Transform> rootTransform;
  bool isDestroyed = false;
};

// A pool of objects for each template. A category is pooled once it is switched on; else its
// objects are made and destroyed. Main thread.
template <class Key, class Type>
class PrefabObjPool {
 public:
  explicit PrefabObjPool(scenix::Ref<scenix::Transform> rootTransform)
      : rootTransform(rootTransform) {}

  SCENIX_REPLACEABLE void SetActive(Type type, bool bActive) { poolSwitch[type] = bActive; }
  SCENIX_REPLACEABLE void SetMaxCachedCount(Type type, int maxCount) {
    for (const auto& [prefab, info] : scenix::Walk(prefabPool))
      info.cachedPool->SetMaxCachedCount(type, maxCount);
    maxCountSet[type] = maxCount;
  }

  SCENIX_REPLACEABLE Info GetElement(const Key& prefab, Type type,
                                     scenix::Ref<scenix::SceneObject> original,
                                     scenix::Ref<scenix::Transform> parent,
                                     bool instantiateInWorldSpace) {
    if (!IsPooled(type)) {
      return std::make_shared<GameObjectInfo>(
          scenix::SceneObject::Instantiate(original, parent, instantiateInWorldSpace));
    }
    auto known = prefabPool.find(prefab);
    if (known == prefabPool.end()) {
      ForgetEndedTemplates();
      known = prefabPool.try_emplace(prefab).first;
    }
    PrefabInfo& info = known->second;
    if (!info.cachedPool) {
      info.type = type;
      info.cachedPool = std::make_shared<GameObjectPool<Type>>(rootTransform);
      const auto cap = maxCountSet.find(type);
      info.cachedPool->SetMaxCachedCount(
          type, cap == maxCountSet.end() ? defaultCachedCount : cap->second);
    }
    info.refreshTime = scenix::Time::SinceStartup();
    const auto pool = info.cachedPool;  // an object's own start may clear the pools
    Info element;
    const bool isNew = pool->GetElement(type, original, parent, instantiateInWorldSpace, element);
    if (isNew && element) object2Prefab[element] = prefab;
    return element;
  }

  SCENIX_REPLACEABLE void ReleaseElement(Type type, const Info& element) {
    const auto known = object2Prefab.find(element);
    if (!IsPooled(type)) {
      if (known != object2Prefab.end()) object2Prefab.erase(known);
      scenix::Destroy(element->gameObject);
      return;
    }
    if (known == object2Prefab.end()) return;
    const auto info = prefabPool.find(known->second);
    if (info == prefabPool.end()) {
      object2Prefab.erase(known);
      scenix::Destroy(element->gameObject);
      return;
    }
    const auto pool = info->second.cachedPool;
    pool->ReleaseElement(type, element, [this](const Info& gone) { DestroyGameObject(gone); });
  }

  SCENIX_REPLACEABLE void DestroyGameObject(const Info& gameObjectInfo) {
    object2Prefab.erase(gameObjectInfo);
  }

  // With `removeContainer` also forgets the templates that have nothing idle left.
  SCENIX_REPLACEABLE void ClearPool(Type type, bool removeContainer) {
    for (const auto& [prefab, info] : scenix::Walk(prefabPool)) {
      const auto pool = info.cachedPool;
      pool->ClearPool(type);
      if (!removeContainer || pool->TotalCount() != 0) continue;
      pool->Destroy();
      std::erase_if(prefabPool, [&](const auto& entry) { return entry.second.cachedPool == pool; });
    }
  }

  SCENIX_REPLACEABLE void Destroy() {
    const auto known = object2Prefab;  // the ends of idle ones may ask for new ones
    for (auto& [prefab, info] : std::exchange(prefabPool, {})) info.cachedPool->Destroy();
    for (const auto& [element, prefab] : known) object2Prefab.erase(element);
  }

 private:
  struct PrefabInfo {
    double refreshTime = 0;  // of the last get
    Type type{};
    scenix::SharedRef<GameObjectPool<Type>> cachedPool;
  };

  // A bundle that was unloaded comes back with new templates, and nobody can ask for the old ones.
  void ForgetEndedTemplates() {
    std::vector<scenix::SharedRef<GameObjectPool<Type>>> ended;
    std::erase_if(prefabPool, [&](const auto& entry) {
      if (!entry.first) ended.push_back(entry.second.cachedPool);
      return !entry.first;
    });
    if (ended.empty()) return;
    for (const auto& pool : ended) pool->Destroy();
    // The others are still out, and are destroyed when they come back.
    std::erase_if(object2Prefab,
                  [](const auto& entry) { return !entry.second && !entry.first->gameObject; });
  }

  bool IsPooled(Type type) const {
    const auto found = poolSwitch.find(type);
    return found != poolSwitch.end() && found->second;
  }

  std::unordered_map<Key, PrefabInfo> prefabPool;
  std::unordered_map<Info, Key> object2Prefab;
  std::unordered_map<Type, bool> poolSwitch;
  std::unordered_map<Type, int> maxCountSet;
  int defaultCachedCount = 20;
  scenix::Ref<scenix::Transform> rootTransform;
};

}  // namespace GenericObjectPool
