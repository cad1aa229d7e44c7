#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/object/shared_ref.h"

namespace scenix {
class JavaObject;
}

namespace Druv::Caching {

// The split packages that are installed with the application. Each question is put to Android in
// every way that some version of it answers. Failures are logged and give nothing. Main thread.
class AndroidAutoSplitTools {
 public:
  using JavaRef = scenix::SharedRef<scenix::JavaObject>;

  static JavaRef GetScenixCurrentActivity();
  static JavaRef GetPackageInfo(const JavaRef& activity);
  static std::optional<std::vector<std::string>> GetAllSplitNames();
  // The name counts in any letter case. A path once found is kept.
  static std::optional<std::string> GetSplitApkPath(const std::string& splitName);
};

}  // namespace Druv::Caching
