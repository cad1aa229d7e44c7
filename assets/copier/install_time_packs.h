#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "assets/copier/split_tools.h"

namespace Druv::Caching {

// The asset packs that the store installs together with the application. Each question and its
// answer go to the copier's log. Without the store's manager there are none. Main thread.
class InstallTimePacks {
 public:
  virtual ~InstallTimePacks() = default;  // so that slots can tell the derived class

  std::optional<std::string> GetInstallTimePackPath(const std::string& packName);
  bool IsInstallTimePackAvailable(const std::string& packName);
  // Of a path whose first folder is such a pack; a "scheme:host/" before that doesn't count.
  std::optional<std::string> GetInstallTimePackName(const std::string& path);
  bool IsInstallTimeAssetPath(const std::string& path);
  void RefreshInstallTimePackStatus();  // forgets the answers so far

 protected:
  void OpenManager(const AndroidAutoSplitTools::JavaRef& activity);
  void CloseManager();

 private:
  bool FindAmongSplits(const std::string& packName);

  AndroidAutoSplitTools::JavaRef m_AssetPackManager;
  std::map<std::string, std::string> m_InstallTimePackPaths;
  std::map<std::string, bool> m_InstallTimePackStatus;
};

}  // namespace Druv::Caching
