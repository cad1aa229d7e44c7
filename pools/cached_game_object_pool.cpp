/*
 * Keeps released objects ready by cache type, on top of GameObjectPool. Each type has a CachedInfo
 * with the objects in use and a list of idle ones, newest in front; a request takes a fitting idle
 * object or else borrows one from GameObjectPool. Release moves an object to the idle list and
 * evicts the oldest beyond the cap, and CachedGameObjectPool then parks it under the inactive root
 * that Initialize makes. Entries carry the number of their loan, which shows whether the object
 * still belongs here.
 */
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

bool BaseGameObjectInfo::IsStillOurs() const {
  // An object can return to GameObjectPool by another way and be lent anew while an entry here
  // still names it. Comparing the loan numbers tells the two loans apart.
  return gameObject && GameObjectPool::GetLoan(gameObject) == loan;
}

void CachedInfo::ForgetLostIdle() {
  std::erase_if(unusedObj, [](const Info& idle) { return !idle || !idle->IsStillOurs(); });
}

void CachedInfo::GetAsyncWithCache(const std::string& assetBundleName, const std::string& assetName,
                                   const ObjectPool::Callback& callback, bool autoRelease) {
  ForgetLostIdle();
  // Release adds in front, so the search from the back finds the one that has been idle longest.
  const auto oldest = std::find_if(unusedObj.rbegin(), unusedObj.rend(), [&](const Info& idle) {
    return idle->assetbundleName == assetBundleName && idle->assetName == assetName &&
           !idle->gameObject->IsMarkedDestroyed();
  });
  if (oldest != unusedObj.rend()) {
    const Object object = (*oldest)->gameObject;
    usedObj[object] = *oldest;
    // A reverse iterator's base() lies one behind its element, hence the std::next: in [C, B, A]
    // with `oldest` on A, the base of the next one points to A.
    unusedObj.erase(std::next(oldest).base());
    if (callback) callback(object, true);
    return;
  }
  // Holds this cache until the answer comes, even if it leaves `cachedPool` before.
  const auto self = shared_from_this();
  const auto take = [self, assetBundleName, assetName, callback](const Object& object,
                                                                 bool fromCache) {
    // Without an object nothing is recorded, but the caller still gets its answer.
    if (object) {
      self->usedObj[object] = std::make_shared<BaseGameObjectInfo>(
          BaseGameObjectInfo{.time = scenix::Time::SinceStartup(),
                             .assetbundleName = assetBundleName,
                             .assetName = assetName,
                             .gameObject = object,
                             .orgObjName = object->GetName(),
                             .loan = GameObjectPool::GetLoan(object)});
    }
    if (callback) callback(object, fromCache);
  };
  GameObjectPool::GetAsync(assetBundleName, assetName, take, autoRelease);
}

bool CachedInfo::Release(const Object& obj) {
  // Taken out whatever follows, so a second Release of the same object finds no entry and goes the
  // error way.
  const auto used = usedObj.extract(obj);
  const Info info = used.empty() ? nullptr : used.mapped();
  if (info && !obj) return false;  // destroyed while it was out
  if (!info || !info->IsStillOurs()) {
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
  ForgetLostIdle();
  unusedObj.push_front(info);
  // With a cap of 2, [C, B, A] loses A. The cast keeps the comparison signed: a cap of -1 would
  // otherwise turn into a huge unsigned number and evict nothing.
  while (!unusedObj.empty() && static_cast<int32_t>(unusedObj.size()) > maxCachedCount) {
    const Info evicted = unusedObj.back();
    unusedObj.pop_back();
    if (evicted && evicted->IsStillOurs()) GameObjectPool::Release(evicted->gameObject);
  }
  // False with a cap of 0, when the object just added was itself evicted and must not be parked.
  return info->IsStillOurs();
}

void CachedInfo::ClearCache() {
  for (const Info& idle : std::exchange(unusedObj, {})) {
    if (idle && idle->IsStillOurs()) GameObjectPool::Release(idle->gameObject);
  }
  // Objects still in use stay recorded, so that their Release finds them; only destroyed ones are
  // dropped.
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
  // Caps are only lowered: one of 8 becomes 5 for a count of 5 and stays 5 for a later 20. Caches
  // that exist keep the cap they were made with.
  for (auto& [type, cap] : cachedTypeMap) cap = std::min(cap, count);
}

void CachedGameObjectPool::GetAsyncWithCache(const std::string& cacheType,
                                             const std::string& assetBundleName,
                                             const std::string& assetName,
                                             const ObjectPool::Callback& callback,
                                             bool autoRelease) {
  scenix::SharedRef<CachedInfo>& cache = cachedPool[cacheType];
  if (!cache) {
    const auto cap = cachedTypeMap.find(cacheType);
    cache = std::make_shared<CachedInfo>(
        std::min(AllMaxCachedCount, cap == cachedTypeMap.end() ? defaultCachedCount : cap->second));
  }
  // The copy keeps the cache alive if the callback changes `cachedPool`.
  std::shared_ptr(cache)->GetAsyncWithCache(assetBundleName, assetName, callback, autoRelease);
}

void CachedGameObjectPool::Release(const std::string& cacheType, const Object& obj) {
  const auto cache = cachedPool.find(cacheType);
  if (cache == cachedPool.end() || !cache->second || !std::shared_ptr(cache->second)->Release(obj))
    return;
  auto* object = dynamic_cast<scenix::SceneObject*>(obj.Get());
  if (object == nullptr) return;
  // A timer left running would hand the idle object to GameObjectPool while it is still listed
  // here.
  AutoReleaseToPool::Cancel(*object);
  if (rootTransform) object->GetTransform()->SetParent(rootTransform, true);
}

void CachedGameObjectPool::Clear() {
  // Goes through a copy of the map, so that code run by a release may change `cachedPool`
  // meanwhile.
  for (const auto& [type, cache] : std::unordered_map(cachedPool)) {
    if (cache) cache->ClearCache();
  }
}

namespace {
const auto kCachedObject = scenix::Register<BaseGameObjectInfo>()
                               .Field<&BaseGameObjectInfo::refrence>()
                               .Field<&BaseGameObjectInfo::time>()
                               .Field<&BaseGameObjectInfo::assetbundleName>()
                               .Field<&BaseGameObjectInfo::assetName>()
                               .Field<&BaseGameObjectInfo::gameObject>()
                               .Field<&BaseGameObjectInfo::orgObjName>();
const auto kCachedInfo = scenix::Register<CachedInfo>()
                             .Constructor<int32_t>()
                             .Field<&CachedInfo::maxCachedCount>()
                             .Field<&CachedInfo::prefab>()
                             .Field<&CachedInfo::usedObj>()
                             .Field<&CachedInfo::unusedObj>()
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
                                       .Field<&CachedGameObjectPool::AllMaxCachedCount>()
                                       .Field<&CachedGameObjectPool::cachedPool>();
}  // namespace

}  // namespace Druv::Base
