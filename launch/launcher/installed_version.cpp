// What an earlier start has left on the phone, and whether it may still be loaded.
#include "core/crypto/algorithm_utils.h"
#include "engine/base/walk.h"
#include "engine/device/device.h"
#include "engine/device/preferences.h"
#include "launch/launcher/asset_mgr.h"
#include "launch/launcher/launch_mgr.h"
#include "launch/launcher/launch_update.h"
#include "launch/launcher/log.h"
#include "launch/launcher/provenance.h"
#include "launch/launcher/utils.h"

namespace Launch {

using scenix::Format;
using scenix::Preferences;
using scenix::SharedRef;

namespace {

// Preferences.
constexpr char kBrokenList[] = "launch_broken_list";  // its fingerprint
constexpr char kLastShippedVersion[] = "launch_shipped_version";

// Tells a list from every other, also from itself in another version of the application.
std::string FingerprintOf(const SharedRef<LaunchFiles>& list) {
  return AlgorithmUtils::HashUtf8MD5(scenix::Device::Profile().applicationVersion +
                                     Utils::ToJson(scenix::ToValue(list)));
}

// An installed list may have come before the package named its publisher.
bool IsProven(int32_t launchVersion) {
  if (!AreListsSigned()) return true;
  const SharedRef<AssetMgrBase> assets = LaunchMgr::Ins->AssetMgr;
  const std::string path =
      Format("{0}/{1}/{2}", assets->persistentRoot, launchVersion, Utils::FILES_NAME);
  try {
    RequireSignature(assets->LoadString(path), assets->LoadString(path + kSignatureSuffix));
    return true;
  } catch (const scenix::Error& error) {
    Log::LogError(error.what());
    return false;
  }
}

}  // namespace

void LaunchUpdateBase::SettleInstalledVersion(const LaunchUpdateInfo& shipped) {
  streamingLaunchVersion = shipped.launch_version;
  Log::LogWarning(Format("streamingLaunchVersion:{0}", streamingLaunchVersion));
  AssetMgrBase& assets = *LaunchMgr::Ins->AssetMgr;
  const SaveFiles& saved = *assets.saveConfig;
  // What a new application brings may be newer than what its predecessor has installed.
  const bool isNewApplication = Preferences::GetInt(kLastShippedVersion) != streamingLaunchVersion;
  if (isNewApplication) Preferences::SetInt(kLastShippedVersion, streamingLaunchVersion);
  if (saved.persistentLaunchVersion == 0 ||
      (isNewApplication && saved.persistentLaunchVersion < streamingLaunchVersion)) {
    assets.ChangePersistentLaunchVersion(streamingLaunchVersion, shipped.isload_assembly_atstartup);
  }
  persistentLaunchVersion = saved.persistentLaunchVersion;
  isLoadAssemblyAtStartup = saved.isload_assembly_atstartup;
  Log::LogWarning(Format("persistentLaunchVersion:{0}", persistentLaunchVersion));
}

// Before any road is chosen, so that none of them has to ask.
Task<> LaunchUpdateBase::DropUnfitVersion() {
  co_await DropForeignList();
  const bool mayBeBroken = Preferences::Has(kBrokenList);
  if (persistentLaunchVersion == streamingLaunchVersion || !(mayBeBroken || AreListsSigned())) {
    co_return;
  }
  const SharedRef<LaunchFiles> installed = co_await LoadList(persistentLaunchVersion);
  const bool isProven = IsProven(persistentLaunchVersion);
  if (isProven && !IsBroken(installed)) co_return;
  if (!isProven && installed) {
    for (const auto& [name, data] : scenix::Walk(installed->fileDatas)) {
      LaunchMgr::Ins->AssetMgr->DeleteFile(AssetMgrBase::RelativePath(name, data.version));
    }
  }
  ForgetInstalledVersion();
  persistentLaunchVersion = streamingLaunchVersion;
}

// The shipped version is trusted. But a list of the same number may have come from a server, and a
// copy that has been damaged may still read like a list.
Task<> LaunchUpdateBase::DropForeignList() {
  const SharedRef<AssetMgrBase> assets = LaunchMgr::Ins->AssetMgr;
  const std::string name = Format("{0}/{1}", streamingLaunchVersion, Utils::FILES_NAME);
  const std::string copy = assets->persistentRoot + "/" + name;
  if (!assets->IsFileExists(copy)) co_return;
  const std::string shipped =
      co_await assets->LoadStringRequestAsync(assets->streamingRoot + "/" + name, "", 0);
  if (assets->LoadString(copy) != shipped) assets->DeleteFile(name);
}

bool LaunchUpdateBase::IsBroken(const SharedRef<LaunchFiles>& list) {
  return list && FingerprintOf(list) == Preferences::GetText(kBrokenList);
}

// The next start begins from the shipped version, and installs the server's anew.
void LaunchUpdateBase::ForgetInstalledVersion() {
  LaunchMgr::Ins->AssetMgr->ChangePersistentLaunchVersion(streamingLaunchVersion,
                                                          isLoadAssemblyAtStartup);
}

// Files that are whole and still don't load won't at the next try either. The server's version is
// taken again when its list has changed. This mark is all that is stored, and at once: the player
// is about to end the process.
void LaunchUpdateBase::RejectVersion(const SharedRef<LaunchFiles>& list) {
  Preferences::SetText(kBrokenList, FingerprintOf(list));
  Preferences::Save();
}

}  // namespace Launch
