// Update files as they ship, as they are saved, and as a server sends them.
#include <filesystem>

#include "assets/bundles/bundle_addresses.h"
#include "assets/selection/split_server_res_ver_mgr.h"
#include "assets/versions/update_info.h"
#include "core/config/ab_path_key.h"
#include "core/config/config.h"
#include "core/config/game_config.h"
#include "core/crypto/algorithm_utils.h"
#include "core/crypto/file_ed.h"
#include "engine/asset/package_reader.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/device/preferences.h"
#include "engine/web/web_request.h"
#include "launch/fetch/documents.h"
#include "launch/updater/assets_updator.h"

namespace global {

using Druv::Base::BundleAddresses;
using Druv::Base::DecryptUpdateFile;
using scenix::Bytes;
using scenix::Format;
using scenix::PackageReader;
using U = AssetsUpdator;

namespace {

// ServerFileUrl and ServerFileText both ask this one switch, so the file name that is requested
// and the way its body is decoded change together.
bool AreServerFilesScrambled() {
  return Druv::Base::Config::IsTrue("p_encryptUpdateAndServerInfo");
}

// Turns an empty parse result into an exception, so that bad JSON ends in the same catch block of
// the caller as a failed read or decryption.
U::Map RequireMap(const std::string& json) {
  const U::Map map = Launch::ParseMap(json);
  if (!map) throw scenix::Error("the update file is no JSON object");
  return map;
}

}  // namespace

// Returns true only when neither the request nor the package reader could deliver the file. A file
// that arrives but can't be decoded or parsed is logged and still gives false, so false doesn't
// prove that assetsUpdateInfo was filled.
bool U::LoadStreamingByWWW(const Request& request, const std::string& assetPath, bool isGarble,
                           std::string& json) {
  Bytes content = request->GetBody();
  // The preference forces the fallback even when the request went well; the reported error text is
  // then empty.
  if (request->GetError() || scenix::Preferences::GetInt("test_load_streaming_error") == 1) {
    const std::string error = request->GetError().value_or("");
    LogError("Load:" + request->GetUrl() + ",error:" + error);
    RaiseError(ErrCode::ELoadStreamAssetsVersion, error);
    // The reader overwrites the body of the request in content. The error has been raised by now,
    // so listeners hear of it even if this second way succeeds.
    const bool isRead = LoadStreamingByAndroidAssetLoader(assetPath, content);
    scenix::ValueMap values{
        {"assetPath", assetPath}, {"isGarble", isGarble}, {"isSucceed", isRead}, {"error", error}};
    if (isRead) values.Set("json", scenix::DecodeText(content));
    Track("LoadStreamingByAndroidAssetLoader", std::move(values));
    if (!isRead) return true;
  }
  try {
    if (isGarble) {
      json = DecryptUpdateFile(content, std::filesystem::path(assetPath).filename());
      Log("AssetsUpdator.Load update.json decryptor done. json:" + json);
    } else {
      json = scenix::DecodeText(content);
    }
    const Map members = RequireMap(json);
    // Merges name by name instead of replacing the map, so names that this file lacks keep their
    // values. Parsing comes first: a malformed file changes nothing here.
    for (const auto& [name, value] : *members) assetsUpdateInfo->Set(name, value);
    TrackIfOpen("load_inclusion_json_done", {{"assetPath", assetPath}});
  } catch (const std::exception& error) {
    LogError(Format("Load:{0},error:{1}", assetPath, error.what()));
  }
  return false;
}

// The buffer gets its full size before the read, and only a read of exactly that length counts.
// After false, content may hold zeros or part of the file, so callers must look at the result
// first. A length of zero or below fails without a read.
bool U::LoadStreamingByAndroidAssetLoader(const std::string& assetPath, Bytes& content) {
  const std::string name = PackageReader::NameOf(assetPath).value_or("");
  const int64_t length = PackageReader::GetLength(name);
  content.assign(static_cast<size_t>(std::max<int64_t>(length, 0)), 0);
  if (length > 0 && PackageReader::Read(name, content) == length) return true;
  LogError("LoadStreamingByAndroidAssetLoader Error::the package has no file " + assetPath);
  return false;
}

std::string U::GetStreamingPath(const std::string& assetPath) {
  return assetPath;
}

// Does nothing unless isSkipDownloadUpdateJson is set. A failed write is logged and goes no
// further, so the caller isn't told that the file wasn't saved.
void U::SaveLocalUpdateInfo(const std::string& json, const Map& updateDic) try {
  if (!isSkipDownloadUpdateJson) return;
  // The file of a split server must not replace the saved one, which ReadLocalUpdateInfo would
  // later return as the general update file.
  if (Druv::Base::SplitServerResVerMgr::IsSplitServerUpdateJson(updateDic)) {
    return Log("Is split server update json, skip save update.json");
  }
  Log(Format("save update.json in PersistentPath{0}", isSkipDownloadUpdateJson));
  // One name serves as the path and as the second argument of the encryption; ReadLocalUpdateInfo
  // passes the same name when it decrypts. isGarbleUpdateJson also has to match between saving and
  // reading.
  const std::string& name = BundleAddresses::UPDATE_CONFIG;
  if (isGarbleUpdateJson)
    scenix::WriteFileAtomic(PersistentFolder() + name, Druv::Base::EncryptUpdateFile(json, name));
  else
    scenix::WriteFileAtomic(PersistentFolder() + name, json);
} catch (const std::exception& error) {
  LogError(Format("Save update.json failed: {0}", error.what()));
}

// A missing file and an unusable one both give nullptr; only the unusable one is logged as an
// error.
U::Map U::ReadLocalUpdateInfo(const std::string& basePersistentPath) {
  const std::string& name = BundleAddresses::UPDATE_CONFIG;
  const std::string path = basePersistentPath + name;
  try {
    if (!std::filesystem::exists(path)) return nullptr;
    if (!isGarbleUpdateJson) return RequireMap(Launch::ReadText(path));
    const std::string json = DecryptUpdateFile(scenix::ReadFile(path), name);
    Log("AssetsUpdator ReadLocalUpdateInfo update.json decryptor done. json:" + json);
    return RequireMap(json);
  } catch (const std::exception& error) {
    LogError(Format("Read [{0}] failed! error: {1}", path, error.what()));
    return nullptr;
  }
}

// An empty optional means that the read failed, which keeps it apart from a file that is merely
// empty.
std::optional<std::string> U::ReadLocalFile(const std::string& path) try {
  return Druv::Common::FileEd::ReadAllText(path);
} catch (const std::exception& error) {
  LogError(Format("Read [{0}] failed! error: {1}", path, error.what()));
  return std::nullopt;
}

// Gives a text, not a yes or no: the entry stored for fileName, or fileName itself when there is
// no instance, no entry or an empty entry.
std::string U::IsGarble(const std::string& fileName) {
  const auto* paths = Druv::Common::ABPathKey::Instance();
  const std::string stored = paths == nullptr ? "" : paths->Get(fileName).value_or("");
  Log((stored.empty() ? "AssetsUpdator not find " : "AssetsUpdator find ") + fileName +
      " garble key");
  return stored.empty() ? fileName : stored;
}

std::string U::Decryptor(const Bytes& bytes, const std::string& fileName) {
  std::string json = DecryptUpdateFile(bytes, fileName);
  Log("AssetsUpdator decryptor " + fileName + " done. json:" + json);
  return json;
}

// With the switch on, "a/list.json" becomes "a/list.data"; a URL without ".json" stays as it is.
std::string U::ServerFileUrl(const std::string& url) {
  return AreServerFilesScrambled() ? scenix::Replace(url, ".json", ".data") : url;
}

// The byte that server files are scrambled with ships in the game configuration.
std::string U::ServerFileText(const Bytes& content) {
  if (!AreServerFilesScrambled()) return scenix::DecodeText(content);
  // The cast keeps the low eight bits of the setting: 300 would act as 44.
  const auto key =
      static_cast<uint8_t>(Druv::Base::GameConfig::TryGetInt("SERVER_FILE_SCRAMBLE", 0));
  return scenix::DecodeText(*Druv::Common::AlgorithmUtils::XorEncrypt(content, key));
}

}  // namespace global
