#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/asset/asset_bundle.h"
#include "engine/web/web_request.h"
#include "launch/launcher/launch_files.h"
#include "launch/launcher/launch_task.h"

namespace Launch {

// The launcher's own file access, for the time before the asset loader exists. The file N of
// version V lies at V/N below one of two roots. It is read from the persistent root when it is
// there, else from the shipped one, and is copied on the way; both inside the call, but for a
// shipped bundle, which comes in a later frame. Everything that is written is listed in the saved
// state.
//
// Reads never throw: what can't be had is logged and is none, or an empty text. Main thread.
class AssetMgrBase {
 public:
  using Content = std::optional<scenix::Bytes>;
  using Bundle = scenix::Ref<scenix::AssetBundle>;
  using Request = scenix::SharedRef<scenix::WebRequest>;

  static constexpr std::string_view LAUNCH_ASSET_FOLDER = "AssetBundlesLaunch";
  static constexpr std::string_view SAVE_FILES_NAME = "save_files.json";
  static constexpr std::string_view ASSEMBLIES_FILTER_CONFIG = "launchdatafilterlist.json";

  virtual ~AssetMgrBase() = default;
  virtual std::string PlatformFolder() const = 0;

  // --- The saved state and the list of files to skip (asset_mgr.cpp).
  void Init();  // a saved state that is damaged counts as none
  Task<> LoadAssemblyFilterConfigAsync(std::string streamPath);
  Task<> WaitForFilterList();
  bool IsSkipped(std::string_view fileName) const;
  void UpdateAssembliesFile(const std::string& content);
  void Update();
  void UpdateSaveFile();
  void AddSaveFile(const std::string& relativePath);
  void RemoveSaveFile(const std::string& relativePath);
  void ChangePersistentLaunchVersion(int32_t version, bool val);
  void SetAssetRoot(const std::string& persistentAssetRoot, const std::string& streamingAssetRoot);
  void SetLaunchFiles(scenix::SharedRef<LaunchFiles> launchFiles);

  // --- Files of the persistent root. A failure is logged and leaves file and list as they were.
  static std::string RelativePath(const std::string& fileName, int32_t version);
  virtual bool IsFileExists(const std::string& path);
  void ValidPath(const std::string& path);  // makes room for a new file; throws
  virtual void SaveFile(const scenix::Bytes& data, const std::string& relativePath);
  virtual void DeleteFile(const std::string& relativePath);
  std::optional<FileData> GetFileData(const std::string& fileName) const;

  // --- Reads (asset_mgr_reads.cpp). Without a version, that of the current list counts.
  Task<Content> LoadBytesAsync(const std::string& fileName, std::optional<int32_t> version = {},
                               Task<Content> task = {});
  Task<std::string> LoadStringAsync(const std::string& fileName,
                                    std::optional<int32_t> version = {},
                                    Task<std::string> task = {});
  Task<Bundle> LoadAssetBundleAsync(const std::string& fileName,
                                    std::optional<int32_t> version = {}, Task<Bundle> task = {});
  // From any address. With a `relativePath` the answer is saved there. `timeout`: seconds, 0: none.
  Task<std::string> LoadStringRequestAsync(const std::string& path, const std::string& relativePath,
                                           int32_t timeout);
  Task<> LoadManifestAsync();
  Task<Bundle> LoadAssetBundleWithDepensAsync(std::string fileName);  // needs the manifest

  // The steps of the reads, for a platform to replace.
  virtual Bundle LoadAssetBundle(const std::string& path);
  virtual void LoadAssetBundleRequest(const std::string& requestPath, Task<Bundle> task,
                                      const std::string& relativePath);
  virtual scenix::Routine AssetBundleRequest(Request request, Task<Bundle> task,
                                             std::string relativePath);
  virtual Content LoadBytes(const std::string& path);
  virtual void LoadBytesRequest(const std::string& requestPath, Task<Content> task,
                                const std::string& relativePath);
  virtual scenix::Routine RequestBytes(Request request, Task<Content> task,
                                       std::string relativePath);
  virtual std::string LoadString(const std::string& path);
  virtual void LoadStringRequest(const std::string& requestPath, Task<std::string> task,
                                 const std::string& relativePath);
  virtual scenix::Routine StringRequest(Request request, Task<std::string> task,
                                        std::string relativePath);

  std::string persistentRoot;  // both without a trailing "/"
  std::string streamingRoot;
  scenix::SharedRef<LaunchFiles> currentLaunchFiles;  // of the version being checked or loaded
  bool isSaveFileDirty = false;
  scenix::SharedRef<SaveFiles> saveConfig;  // null before Init
  scenix::Ref<scenix::BundleManifest> manifest;
  std::vector<std::string> assemblyFilterList;
  std::unordered_map<std::string, Bundle> bundles;  // by file name; never unloaded

 private:
  template <class T>
  using PersistentLoadHandler = T (AssetMgrBase::*)(const std::string&);
  template <class T>
  using StreamingLoadHandler = void (AssetMgrBase::*)(const std::string&, Task<T>,
                                                      const std::string&);

  template <class T>
  Task<T> LoadDataAsync(const std::string& fileName, std::optional<int32_t> version, Task<T> task,
                        PersistentLoadHandler<T> persistentLoadHandler,
                        StreamingLoadHandler<T> streamingLoadHandler);
  void OnLoadAssetBundle(const std::string& fileName, const Bundle& bundle);
  std::string InPersistentRoot(std::string_view relativePath) const;

  bool isFilterListLoading_ = false;
};

class AssetMgrAndroid : public AssetMgrBase {
 public:
  AssetMgrAndroid();
  std::string PlatformFolder() const override;
};

}  // namespace Launch
