#include "pools/io_system_loader.h"

#include <exception>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/asset_loader.h"
#include "engine/base/log.h"
#include "engine/object/register.h"

namespace Druv::Base {

using scenix::Log;
using scenix::Value;

namespace {
std::shared_ptr<IOSystem_Loader> instance;
}

const std::shared_ptr<IOSystem_Loader>& IOSystem_Loader::Instance() {
  if (!instance) {
    instance = std::make_shared<IOSystem_Loader>();
    StaticVariableCleanupManager::RegisterCleanupTarget(instance);
  }
  return instance;
}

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
  const int32_t count = ++entry->cacheTagName[tag];
  if (count > 1 && !entry->assetObj.IsAbsent()) {
    deferred_.emplace_back(entry, callback);
    return;
  }
  entry->callbackCache.push_back(callback);
  if (count > 1) return LoadAgain(entry, tag);
  if (isShowLog) Log::Error("加载测试  开始加载资源   {0}  {1}", abName, count);
  StartLoad(entry, assetName, tag);
}

void IOSystem_Loader::StartLoad(const Entry& entry, const std::string& assetName,
                                const std::string& tag) {
  const auto load = std::make_shared<char>();
  entry->load = load;
  const std::weak_ptr<IOCache> asking = entry;
  AssetLoader::LoadAssetAsync(entry->abName, assetName, [asking, tag, load](const Value& asset) {
    // Without the entry all holders have left, and gave back what they had.
    if (const Entry entry = asking.lock()) TakeAsset(*entry, tag, asset);
  });
}

// For a tag that has its reference already. The load that is under way serves it, too. Without one
// the last load got nothing, or its asset was destroyed: a new load takes over the reference.
void IOSystem_Loader::LoadAgain(const Entry& entry, const std::string& tag) {
  if (!entry->load.expired()) return;
  AssetLoader::UnloadAssetBundle(entry->abName, true);
  StartLoad(entry, "", tag);
}

void IOSystem_Loader::TakeAsset(IOCache& entry, const std::string& tag, const Value& asset) {
  entry.load.reset();  // whoever asks in an answer needs another one
  if (entry.assetObj.IsAbsent() || !asset.IsAbsent()) entry.assetObj = asset;
  const auto waiting = std::exchange(entry.callbackCache, {});
  for (auto callback = waiting.rbegin(); callback != waiting.rend(); ++callback) {
    if (entry.cacheTagName.empty()) return;  // an answer made the last holder leave
    Deliver(entry, &tag, *callback);
  }
}

void IOSystem_Loader::Deliver(const IOCache& entry, const std::string* tag,
                              const Callback& callback) {
  if (!callback) return;
  try {
    const Value asset = entry.assetObj;  // the entry may let go of it meanwhile
    callback(asset);
  } catch (const std::exception& error) {
    std::string tags = tag == nullptr ? "" : *tag;
    int32_t count = 0;
    for (const auto& [name, holders] : entry.cacheTagName) {
      if (tag == nullptr) tags += name;
      if (tag == nullptr || name == *tag) count += holders;
    }
    Log::Error("加载检查异常，abName =  {0}    tag = {1}", entry.abName, tags);
    Log::Exception(error);
    AssetBundleManager::TrackEvent("asset_callback_err", {{"abName", entry.abName},
                                                          {"tag", tags},
                                                          {"count", count},
                                                          {"error", error.what()},
                                                          {"isnull", entry.assetObj.IsAbsent()}});
  }
}

void IOSystem_Loader::InitCheckLoader() {
  // An answer may ask again, which is for the next step, or restart the game, which ends this.
  const auto due = std::exchange(deferred_, {});
  for (auto next = due.rbegin(); next != due.rend(); ++next) {
    const auto& [entry, callback] = *next;
    if (entry->cacheTagName.empty()) continue;  // its holders left
    if (entry->assetObj.IsAbsent()) {
      entry->callbackCache.push_back(callback);
      LoadAgain(entry, entry->cacheTagName.begin()->first);
    } else {
      Deliver(*entry, nullptr, callback);
    }
  }
}

void IOSystem_Loader::UnloadAssetBundle(const std::string& abName, const std::string& tag,
                                        bool unloadAll) {
  if (abName.empty()) {
    Log::Error(" IOSystem_Loader.UnloadAssetBundles 中 abName 字段不能为空");
    return;
  }
  if (OLD_LOAD_TYPE) return AssetLoader::UnloadAssetBundle(abName, unloadAll);
  if (tag.empty()) Log::Error("请补充 IOSystem.UnloadAssetBundles 中 tag 字段");

  const auto found = IOSystemCache.find(abName);
  if (found == IOSystemCache.end()) return;
  IOCache& entry = *found->second;
  const auto count = entry.cacheTagName.find(tag);
  if (count == entry.cacheTagName.end()) return;
  if (count->second < 1) {
    count->second = 0;
    Log::Error("卸载资源引用计数错误， abname = {0} , paramStr = {1} ", abName, tag);
    return;
  }
  if (--count->second > 0) {
    if (isShowLog)
      Log::Error("只删除数据，不卸载资源  {0}   tag.count  {1}", abName, count->second);
    return;
  }
  if (isShowLog) Log::Error("加载测试  删除数据，卸载资源   " + abName);
  entry.cacheTagName.erase(count);
  if (entry.cacheTagName.empty()) {
    entry.assetObj = {};
    IOSystemCache.erase(found);
  }
  AssetLoader::UnloadAssetBundle(abName, unloadAll);
}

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

void IOSystem_Loader::ClearAllCache() {
  for (const auto& [name, entry] : IOSystemCache) {
    entry->assetObj = {};
    entry->cacheTagName.clear();
    entry->callbackCache.clear();
  }
  IOSystemCache.clear();
}

void IOSystem_Loader::CleanupStaticVariables() {
  ClearAllCache();
  deferred_.clear();
  isShowLog = OLD_LOAD_TYPE = false;
  if (instance.get() != this) return;
  StaticVariableCleanupManager::UnregisterCleanupTarget(this);
  instance = nullptr;
}

namespace {
const auto kLoader = scenix::Register<IOSystem_Loader>()
                         .Property<&IOSystem_Loader::Instance>()
                         .Method<&IOSystem_Loader::LoadAssetAsync>()
                         .Method<&IOSystem_Loader::UnloadAssetBundle>()
                         .Method<&IOSystem_Loader::InitCheckLoader>()
                         .Method<&IOSystem_Loader::PrintDebugLog>()
                         .Method<&IOSystem_Loader::ClearAllCache>()
                         .Field<&IOSystem_Loader::isShowLog>()
                         .Field<&IOSystem_Loader::OLD_LOAD_TYPE>();
}  // namespace

}  // namespace Druv::Base
