#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/runtime/static_cleanup.h"
#include "engine/base/delegate.h"
#include "engine/object/value.h"

namespace Druv::Base {

// Keeps the main asset of each bundle once for all its holders, and counts them by tag: a name for
// the kind of holder. A tag's first holder takes a reference from the asset loader and its last one
// gives it back. Main thread.
class IOSystem_Loader : public IStaticCleanup {
 public:
  using Callback = scenix::Delegate<void(const scenix::Value& asset)>;

  static const std::shared_ptr<IOSystem_Loader>& Instance();

  // Answered on a later step, newest first; with none when the asset can't be had.
  void LoadAssetAsync(const std::string& abName, const std::string& assetName,
                      const Callback& callback, const std::string& tag);
  void UnloadAssetBundle(const std::string& abName, const std::string& tag, bool unloadAll);

  // Answers the requests for assets that were there already. Once each physics step.
  void InitCheckLoader();
  void PrintDebugLog() const;
  void ClearAllCache();  // forgets everything and gives nothing back

  void CleanupStaticVariables() override;
  int GetCleanupPriority() override { return 200; }
  std::string GetCleanupTargetName() override { return "IOSystem_Loader"; }

  bool isShowLog = false;
  bool OLD_LOAD_TYPE = false;  // straight through to the asset loader, without counts

 private:
  struct IOCache {
    std::string abName;
    scenix::Value assetObj;
    std::unordered_map<std::string, int32_t> cacheTagName;
    std::vector<Callback> callbackCache;
    std::weak_ptr<const void> load;  // set while the asset loader has yet to answer
  };
  using Entry = std::shared_ptr<IOCache>;

  static void StartLoad(const Entry& entry, const std::string& assetName, const std::string& tag);
  static void LoadAgain(const Entry& entry, const std::string& tag);
  static void TakeAsset(IOCache& entry, const std::string& tag, const scenix::Value& asset);
  // `tag` is that of the load; null for an asset that was there, which concerns all of them.
  static void Deliver(const IOCache& entry, const std::string* tag, const Callback& callback);

  std::unordered_map<std::string, Entry> IOSystemCache;
  std::vector<std::pair<Entry, Callback>> deferred_;  // for the next physics step
};

}  // namespace Druv::Base
