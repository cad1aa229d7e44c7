// The step of the run that fetches a newer application and offers to install it.
#include <algorithm>
#include <filesystem>
#include <functional>

#include "assets/download/file_stream.h"
#include "core/crypto/algorithm_utils.h"
#include "engine/base/file.h"
#include "engine/base/guard.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/device/java_world.h"
#include "engine/scene/scene_object.h"
#include "engine/web/web_request.h"
#include "launch/fetch/documents.h"
#include "launch/updater/assets_updator.h"
#include "launch/updater/download_tries.h"

namespace global {

using scenix::Format;
using scenix::RaiseGuarded;
using scenix::Routine;
using scenix::ToText;
using scenix::Value;
using U = AssetsUpdator;
namespace fs = std::filesystem;

namespace {

constexpr std::string_view kPackageEnd = ".apk";
constexpr int32_t kPartUnits = 6;  // progress counts in megabytes of a part
constexpr float kSecondsBetweenTries = 3;
constexpr float kSecondsToRead = 3;

std::string FileNameOf(const std::string& url) {
  return url.substr(url.find_last_of("/\\") + 1);
}

// "1.2.10" of ".../game_1.2.10.apk"; empty when the name has none.
std::string VersionOf(const std::string& url) {
  std::string name = FileNameOf(url);
  if (!name.ends_with(kPackageEnd) && !name.ends_with(".ipa")) return {};
  name.resize(name.size() - kPackageEnd.size());
  const size_t tail = std::max<size_t>(name.find_last_not_of("0123456789.") + 1, 1);
  const size_t begin = name.find_first_not_of('.', tail);
  return begin == std::string::npos || begin + 1 == name.size() ? "" : name.substr(begin);
}

// The keys of the parts become the ends of file names.
bool HasPlainKeys(const Value& md5) {
  if (md5.IsNone()) return true;
  if (md5.AsMap() == nullptr || md5.AsMap()->Empty()) return false;
  return std::all_of(md5.AsMap()->begin(), md5.AsMap()->end(), [](const auto& part) {
    const std::string& key = part.first;
    return !key.empty() && key.find_first_of("/\\") == key.npos && key.find("..") == key.npos;
  });
}

void DeleteFiles(const std::string& folder, const char* logged,
                 const std::function<bool(const std::string& name)>& isUnwanted) {
  std::vector<fs::path> unwanted;
  fs::create_directories(folder);
  for (const fs::directory_entry& file : fs::directory_iterator(folder)) {
    if (file.is_regular_file() && isUnwanted(file.path().filename()))
      unwanted.push_back(file.path());
  }
  for (const fs::path& path : unwanted) {
    U::Log(logged + path.string());
    fs::remove(path);
  }
}

bool HasPart(const std::string& path, const std::string& md5) {
  const auto content = scenix::TryReadFile(path);
  return content && Druv::Common::AlgorithmUtils::HashMD5(*content) == md5;
}

// Beside the package first, so that a crash leaves no half of one.
void JoinParts(const std::string& package, const std::map<std::string, std::string>& parts) {
  const std::string joining = package + ".joining";
  try {
    const auto output = std::make_shared<Druv::Base::FileStream>(joining);
    output->SetLength(0);
    scenix::Bytes buffer;
    for (const auto& [key, md5] : parts)
      buffer = U::AppendFile(output, package + key, std::move(buffer));
    output->Close();
    fs::rename(joining, package);
  } catch (...) {
    std::error_code ignored;
    fs::remove(joining, ignored);  // the game that goes on needs the room
    throw;
  }
}

}  // namespace

Routine U::UpdateApk(Map serverUpdateInfo, std::string basePersistentPath) {
  shouldInstallApk = false;
  const Value file(serverUpdateInfo);
  const std::string offered = ToText(file["downdload_url"]);
  const std::string version = VersionOf(offered);
  const std::string& installed = scenix::Device::Profile().applicationVersion;
  if (version.empty() || !HasPlainKeys(file["md5"]) ||
      !Launch::IsHigherVersion(version, installed)) {
    co_return Log("Updator:downdload_url");
  }
  if (enableLuaApk) co_return;

  RaiseGuarded(StartDownloadApk, version);
  const std::string url = scenix::Replace(offered, "$CHANNEL_ID", ChannelStr);
  cachefullfileName.clear();
  try {
    fs::remove_all(fs::path(basePersistentPath) / "dlls");
    if (file["md5"].IsNone()) {
      const UpdateProgress report = [](int32_t current, int32_t total) {
        RaiseGuarded(OnDownload, current, total);
      };
      co_await DownloadApk(url, report);
    } else if (url.ends_with(kPackageEnd)) {
      co_await DownloadParts(url, basePersistentPath, scenix::FromValue<Map>(file["md5"]));
    }
  } catch (const std::exception& error) {
    LogError(error.what());
  }
  if (cachefullfileName.empty()) {
    RaiseError(ErrCode::EDownloadPatch, Format("Retry download path from [{0}] failed", url));
    co_await scenix::Seconds(kSecondsToRead);  // the next scene shows something else
    co_return;
  }
  shouldInstallApk = true;
}

Routine U::DownloadParts(std::string url, std::string folder, Map md5) {
  std::map<std::string, std::string> parts;
  for (const auto& [key, digest] : *md5) parts[key] = scenix::ToLower(ToText(digest));
  const std::string name = FileNameOf(url);
  const std::string package = fs::path(folder) / name;
  DeletePackages(folder);
  DeleteFiles(folder, "delete exist apk-part ", [&](const std::string& other) {
    return !other.starts_with(name) && std::ranges::any_of(parts, [&](const auto& part) {
      return other.ends_with(std::string(kPackageEnd) + part.first);
    });
  });

  const auto count = static_cast<int32_t>(parts.size());
  int32_t index = 0;
  for (const auto& [key, digest] : parts) {
    const UpdateProgress report = [index, count](int32_t percent, int32_t) {
      const int32_t units = kPartUnits * index + kPartUnits * percent / 100;
      RaiseGuarded(OnDownload, units * 100 / (kPartUnits * count), 100);
    };
    if (HasPart(package + key, digest)) {
      Log(key + " exist!!!");
    } else {
      co_await DownloadApk_md5(url, report, package, key, digest, index, index + 1 == count);
    }
    ++index;
  }

  JoinParts(package, parts);
  DeleteFiles(folder, "delete exist apk-part ", [](std::string_view other) {
    return other.size() > 2 && other.substr(0, other.size() - 2).ends_with(kPackageEnd);
  });
  OfferPackage(package);
}

Routine U::DownloadApk(std::string url, UpdateProgress downloadProgress) {
  const auto tries = std::make_shared<Launch::DownloadTries>();
  Request request;
  for (;;) {
    request = WWWFromServer(url);
    co_await WatchProgress(request, downloadProgress, tries);
    const auto error = Launch::WhyNoFile(*request);
    if (!error) break;
    if (!tries->HasNext(*request, downloadTryTimes_)) co_return;
    co_await scenix::Seconds(kSecondsBetweenTries);
    LogError(url + *error);
  }
  if (!url.ends_with(kPackageEnd)) co_return;
  const std::string package = PersistentFolder() + FileNameOf(url);
  SavePackage(package, request->GetBody());
  OfferPackage(package);
}

void U::DeletePackages(const std::string& folder) {
  DeleteFiles(folder, "delete exist apk ",
              [](const std::string& name) { return name.ends_with(kPackageEnd); });
}

void U::SavePackage(const std::string& path, const scenix::Bytes& content) {
  DeletePackages(PersistentFolder());
  Log("Save Apk: " + path);
  scenix::WriteFileAtomic(path, content);
}

void U::OfferPackage(const std::string& path) {
  cachefullfileName = path;
  ShowGoToInstall(true);
}

void U::ShowGoToInstall(bool show) {
  constexpr size_t kInstallPrompt = 1;
  if (!confirmUI_) confirmUI_ = scenix::SceneObject::Find("ConfirmRoot");
  if (!confirmUI_ || confirmUI_->GetTransform()->GetChildCount() <= kInstallPrompt) return;
  confirmUI_->GetTransform()->GetChild(kInstallPrompt)->GetSceneObject()->SetActive(show);
}

bool U::InstallApk(const std::string& apkPath) {
  if (apkPath.empty()) return false;
  Log("install apk:" + apkPath);
  scenix::JavaWorld& java = scenix::JavaWorld::Get();
  java.FindClass(java.GetActivity()->GetClassName())->Call("installApk", apkPath);
  return true;
}

void U::CallInstall() {
  Log("CallInstall");
  InstallApk(cachefullfileName);
}

void U::SetCachedFullFileName(const std::string& fullFileName) {
  cachefullfileName = fullFileName;
}

void U::SkipUpdateJumpAppStore() {
  shouldInstallApk = false;
}

void U::ForceUpdateJumpAppStore() {
  scenix::Log::Warning("Force update android");
}

}  // namespace global
