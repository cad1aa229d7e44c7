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
  if (abName.empty()) {
    Log::Error("IOSystem_Loader.LoadAssetAsync中abName字段不能为空");
    return;
  }
  if (OLD_LOAD_TYPE) return AssetLoader::LoadAssetAsync(abName, assetName, callback);
  if (tag.empty()) Log::Error("请补充IOSystem.LoadAssetAsync中tag字段");

  Entry& entry = IOSystemCache[abName];
  if (!entry) entry = std::make_shared<IOCache>();
  entry->abName = abName;
  int32_t& count = entry->cacheTagName[tag];
  if (!entry->assetObj.IsNone() && count >= 1) {
    ++count;
    deferred_.emplace_back(entry, callback);
    return;
  }
  entry->callbackCache.push_back(callback);
  if (++count != 1) return;  // the load of this tag's first holder serves it
  if (isShowLog) Log::Error("加载测试  开始加载资源   {0}  {1}", abName, count);
  const std::weak_ptr<IOSystem_Loader> self = instance;
  AssetLoader::LoadAssetAsync(abName, assetName, [self, abName, tag](const Value& asset) {
    if (const auto loader = self.lock()) loader->TakeAsset(abName, tag, asset);
  });
}

void IOSystem_Loader::TakeAsset(const std::string& abName, const std::string& tag,
                                const Value& asset) {
  const auto found = IOSystemCache.find(abName);
  if (found == IOSystemCache.end()) return;  // all holders left, and gave back what they had
  const Entry entry = found->second;
  if (!asset.IsNone()) entry->assetObj = asset;
  auto waiting = std::exchange(entry->callbackCache, {});
  for (auto callback = waiting.rbegin(); callback != waiting.rend(); ++callback) {
    Deliver(*entry, tag, *callback);
  }
}

void IOSystem_Loader::Deliver(const IOCache& entry, const std::string& tag,
                              const Callback& callback) {
  if (!callback) return;
  try {
    callback(entry.assetObj);
  } catch (const std::exception& error) {
    Log::Error("加载检查异常，abName =  {0}    tag = {1}", entry.abName, tag);
    Log::Exception(error);
    const auto count = entry.cacheTagName.find(tag);
    AssetBundleManager::TrackEvent(
        "asset_callback_err", {{"abName", entry.abName},
                               {"tag", tag},
                               {"count", count == entry.cacheTagName.end() ? 0 : count->second},
                               {"error", error.what()},
                               {"isnull", entry.assetObj.IsNone()}});
  }
}

void IOSystem_Loader::InitCheckLoader() {
  while (!deferred_.empty()) {
    const auto [entry, callback] = std::move(deferred_.back());
    deferred_.pop_back();
    if (entry->assetObj.IsNone()) {
      entry->callbackCache.push_back(callback);
      continue;
    }
    std::string tags;
    for (const auto& [tag, count] : entry->cacheTagName) tags += tag;
    Deliver(*entry, tags, callback);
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
  for (const auto& [name, entry] : IOSystemCache) entry->callbackCache.clear();
  IOSystemCache.clear();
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
