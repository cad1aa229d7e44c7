#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <unordered_map>

#include "engine/scene/transform.h"
#include "pools/object_pool.h"

namespace Druv::Base {

// One object of a CachedGameObjectPool.
struct BaseGameObjectInfo {
  int32_t refrence = 0;
  double time = 0;  // when it came from GameObjectPool, in real seconds since start
  std::string assetbundleName;
  std::string assetName;
  scenix::Ref<scenix::Object> gameObject;
  std::string orgObjName;
  uint64_t loan = 0;  // of GameObjectPool

  // False once the object has ended, or has gone back to GameObjectPool in whatever way: then it
  // may be somebody else's.
  bool IsStillOurs() const;
};

// The objects of one kind in a CachedGameObjectPool.
class CachedInfo : public std::enable_shared_from_this<CachedInfo> {
 public:
  using Object = scenix::Ref<scenix::Object>;
  using Info = scenix::SharedRef<BaseGameObjectInfo>;

  explicit CachedInfo(int32_t maxCachedCount) : maxCachedCount(maxCachedCount) {}

  void GetAsyncWithCache(const std::string& assetBundleName, const std::string& assetName,
                         const ObjectPool::Callback& callback, bool autoRelease);
  bool Release(const Object& obj);  // whether it stays here
  void ClearCache();

  int32_t maxCachedCount;
  Object prefab;  // for scripts
  std::unordered_map<Object, Info> usedObj;
  std::deque<Info> unusedObj;  // the latest released first

 private:
  void ForgetLostIdle();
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

  std::unordered_map<std::string, scenix::SharedRef<CachedInfo>> cachedPool;  // by kind

 private:
  static inline std::unordered_map<std::string, int32_t> cachedTypeMap = {
      {Cached_Type_Character, 40}};
  static constexpr int32_t defaultCachedCount = 20;
  scenix::Ref<scenix::Transform> rootTransform;  // hides what is idle
};

}  // namespace Druv::Base
