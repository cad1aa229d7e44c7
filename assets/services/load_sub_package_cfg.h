#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/base/delegate.h"
#include "engine/frame/routine.h"
#include "engine/object/value.h"
#include "engine/scene/component.h"

namespace AssetLoadSubPackageCfg {

// A build that is split into sub-packages ships "SplitParameters.json", whose values take the place
// of those in the game configuration. Main thread.
class SubPackageCfg : public scenix::Component {
 public:
  using Callback = scenix::Delegate<void()>;
  using Map = scenix::SharedRef<scenix::ValueMap>;

  // Reads the file, once in a process, and calls back. Calls nobody in a build without
  // sub-packages. Throws Error when the game configuration doesn't say whether it is one.
  void LoadSubPackageCfg(const Callback& callback);

  static void LoadCfg();
  static Map SubPackageAssetInfo(const std::string& json);
  static void SetSubPackageAssetInfo(const std::string& key, const scenix::Value& value);
  static void ReplaceGameconfig();
  static std::string GetReplaceGameconfig();  // JSON

  // A member that is an object; absent when there is none. Throws Error for a value of another
  // kind.
  bool TryGetValue(std::string_view key, Map& map) const;

  static inline Map subPackageAssetInfo;  // null before the first load
  static inline Map game_config;          // this reader's own copy
  static inline bool isFinishReplace = false;
  bool isExistSplitParametersJson = false;

 private:
  scenix::Routine Load(Callback callback);
  static void SetChannelType(const scenix::ValueMap& parameters);
};

class LoadSubPackageCfg {
 public:
  static void LoadConfig(const scenix::Delegate<void()>& callback);

  static inline scenix::Ref<AssetLoadSubPackageCfg::SubPackageCfg> SubPackageCfg;
};

}  // namespace AssetLoadSubPackageCfg
