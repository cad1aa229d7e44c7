#pragma once

#include <memory>
#include <string>

#include "engine/base/bytes.h"
#include "engine/base/ordered_map.h"
#include "engine/code/code_loader.h"
#include "launch/launcher/launch_task.h"

namespace Launch {

// Hot-update code that scripts ask for later: the text asset of a bundle, encrypted under the
// bundle's name and not compressed. Each is loaded on a thread of its own. The callback comes once,
// on the main thread, and isn't told how it went.
class WexelDataLoader {
 public:
  using Callback = scenix::Delegate<void()>;

  static inline bool IsLoadTypesForLua = true;
  // The last one that was loaded out of each bundle.
  static inline scenix::OrderedMap<std::string, scenix::SharedRef<const scenix::Assembly>>
      assemblies;

  static void LoadAotMetaAsync(const std::string& abName, const Callback& callback);
  static void LoadAssemblyAsync(const std::string& abName, const Callback& callback);
  static Task<> OnLoadAssetFinish(scenix::Bytes dataBytes, bool isAotMeta, std::string abName,
                                  Callback callback);
  static Task<> LoadData(scenix::Bytes dataBytes, bool isAotMeta, const std::string& dataName);
  static void LoadTypesForLua(const scenix::SharedRef<const scenix::Assembly>& assembly);

  // Null when there is none.
  static scenix::SharedRef<const scenix::Assembly> GetAssembly(const std::string& abName);
};

}  // namespace Launch
