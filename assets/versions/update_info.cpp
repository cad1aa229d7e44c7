/*
 * Reads a release's update file into an UpdateInfo and turns such files into their encrypted form
 * and back. FromJson parses the document and passes each known key to Take, which picks the
 * Convert overload for the field's type and adds the key to any error. The encrypted form is
 * UTF-16 text under AES, with a key hashed from the configured pass phrase and an initialisation
 * vector made from the file name, so both directions need the same name and configuration.
 */
#include "assets/versions/update_info.h"

#include <charconv>
#include <utility>

#include "core/config/config_value.h"
#include "core/config/game_config.h"
#include "core/crypto/aes.h"
#include "core/crypto/algorithm_utils.h"
#include "core/util/text_encoding.h"
#include "engine/base/error.h"
#include "engine/object/json.h"
#include "engine/object/register.h"

namespace Druv::Base {

using Common::Aes;

namespace {

// Releases are written by many tools: a number will do for a text, and the other way round.
void Convert(const scenix::Value& value, std::string& text) {
  text = ConvertToText(value);
}
// Goes through text so that 12 and "12" read alike.
void Convert(const scenix::Value& value, int64_t& number) {
  const std::string text = ConvertToText(value);
  const char* end = text.data() + text.size();
  const auto read = std::from_chars(text.data(), end, number);
  // The whole text must be used up: for "1.5" reading stops at the point, which is refused. An
  // empty text or one beyond 64 bits sets the error code.
  if (read.ec != std::errc() || read.ptr != end) {
    throw scenix::Error("\"" + text + "\" is no whole number");
  }
}
// The overload for the items must be declared above this template. The arguments belong to other
// namespaces, so a later one in this namespace wouldn't be found.
template <class T>
void Convert(const scenix::Value& value, std::vector<T>& items) {
  if (value.AsList() == nullptr) throw scenix::Error(scenix::WriteJson(value) + " is no list");
  for (const scenix::Value& item : *value.AsList()) Convert(item, items.emplace_back());
}
// Entries go in one by one in the document's order, and their values may be numbers as well as
// texts.
void Convert(const scenix::Value& value, scenix::OrderedMap<std::string, std::string>& texts) {
  if (value.AsMap() == nullptr) throw scenix::Error(scenix::WriteJson(value) + " is no object");
  for (const auto& [key, text] : *value.AsMap()) Convert(text, texts[key]);
}
// Fills the optional before converting into it, so a key that is present gives a value even for an
// empty list. It stands below the other overloads because it has to find them.
template <class T>
void Convert(const scenix::Value& value, std::optional<T>& property) {
  Convert(value, property.emplace());
}

// A missing key and an explicit null both leave the field at its default, 0 or absent. A wrong
// value is reported with its key, as in: update file, "version": "x" is no whole number.
template <class T>
void Take(const scenix::Value& document, std::string_view key, T& property) {
  const scenix::Value& value = document[key];
  if (value.IsNone()) return;
  try {
    Convert(value, property);
  } catch (const scenix::Error& error) {
    throw scenix::Error("update file, \"" + std::string(key) + "\": " + error.what());
  }
}

}  // namespace

// Any bad value fails the whole document, so no half-filled object gets out. Unknown keys pass
// silently, so a key misspelt here would just leave its field absent; the spellings,
// "downdload_url" among them, must match the files.
scenix::SharedRef<UpdateInfo> UpdateInfo::FromJson(std::string_view json) {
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

// Stricter than FromJson: a number as files_url is turned down here, though FromJson would convert
// it to text.
bool IsUpdateFile(const scenix::Value& document) {
  const std::string* const filesUrl = document["files_url"].AsText();
  return filesUrl != nullptr && !filesUrl->empty();
}

// Worked out at each call, so the game configuration must be set before a file is encrypted or
// decrypted.
std::string UpdateFileKey() {
  return Common::AlgorithmUtils::HashUtf8MD5(
      GameConfig::TryGetString("UPDATE_CONFIG_PASS_PHRASE").value_or(""));
}

// The name feeds the initialisation vector, so a file that is renamed has to be encrypted again
// under its new name.
scenix::Bytes EncryptUpdateFile(std::string_view json, const std::string& fileName) {
  return Aes::Encryptor(Common::EncodeText(json, "utf-16"), UpdateFileKey(),
                        Aes::IvOfName(fileName));
}

// Undoes the steps in reverse: first the cipher, then UTF-16 back to text. The encoding has to
// match the one in EncryptUpdateFile.
std::string DecryptUpdateFile(const scenix::Bytes& content, const std::string& fileName) {
  const scenix::Bytes plain = Aes::Decryptor(content, UpdateFileKey(), Aes::IvOfName(fileName));
  return Common::DecodeText(plain, "utf-16");
}

namespace {
// Registers the fields under their C++ names, which differ from the JSON keys: SeasonMark is read
// from "se_mark".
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
