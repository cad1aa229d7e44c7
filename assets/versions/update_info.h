#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/bytes.h"
#include "engine/base/ordered_map.h"
#include "engine/object/value.h"

namespace Druv::Base {

// The small document with which a release tells the client where everything else is. A text, list
// or map that it leaves out is absent here.
class UpdateInfo {
 public:
  using Text = std::optional<std::string>;

  int64_t Version = 0;
  Text UpdateUrl;
  Text PatchUrl;
  Text ServerInfoUrl;
  Text DowndloadUrl;
  Text DowndloadUrlChina;
  Text FilesUrl;
  Text ReviewFilesUrl;
  std::optional<scenix::OrderedMap<std::string, std::string>> FilesUrlMap;
  Text ResourceUrl;
  std::optional<std::vector<int64_t>> ReinstallVersions;
  std::optional<std::vector<std::string>> Update_Urls;
  std::optional<std::vector<std::string>> MustReinstallVersions;
  int64_t ReviewingVersion = 0;
  Text ReviewingServerInfoUrl;
  Text Res_Key;
  Text Ch_Res_Key;
  Text SeasonMark;

  // Throws Error for what isn't JSON or has a value of the wrong kind. Unknown keys are ignored.
  static scenix::SharedRef<UpdateInfo> FromJson(std::string_view json);
};

// Gateways and login pages answer with JSON objects too. Only one that names a file list is an
// update file.
bool IsUpdateFile(const scenix::Value& document);

// The encrypted form, in which the document is stored under a name that doesn't tell what it is.
// `fileName` is part of the key. Decrypting throws Error for a wrong name or a damaged file.
std::string UpdateFileKey();  // its pass phrase ships in the game configuration
scenix::Bytes EncryptUpdateFile(std::string_view json, const std::string& fileName);
std::string DecryptUpdateFile(const scenix::Bytes& content, const std::string& fileName);

}  // namespace Druv::Base
