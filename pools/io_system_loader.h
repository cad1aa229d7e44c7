#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "core/runtime/static_cleanup.h"
#include "engine/base/delegate.h"
#include "engine/base/ordered_map.h"
#include "engine/object/value.h"

namespace Druv::Base {

// What the cache has of one bundle.
struct IOCache {
  using Callback = scenix::Delegate<void(const scenix::Value& asset)>;
  using Waiting = scenix::SharedRef<std::vector<Callback>>;

  std::string abName;
  scenix::Value assetObj;                                 // its main asset, once it was loaded
  scenix::OrderedMap<std::string, int32_t> cacheTagName;  // holders by tag
  Waiting callbackCache = std::make_shared<std::vector<Callback>>();  // who waits for the load
  std::weak_ptr<const void> load;  // set while the asset loader has yet to answer
};

// Keeps the main asset of each bundle once for all its holders, and counts them by tag: a name for
// the kind of holder. A tag's first holder takes a reference from the asset loader and its last one
// gives it back. Main thread.
class IOSystem_Loader : public IStaticCleanup {
 public:
  using Callback = IOCache::Callback;
  using Entry = scenix::SharedRef<IOCache>;

  static const scenix::SharedRef<IOSystem_Loader>& Instance();

  // Answered on a later step, newest first; with none when the asset can't be had.
  void LoadAssetAsync(const std::string& abName, const std::string& assetName,
                      const Callback& callback, const std::string& tag);
  void UnloadAssetBundle(const std::string& abName, const std::string& tag, bool unloadAll);

  // Answers the requests for assets that were there already. Once each physics step.
  void InitCheckLoader();
  void PrintDebugLog() const;
  void ClearAllCache();  // forgets everything and gives nothing back

  // The steps of an answer. To all who wait for a bundle, with what there is of it now; one that
  // fails is reported under `tag`, and the next one goes on.
  void LoadObjectByAssetbundleName(const std::string& abName, const std::string& tag);
  // To one, who waits for the next load when the asset isn't there. With `allowCheck` a failure is
  // reported, else it reaches the caller.
  void LoadObjectWithCache(const Callback& callback, const Entry& cache_ab, bool allowCheck);
  void LoadObjectComplete(const scenix::Value& asset, const Callback& callback);
  void IndAddObj(const IOCache::Waiting& list, const Callback& callback);  // makes it wait

  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

  bool isShowLog = false;
  bool OLD_LOAD_TYPE = false;  // straight through to the asset loader, without counts
  scenix::OrderedMap<std::string, Entry> IOSystemCache;

 private:
  static void StartLoad(const Entry& entry, const std::string& assetName, const std::string& tag);
  static void LoadAgain(const Entry& entry, const std::string& tag);
  void TakeAsset(IOCache& entry, const std::string& tag, const scenix::Value& asset);

  std::vector<std::pair<Entry, Callback>> deferred_;  // for the next physics step
};

}  // namespace Druv::Base
