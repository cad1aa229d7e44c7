#include "assets/versions/update_info.h"

#include <utility>

#include "core/config/game_config.h"
#include "core/crypto/aes.h"
#include "core/crypto/algorithm_utils.h"
#include "engine/base/error.h"
#include "engine/base/text.h"
#include "engine/object/json.h"
#include "engine/object/register.h"

namespace Druv::Base {

using Common::Aes;
using Common::AlgorithmUtils;

namespace {

template <class T>
void Take(const scenix::Value& document, std::string_view key, T& property) {
  const scenix::Value& value = document[key];
  if (value.IsNone()) return;
  try {
    property = scenix::FromValue<T>(value);
  } catch (const scenix::Error& error) {
    throw scenix::Error("update file, \"" + std::string(key) + "\": " + error.what());
  }
}

// The key text comes from a pass phrase that ships in the configuration, beside the file it opens.
std::string KeyText() {
  return AlgorithmUtils::HashUtf8MD5(
      GameConfig::TryGetString("UPDATE_CONFIG_PASS_PHRASE").value_or(""));
}
std::string IvText(const std::string& fileName) {
  return AlgorithmUtils::HashUtf8MD5(fileName).substr(8, 16);
}

}  // namespace

std::shared_ptr<UpdateInfo> UpdateInfo::FromJson(std::string_view json) {
  const scenix::Value document = scenix::ParseJson(json);
  if (document.AsMap() == nullptr) throw scenix::Error("the update file is no JSON object");
  auto info = std::make_shared<UpdateInfo>();
  Take(document, "version", info->Version);
  Take(document, "update_url", info->UpdateUrl);
  Take(document, "patch_url", info->PatchUrl);
  Take(document, "server_info_url", info->ServerInfoUrl);
  Take(document, "downdload_url", info->DowndloadUrl);
  Take(document, "downdload_url_china", info->DowndloadUrlChina);
  Take(document, "files_url", info->FilesUrl);
  Take(document, "review_files_url", info->ReviewFilesUrl);
  Take(document, "files_url_map", info->FilesUrlMap);
  Take(document, "resource_url", info->ResourceUrl);
  Take(document, "reinstall_versions", info->ReinstallVersions);
  Take(document, "update_urls", info->Update_Urls);
  Take(document, "must_reinstall_versions", info->MustReinstallVersions);
  Take(document, "reviewing_version", info->ReviewingVersion);
  Take(document, "reviewing_server_info_url", info->ReviewingServerInfoUrl);
  Take(document, "res_key", info->Res_Key);
  Take(document, "ch_res_key", info->Ch_Res_Key);
  Take(document, "se_mark", info->SeasonMark);
  return info;
}

scenix::Bytes EncryptUpdateFile(std::string_view json, const std::string& fileName) {
  scenix::Bytes plain;
  for (const char16_t unit : scenix::ToUtf16(json)) {
    plain.push_back(static_cast<uint8_t>(unit));
    plain.push_back(static_cast<uint8_t>(unit >> 8));
  }
  return Aes::Encryptor(plain, KeyText(), IvText(fileName));
}

std::string DecryptUpdateFile(const scenix::Bytes& content, const std::string& fileName) {
  const scenix::Bytes plain = Aes::Decryptor(content, KeyText(), IvText(fileName));
  std::u16string units(plain.size() / 2, u'\0');
  for (size_t i = 0; i < units.size(); ++i) {
    units[i] = static_cast<char16_t>(plain[2 * i] | plain[2 * i + 1] << 8);
  }
  return scenix::FromUtf16(units);
}

namespace {
const auto kUpdateInfo = scenix::Register<UpdateInfo>()
                             .Field<&UpdateInfo::Version>()
                             .Field<&UpdateInfo::UpdateUrl>()
                             .Field<&UpdateInfo::PatchUrl>()
                             .Field<&UpdateInfo::ServerInfoUrl>()
                             .Field<&UpdateInfo::DowndloadUrl>()
                             .Field<&UpdateInfo::DowndloadUrlChina>()
                             .Field<&UpdateInfo::FilesUrl>()
                             .Field<&UpdateInfo::ReviewFilesUrl>()
                             .Field<&UpdateInfo::FilesUrlMap>()
                             .Field<&UpdateInfo::ResourceUrl>()
                             .Field<&UpdateInfo::ReinstallVersions>()
                             .Field<&UpdateInfo::Update_Urls>()
                             .Field<&UpdateInfo::MustReinstallVersions>()
                             .Field<&UpdateInfo::ReviewingVersion>()
                             .Field<&UpdateInfo::ReviewingServerInfoUrl>()
                             .Field<&UpdateInfo::Res_Key>()
                             .Field<&UpdateInfo::Ch_Res_Key>()
                             .Field<&UpdateInfo::SeasonMark>()
                             .Method<&UpdateInfo::FromJson>();
}  // namespace

}  // namespace Druv::Base
