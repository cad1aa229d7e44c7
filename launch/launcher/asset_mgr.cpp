#include "launch/launcher/asset_mgr.h"

#include <algorithm>
#include <filesystem>

#include "engine/base/file.h"
#include "engine/device/device.h"
#include "engine/object/register.h"
#include "launch/launcher/launch_mgr.h"
#include "launch/launcher/log.h"
#include "launch/launcher/utils.h"

namespace Launch {

using scenix::Device;
using scenix::Format;
namespace fs = std::filesystem;

void AssetMgrBase::Init() {
  saveConfig = std::make_shared<SaveFiles>();
  const std::string path = InPersistentRoot(SAVE_FILES_NAME);
  try {
    if (IsFileExists(path)) *saveConfig = Utils::ToObj<SaveFiles>(LoadString(path));
  } catch (const scenix::Error& error) {
    Log::LogError(Format("{0} is damaged and is begun anew: {1}", path, error.what()));
  }
  Detach(LoadAssemblyFilterConfigAsync(
      Format("{0}/{1}", Device::StreamingAssetsPath(), ASSEMBLIES_FILTER_CONFIG)));
}

Task<> AssetMgrBase::LoadAssemblyFilterConfigAsync(std::string streamPath) {
  isFilterListLoading_ = true;
  const std::string text = co_await LoadStringRequestAsync(streamPath, "", 0);
  isFilterListLoading_ = false;
  assemblyFilterList.clear();
  if (text.empty()) {
    Log::LogWarning("can not load " + streamPath + " from streamingAssets, file is not exist");
    co_return;
  }
  assemblyFilterList = Utils::ToObj<std::vector<std::string>>(text);
  Log::LogWarning("load " + streamPath + " success from streamingAssets, " + text);
}

Task<> AssetMgrBase::WaitForFilterList() {
  return LaunchMgr::Ins->WaitUntil([this] { return !isFilterListLoading_; });
}

bool AssetMgrBase::IsSkipped(std::string_view fileName) const {
  return std::ranges::find(assemblyFilterList, fileName) != assemblyFilterList.end();
}

void AssetMgrBase::UpdateAssembliesFile(const std::string& content) {
  scenix::WriteFileAtomic(
      InPersistentRoot(ASSEMBLIES_FILTER_CONFIG),
      content.empty() ? Utils::ToJson(scenix::ToValue(assemblyFilterList)) : content);
}

void AssetMgrBase::Update() {
  if (isSaveFileDirty) UpdateSaveFile();
}

void AssetMgrBase::UpdateSaveFile() {
  isSaveFileDirty = false;
  const fs::path path = InPersistentRoot(SAVE_FILES_NAME);
  scenix::MakeRoomForFile(path);
  scenix::WriteFileAtomic(path, Utils::ToJson(scenix::ToValue(saveConfig)));
}

void AssetMgrBase::AddSaveFile(const std::string& relativePath) {
  saveConfig->saveFiles.push_back(relativePath);
  isSaveFileDirty = true;
}

void AssetMgrBase::RemoveSaveFile(const std::string& relativePath) {
  std::vector<std::string>& files = saveConfig->saveFiles;
  if (const auto found = std::ranges::find(files, relativePath); found != files.end()) {
    files.erase(found);
  }
  isSaveFileDirty = true;
}

void AssetMgrBase::ChangePersistentLaunchVersion(int32_t version, bool val) {
  saveConfig->persistentLaunchVersion = version;
  saveConfig->isload_assembly_atstartup = val;
  isSaveFileDirty = true;
}

void AssetMgrBase::SetAssetRoot(const std::string& persistentAssetRoot,
                                const std::string& streamingAssetRoot) {
  persistentRoot = persistentAssetRoot;
  streamingRoot = streamingAssetRoot;
}

void AssetMgrBase::SetLaunchFiles(scenix::SharedRef<LaunchFiles> launchFiles) {
  currentLaunchFiles = std::move(launchFiles);
}

std::string AssetMgrBase::RelativePath(const std::string& fileName, int32_t version) {
  return version > 0 ? Format("{0}/{1}", version, fileName) : fileName;
}

std::string AssetMgrBase::InPersistentRoot(std::string_view relativePath) const {
  return scenix::JoinInside(persistentRoot, relativePath);
}

bool AssetMgrBase::IsFileExists(const std::string& path) {
  std::error_code ignored;
  return fs::is_regular_file(path, ignored);
}

void AssetMgrBase::ValidPath(const std::string& path) {
  fs::remove(path);
  fs::create_directories(fs::path(path).parent_path());
}

void AssetMgrBase::SaveFile(const scenix::Bytes& data, const std::string& relativePath) try {
  const fs::path path = InPersistentRoot(relativePath);
  scenix::MakeRoomForFile(path);
  scenix::WriteFileAtomic(path, data);
  AddSaveFile(relativePath);
} catch (const std::exception& error) {
  Log::LogError(error.what());
}

void AssetMgrBase::DeleteFile(const std::string& relativePath) try {
  fs::remove(InPersistentRoot(relativePath));
  RemoveSaveFile(relativePath);
} catch (const std::exception& error) {
  Log::LogError(error.what());
}

std::optional<FileData> AssetMgrBase::GetFileData(const std::string& fileName) const {
  const FileData* data =
      currentLaunchFiles ? currentLaunchFiles->fileDatas.Find(fileName) : nullptr;
  return data == nullptr ? std::nullopt : std::optional(*data);
}

AssetMgrAndroid::AssetMgrAndroid() {
  const std::string folder = Format("/{0}/{1}", LAUNCH_ASSET_FOLDER, PlatformFolder());
  SetAssetRoot(Device::PersistentDataPath() + folder, Device::StreamingAssetsPath() + folder);
}

std::string AssetMgrAndroid::PlatformFolder() const {
  return "Android";
}

namespace {

using M = AssetMgrBase;
const scenix::Value kNone;

const auto kAssetMgrBase = scenix::Register<M>()
                               .NoHotfix()
                               .Constant<&M::LAUNCH_ASSET_FOLDER>()
                               .Constant<&M::SAVE_FILES_NAME>()
                               .Constant<&M::ASSEMBLIES_FILTER_CONFIG>()
                               .Field<&M::persistentRoot>()
                               .Field<&M::streamingRoot>()
                               .Field<&M::currentLaunchFiles>()
                               .Field<&M::isSaveFileDirty>()
                               .Field<&M::saveConfig>()
                               .Field<&M::manifest>()
                               .Field<&M::assemblyFilterList>()
                               .Field<&M::bundles>()
                               .Property<&M::PlatformFolder>()
                               .Method<&M::Init>()
                               .Method<&M::LoadAssemblyFilterConfigAsync>()
                               .Method<&M::UpdateAssembliesFile>()
                               .Method<&M::Update>()
                               .Method<&M::UpdateSaveFile>()
                               .Method<&M::AddSaveFile>()
                               .Method<&M::RemoveSaveFile>()
                               .Method<&M::ChangePersistentLaunchVersion>()
                               .Method<&M::SetAssetRoot>()
                               .Method<&M::SetLaunchFiles>()
                               .Method<&M::IsFileExists>()
                               .Method<&M::ValidPath>()
                               .Method<&M::SaveFile>()
                               .Method<&M::DeleteFile>()
                               .Method<&M::GetFileData>()
                               .Method<&M::LoadBytesAsync>(kNone, kNone)
                               .Method<&M::LoadStringAsync>(kNone, kNone)
                               .Method<&M::LoadAssetBundleAsync>(kNone, kNone)
                               .Method<&M::LoadStringRequestAsync>(std::string(), 0)
                               .Method<&M::LoadManifestAsync>()
                               .Method<&M::LoadAssetBundleWithDepensAsync>()
                               .Method<&M::LoadAssetBundle>()
                               .Method<&M::LoadBytes>()
                               .Method<&M::LoadString>()
                               .Method<&M::LoadAssetBundleRequest>()
                               .Method<&M::AssetBundleRequest>()
                               .Method<&M::LoadBytesRequest>()
                               .Method<&M::RequestBytes>()
                               .Method<&M::LoadStringRequest>()
                               .Method<&M::StringRequest>();
const auto kAssetMgrAndroid = scenix::Register<AssetMgrAndroid, M>().NoHotfix();

}  // namespace

}  // namespace Launch
