#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/runtime/singleton.h"
#include "engine/object/replaceable.h"
#include "launch/launcher/utils.h"

namespace Druv::Base {
class hashCheck;
}

namespace global {

// Writes the persistent file list while the updater runs, and knows which bundles are protected. A
// file is replaced as a whole or not at all; a failure throws. Main thread.
class AssetsSync : public Druv::Base::Singleton<AssetsSync> {
 public:
  std::string m_BaseDownloadingPath;  // ends in "/"
  std::string file_url;
  std::string resource_url;
  std::vector<std::string> sAssetEncrptSets;  // beginnings of names

  // Only when the list is dirty. Another thread may change it meanwhile.
  void UpdateFileTxt(const scenix::SharedRef<Druv::Base::hashCheck>& hashLocal);
  // A text or bytes.
  static void SaveFile(const std::string& path, const scenix::Value& bytes,
                       const std::string& assetbundleName);
  static void CheckDir(const std::string& path);

  void SetEncryptSets();
  bool IsEncryptType(const std::string& fileName) const;
  std::string GetEncryPath(const std::string& path, bool isManifest,
                           const std::string& fileName) const;

  static std::string ToJson(const scenix::Value& o);
  template <class T>
  SCENIX_REPLACEABLE static T ToObj(std::string_view s) {
    return Launch::Utils::ToObj<T>(s);
  }
  static void print(const scenix::Value& message);
};

}  // namespace global
