#pragma once

#include <cstdint>
#include <list>
#include <memory>
#include <string>
#include <unordered_map>

#include "engine/scene/transform.h"
#include "pools/object_pool.h"

namespace Druv::Base {

// The objects of one kind in a CachedGameObjectPool.
class CachedInfo : public std::enable_shared_from_this<CachedInfo> {
 public:
  using Object = scenix::Ref<scenix::Object>;

  explicit CachedInfo(int32_t maxCachedCount) : maxCachedCount(maxCachedCount) {}

  void GetAsyncWithCache(const std::string& assetBundleName, const std::string& assetName,
                         const ObjectPool::Callback& callback, bool autoRelease);
  bool Release(const Object& obj);  // whether it stays here
  void ClearCache();

 private:
  struct BaseGameObjectInfo {
    double time = 0;
    std::string assetbundleName;
    std::string assetName;
    Object gameObject;
    std::string orgObjName;
  };

  int32_t maxCachedCount;
  std::unordered_map<Object, BaseGameObjectInfo> usedObj;
  std::list<BaseGameObjectInfo> unusedObj;  // the latest released first
};

// Keeps objects that are often used again, such as battle characters, in front of GameObjectPool:
// up to a cap for each kind, the ones released longest ago go first. Main thread.
class CachedGameObjectPool {
 public:
  using Object = CachedInfo::Object;

  static inline std::string Cached_Type_Character = "character";
  static inline int32_t AllMaxCachedCount = 60;

  void Initialize();
  // Lowers the caps of kinds that are used for the first time after this.
  static void ResetAllMaxCachedCount(int32_t count);

  // Answered inside the call when a fitting object is idle, else on a later frame.
  void GetAsyncWithCache(const std::string& cacheType, const std::string& assetBundleName,
                         const std::string& assetName, const ObjectPool::Callback& callback,
                         bool autoRelease);
  void Release(const std::string& cacheType, const Object& obj);
  void Clear();  // gives all idle objects back to GameObjectPool

 private:
  static inline std::unordered_map<std::string, int32_t> cachedTypeMap = {
      {Cached_Type_Character, 40}};
  static constexpr int32_t defaultCachedCount = 20;
  scenix::Ref<scenix::Transform> rootTransform;  // hides what is idle
  std::unordered_map<std::string, std::shared_ptr<CachedInfo>> cachedPool;
};

}  // namespace Druv::Base
