// Reading the launcher's files as bytes, texts and bundles.
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "launch/launcher/asset_mgr.h"
#include "launch/launcher/launch_mgr.h"
#include "launch/launcher/log.h"

namespace Launch {

using scenix::Routine;
using scenix::WebRequest;
using Bundle = AssetMgrBase::Bundle;
using Content = AssetMgrBase::Content;

namespace {

// A shipped file is read within the call: it takes less time than a frame does to come.
Routine Arrival(AssetMgrBase::Request request) {
  if (request->GetUrl().starts_with(scenix::Device::StreamingAssetsPath()))
    request->Wait();
  else
    co_await request;
}

bool HasSucceeded(const WebRequest& request) {
  const auto error = request.GetError();
  if (error) Log::LogError(*error);
  return !error;
}

}  // namespace

template <class T>
Task<T> AssetMgrBase::LoadDataAsync(const std::string& fileName, std::optional<int32_t> version,
                                    Task<T> task, PersistentLoadHandler<T> persistentLoadHandler,
                                    StreamingLoadHandler<T> streamingLoadHandler) {
  if (!task) task = LaunchTask<T>::Create();
  if (const auto data = GetFileData(fileName); data && !version) version = data->version;
  if (!version || !scenix::WhyOutside(fileName).empty()) {
    Log::LogError("fileData is null:" + fileName);
    task->SetResult();
    return task;
  }
  const std::string relativePath = RelativePath(fileName, *version);
  if (const std::string path = InPersistentRoot(relativePath); IsFileExists(path)) {
    task->SetResult((this->*persistentLoadHandler)(path));
  } else {
    (this->*streamingLoadHandler)(streamingRoot + "/" + relativePath, task, relativePath);
  }
  return task;
}

Task<Content> AssetMgrBase::LoadBytesAsync(const std::string& fileName,
                                           std::optional<int32_t> version, Task<Content> task) {
  return LoadDataAsync(fileName, version, std::move(task), &AssetMgrBase::LoadBytes,
                       &AssetMgrBase::LoadBytesRequest);
}

Content AssetMgrBase::LoadBytes(const std::string& path) try {
  return scenix::ReadFile(path);
} catch (const scenix::Error& error) {
  Log::LogError(error.what());
  return std::nullopt;
}

void AssetMgrBase::LoadBytesRequest(const std::string& requestPath, Task<Content> task,
                                    const std::string& relativePath) {
  LaunchMgr::Ins->StartRoutine(
      RequestBytes(WebRequest::Send({.url = requestPath}), std::move(task), relativePath));
}

Routine AssetMgrBase::RequestBytes(Request request, Task<Content> task, std::string relativePath) {
  co_await Arrival(request);
  Content content;
  if (HasSucceeded(*request)) {
    content = request->GetBody();
    SaveFile(*content, relativePath);
  }
  task->SetResult(std::move(content));
}

Task<std::string> AssetMgrBase::LoadStringAsync(const std::string& fileName,
                                                std::optional<int32_t> version,
                                                Task<std::string> task) {
  return LoadDataAsync(fileName, version, std::move(task), &AssetMgrBase::LoadString,
                       &AssetMgrBase::LoadStringRequest);
}

std::string AssetMgrBase::LoadString(const std::string& path) {
  const Content content = LoadBytes(path);
  return content ? scenix::DecodeText(*content) : std::string();
}

void AssetMgrBase::LoadStringRequest(const std::string& requestPath, Task<std::string> task,
                                     const std::string& relativePath) {
  LaunchMgr::Ins->StartRoutine(
      StringRequest(WebRequest::Send({.url = requestPath}), std::move(task), relativePath));
}

Task<std::string> AssetMgrBase::LoadStringRequestAsync(const std::string& path,
                                                       const std::string& relativePath,
                                                       int32_t timeout) {
  const auto task = LaunchTask<std::string>::Create();
  LaunchMgr::Ins->StartRoutine(StringRequest(
      WebRequest::Send({.url = path, .timeoutSeconds = timeout}), task, relativePath));
  return task;
}

Routine AssetMgrBase::StringRequest(Request request, Task<std::string> task,
                                    std::string relativePath) {
  co_await Arrival(request);
  std::string text;
  if (HasSucceeded(*request)) {
    if (!relativePath.empty()) SaveFile(request->GetBody(), relativePath);
    text = request->GetText();
  }
  task->SetResult(std::move(text));
}

Task<Bundle> AssetMgrBase::LoadAssetBundleAsync(const std::string& fileName,
                                                std::optional<int32_t> version, Task<Bundle> task) {
  if (!task) task = LaunchTask<Bundle>::Create();
  // A restart unloads all bundles; they are then loaded again.
  if (const auto known = bundles.find(fileName); known != bundles.end() && known->second) {
    task->SetResult(known->second);
    return task;
  }
  task->SetInvokeBefore(
      [this, fileName](const Bundle& bundle) { OnLoadAssetBundle(fileName, bundle); });
  return LoadDataAsync(fileName, version, std::move(task), &AssetMgrBase::LoadAssetBundle,
                       &AssetMgrBase::LoadAssetBundleRequest);
}

void AssetMgrBase::OnLoadAssetBundle(const std::string& fileName, const Bundle& bundle) {
  if (bundle) bundles[fileName] = bundle;
}

Bundle AssetMgrBase::LoadAssetBundle(const std::string& path) {
  const Bundle bundle = scenix::AssetBundle::LoadFromFile(path);
  if (!bundle) Log::LogError("can not load bundle:" + path);
  return bundle;
}

void AssetMgrBase::LoadAssetBundleRequest(const std::string& requestPath, Task<Bundle> task,
                                          const std::string& relativePath) {
  LaunchMgr::Ins->StartRoutine(
      AssetBundleRequest(WebRequest::Send({.url = requestPath}), std::move(task), relativePath));
}

Routine AssetMgrBase::AssetBundleRequest(Request request, Task<Bundle> task,
                                         std::string relativePath) {
  co_await request;
  Bundle bundle;
  if (HasSucceeded(*request)) {
    bundle = scenix::AssetBundle::LoadFromMemory(request->GetBody());
    SaveFile(request->GetBody(), relativePath);
  }
  task->SetResult(bundle);
}

Task<> AssetMgrBase::LoadManifestAsync() {
  const std::string name = PlatformFolder();
  const Bundle bundle = co_await LoadAssetBundleAsync(name);
  if (!bundle) {
    Log::LogError("manifestBundle is null");
    co_return;
  }
  for (const auto& asset : bundle->LoadAllAssets()) {
    if (auto* found = dynamic_cast<scenix::BundleManifest*>(asset.Get())) manifest = found;
  }
}

Task<Bundle> AssetMgrBase::LoadAssetBundleWithDepensAsync(std::string fileName) {
  if (!manifest) {
    Log::LogError("manifest is null");
    co_return nullptr;
  }
  const std::vector<std::string> dependencies = manifest->GetAllDependencies(fileName);
  for (const std::string& dependency : dependencies) co_await LoadAssetBundleAsync(dependency);
  co_return co_await LoadAssetBundleAsync(fileName);
}

}  // namespace Launch
