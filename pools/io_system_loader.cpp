/*
 * Shares one loaded asset per bundle among many askers and keeps the asset loader's references in
 * step with their tags. LoadAssetAsync counts a request under its tag, then either defers the
 * callback, when tag and asset are there already, or puts it on the entry's waiting list. The
 * asset loader's answer comes back through TakeAsset, which stores the asset and serves that list,
 * while InitCheckLoader works off the deferred requests. UnloadAssetBundle counts down and drops
 * the entry with its last tag. Callbacks may call back into this code, so the steps hold the entry
 * themselves and take a list out before they walk it.
 */
#include "pools/io_system_loader.h"

#include <exception>

#include "assets/bundles/asset_loader.h"
#include "assets/bundles/track_events.h"
#include "engine/base/log.h"
#include "engine/object/register.h"

namespace Druv::Base {

using scenix::Log;
using scenix::Value;

namespace {

// InitCheckLoader and the answer to a load take a copy of this, so that the loader outlives a
// cleanup set off by one of their callbacks.
scenix::SharedRef<IOSystem_Loader> instance;

// For the answer to a load, `count` is what `tag` holds; for a deferred request it is the sum over
// the entry's tags.
void ReportFailure(const IOCache& entry, const std::string& tag, int32_t count,
                   const std::exception& error) {
  Log::Error("加载检查异常，abName =  {0}    tag = {1}", entry.abName, tag);
  Log::Exception(error);
  Analytics::TrackEvent("asset_callback_err", {{"abName", entry.abName},
                                               {"tag", tag},
                                               {"count", count},
                                               {"error", error.what()},
                                               {"isnull", entry.assetObj.IsAbsent()}});
}

}  // namespace

// Made on first use, and made anew by the first call after CleanupStaticVariables let go of the
// former one.
const scenix::SharedRef<IOSystem_Loader>& IOSystem_Loader::Instance() {
  if (!instance) {
    instance = std::make_shared<IOSystem_Loader>();
    StaticVariableCleanupManager::RegisterCleanupTarget(instance);
  }
  return instance;
}

// The cache goes by bundle name alone: `assetName` matters just for the load that a tag's first
// request starts.
void IOSystem_Loader::LoadAssetAsync(const std::string& abName, const std::string& assetName,
                                     const Callback& callback, const std::string& tag) {
  if (abName.empty()) Log::Error("IOSystem_Loader.LoadAssetAsync中abName字段不能为空");
  // A bundle without a name is answered there, with none, and counts nowhere.
  if (OLD_LOAD_TYPE || abName.empty()) {
    return AssetLoader::LoadAssetAsync(abName, assetName, callback);
  }
  if (tag.empty()) Log::Error("请补充IOSystem.LoadAssetAsync中tag字段");

  Entry& known = IOSystemCache[abName];
  if (!known) known = std::make_shared<IOCache>();
  const Entry entry = known;
  entry->abName = abName;
  // The first request under "ui" makes this 1 and starts a load. A second one makes it 2 and is
  // deferred if the asset is there, else it waits for the load. A first request under "map" gets 1
  // again and starts a load even with the asset at hand, since that load takes the reference which
  // "map" later gives back.
  const int32_t count = ++entry->cacheTagName[tag];
  if (count > 1 && !entry->assetObj.IsAbsent()) {
    deferred_.emplace_back(entry, callback);
    return;
  }
  // Comes before a load is started, because the answer serves what it finds on this list.
  IndAddObj(entry->callbackCache, callback);
  if (count > 1) return LoadAgain(entry, tag);
  if (isShowLog) Log::Error("加载测试  开始加载资源   {0}  {1}", abName, count);
  StartLoad(entry, assetName, tag);
}

// Holds the entry weakly: when the last holder has left, a late answer finds the entry gone or
// without tags, and can't fill a newer entry of the same bundle.
void IOSystem_Loader::StartLoad(const Entry& entry, const std::string& assetName,
                                const std::string& tag) {
  // Just its lifetime counts. The closure below owns it, so `entry->load` also expires when the
  // asset loader drops the closure without an answer.
  const auto load = std::make_shared<char>();
  entry->load = load;
  const std::weak_ptr<IOCache> asking = entry;
  AssetLoader::LoadAssetAsync(entry->abName, assetName, [asking, tag, load](const Value& asset) {
    const auto cache = instance;
    const Entry entry = asking.lock();
    if (cache && entry) cache->TakeAsset(*entry, tag, asset);
  });
}

// For a tag that has its reference already. The load that is under way serves it, too. Without one
// the last load got nothing, or its asset was destroyed: a new load takes over the reference.
void IOSystem_Loader::LoadAgain(const Entry& entry, const std::string& tag) {
  if (!entry->load.expired()) return;
  // The old reference goes back before the new load takes one, so the tag still stands for a
  // single reference.
  AssetLoader::UnloadAssetBundle(entry->abName, true);
  StartLoad(entry, "", tag);
}

void IOSystem_Loader::TakeAsset(IOCache& entry, const std::string& tag, const Value& asset) {
  if (entry.cacheTagName.Empty()) return;  // all holders have left, and gave back what they had
  entry.load.reset();                      // whoever asks in an answer needs another one
  // An answer without an asset doesn't wipe out one that an earlier load brought.
  if (entry.assetObj.IsAbsent() || !asset.IsAbsent()) entry.assetObj = asset;
  LoadObjectByAssetbundleName(entry.abName, tag);
}

void IOSystem_Loader::LoadObjectByAssetbundleName(const std::string& abName,
                                                  const std::string& tag) {
  const Entry* found = IOSystemCache.Find(abName);
  if (found == nullptr) return;
  // A callback may give back the last tag, which erases the entry from the map; this copy keeps it
  // for the rest of the loop.
  const Entry entry = *found;
  // Requests that come in during the answers go to the emptied list and wait for a later load, and
  // the walk isn't disturbed by them.
  const auto waiting = std::exchange(*entry->callbackCache, {});
  for (auto callback = waiting.rbegin(); callback != waiting.rend(); ++callback) {
    if (entry->cacheTagName.Empty()) return;  // an answer made the last holder leave
    try {
      if (entry->assetObj.IsAbsent())
        LoadObjectComplete({}, *callback);  // it can't be had
      else
        LoadObjectWithCache(*callback, entry, false);
    } catch (const std::exception& error) {
      // The callback may have given the tag back before it failed, so its count is looked up
      // afresh, with 0 for a tag that is gone.
      const int32_t* count = entry->cacheTagName.Find(tag);
      ReportFailure(*entry, tag, count == nullptr ? 0 : *count, error);
    }
  }
}

void IOSystem_Loader::LoadObjectWithCache(const Callback& callback, const Entry& cache_ab,
                                          bool allowCheck) {
  if (!callback || cache_ab->cacheTagName.Empty()) return;  // its holders left
  // The asset can have been destroyed between the request and this step. The callback then joins
  // the waiting list, and a new load takes over the reference of the first tag, which exists
  // because an entry without tags was turned away above.
  if (cache_ab->assetObj.IsAbsent()) {
    IndAddObj(cache_ab->callbackCache, callback);
    return LoadAgain(cache_ab, cache_ab->cacheTagName.begin()->first);
  }
  try {
    LoadObjectComplete(cache_ab->assetObj, callback);
  } catch (const std::exception& error) {
    // LoadObjectByAssetbundleName passes false and catches this in its own loop, where the tag of
    // the load is known.
    if (!allowCheck) throw;
    std::string tags;
    int32_t count = 0;
    // A deferred request doesn't keep its tag, so the report names the entry's tags run together:
    // "ui" with 2 and "map" with 1 give a count of 3.
    for (const auto& [tag, holders] : cache_ab->cacheTagName) {
      tags += tag;
      count += holders;
    }
    ReportFailure(*cache_ab, tags, count, error);
  }
}

void IOSystem_Loader::LoadObjectComplete(const Value& asset, const Callback& callback) {
  const Value given = asset;  // the cache may let go of its own meanwhile
  if (callback) callback(given);
}

void IOSystem_Loader::IndAddObj(const IOCache::Waiting& list, const Callback& callback) {
  list->push_back(callback);
}

void IOSystem_Loader::InitCheckLoader() {
  const auto self = instance;  // an answer may restart the game, which lets go of it
  const auto due =
      std::exchange(deferred_, {});  // what is asked for meanwhile is for the next step
  for (auto next = due.rbegin(); next != due.rend(); ++next) {
    LoadObjectWithCache(next->second, next->first, true);
  }
}

// After two loads under "ui" and one under "map", the asset loader has given two references. The
// first unload of "ui" just lowers its count to 1, the second erases the tag and gives back one
// reference, and that of "map" drops the entry and gives back the other.
void IOSystem_Loader::UnloadAssetBundle(const std::string& abName, const std::string& tag,
                                        bool unloadAll) {
  if (abName.empty()) {
    Log::Error(" IOSystem_Loader.UnloadAssetBundles 中 abName 字段不能为空");
    return;
  }
  if (OLD_LOAD_TYPE) return AssetLoader::UnloadAssetBundle(abName, unloadAll);
  if (tag.empty()) Log::Error("请补充 IOSystem.UnloadAssetBundles 中 tag 字段");

  const Entry* found = IOSystemCache.Find(abName);
  if (found == nullptr) return;
  const Entry entry = *found;
  int32_t* const count = entry->cacheTagName.Find(tag);
  if (count == nullptr) return;
  if (*count < 1) {
    *count = 0;
    Log::Error("卸载资源引用计数错误， abname = {0} , paramStr = {1} ", abName, tag);
    return;
  }
  if (--*count > 0) {
    if (isShowLog) Log::Error("只删除数据，不卸载资源  {0}   tag.count  {1}", abName, *count);
    return;
  }
  if (isShowLog) Log::Error("加载测试  删除数据，卸载资源   " + abName);
  // `count` points into this map and must not be used from here on.
  entry->cacheTagName.Erase(tag);
  if (entry->cacheTagName.Empty()) {
    // Emptied although the entry leaves the map, since a deferred request may still hold it.
    entry->assetObj = {};
    IOSystemCache.Erase(abName);
  }
  AssetLoader::UnloadAssetBundle(abName, unloadAll);
}

// A bundle held under two tags is listed twice, with the count of one tag each time.
void IOSystem_Loader::PrintDebugLog() const {
  std::string text = "{\"PrintDebugLog\":[";
  for (const auto& [name, entry] : IOSystemCache) {
    for (const auto& [tag, count] : entry->cacheTagName) {
      if (count < 1) continue;
      text += "{\"cacheTagName\":\"" + tag + "\",\"count\":" + scenix::ToText(count) +
              ",\"assetBundleName\":\"" + name + "\"},";
    }
  }
  Log::Error(text + "]}");
}

// Entries are emptied one by one before the map is, because deferred requests and running answers
// may still hold them. Those see that no tag is left and stop without calling back.
void IOSystem_Loader::ClearAllCache() {
  for (const auto& [name, entry] : IOSystemCache) {
    entry->assetObj = {};
    entry->cacheTagName.Clear();
    if (entry->callbackCache) entry->callbackCache->clear();
  }
  IOSystemCache.Clear();
}

void IOSystem_Loader::CleanupStaticVariables() {
  ClearAllCache();
  deferred_.clear();
  isShowLog = OLD_LOAD_TYPE = false;
  if (instance.get() != this) return;
  StaticVariableCleanupManager::UnregisterCleanupTarget(this);
  // Comes last, as it may destroy this object when nobody else holds it.
  instance = nullptr;
}

int IOSystem_Loader::GetCleanupPriority() {
  return 200;
}

std::string IOSystem_Loader::GetCleanupTargetName() {
  return "IOSystem_Loader";
}

namespace {
// `load` isn't registered: it merely marks a load that is under way.
const auto kIOCache = scenix::Register<IOCache>()
                          .Field<&IOCache::abName>()
                          .Field<&IOCache::assetObj>()
                          .Field<&IOCache::cacheTagName>()
                          .Field<&IOCache::callbackCache>();
const auto kLoader = scenix::Register<IOSystem_Loader, IStaticCleanup>()
                         .Property<&IOSystem_Loader::Instance>()
                         .Method<&IOSystem_Loader::LoadAssetAsync>()
                         .Method<&IOSystem_Loader::UnloadAssetBundle>()
                         .Method<&IOSystem_Loader::InitCheckLoader>()
                         .Method<&IOSystem_Loader::PrintDebugLog>()
                         .Method<&IOSystem_Loader::ClearAllCache>()
                         .Method<&IOSystem_Loader::LoadObjectByAssetbundleName>()
                         .Method<&IOSystem_Loader::LoadObjectWithCache>()
                         .Method<&IOSystem_Loader::LoadObjectComplete>()
                         .Method<&IOSystem_Loader::IndAddObj>()
                         .Method<&IOSystem_Loader::CleanupStaticVariables>()
                         .Method<&IOSystem_Loader::GetCleanupPriority>()
                         .Method<&IOSystem_Loader::GetCleanupTargetName>()
                         .Field<&IOSystem_Loader::IOSystemCache>()
                         .Field<&IOSystem_Loader::isShowLog>()
                         .Field<&IOSystem_Loader::OLD_LOAD_TYPE>();
}  // namespace

}  // namespace Druv::Base
