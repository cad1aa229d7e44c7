// Loading the code of a launch version.
#include <chrono>
#include <future>
#include <memory>

#include "engine/asset/background.h"
#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/code/code_loader.h"
#include "engine/frame/time.h"
#include "launch/launcher/asset_mgr.h"
#include "launch/launcher/launch_mgr.h"
#include "launch/launcher/launch_ui.h"
#include "launch/launcher/launch_update.h"
#include "launch/launcher/log.h"
#include "launch/launcher/scene_mgr.h"
#include "launch/launcher/utils.h"

namespace Launch {

using scenix::Bytes;
using scenix::CodeLoader;
using scenix::Format;
using scenix::Time;

namespace {

// A small file is ready sooner than the next frame comes.
constexpr std::chrono::milliseconds kPatience{10};

Task<> LoadOnWorker(Bytes stored, const std::string& name, void (*load)(const Bytes& image)) {
  const Task<> task = LaunchTask<>::Create();
  const scenix::Delegate<void()> work = [stored = std::move(stored), name, load,
                                         key = Utils::AssetBundleEncryptKey()] {
    const uint64_t begun = Time::SteadyMilliseconds();
    const Bytes packed = Aes::Decryptor(stored, key, Aes::IvOfName(name));
    const uint64_t decrypted = Time::SteadyMilliseconds();
    const Bytes image = Utils::Decompress(packed);
    const uint64_t decompressed = Time::SteadyMilliseconds();
    load(image);
    Log::LogWarning(Format("{0}, decryptorTime:{1}ms, decompressTime:{2}ms, loadTime:{3}ms", name,
                           decrypted - begun, decompressed - decrypted,
                           Time::SteadyMilliseconds() - decompressed));
  };
  const auto ended = std::make_shared<std::promise<void>>();
  const auto run = [task, work, ended] {
    RunForTask(*task, work);
    ended->set_value();
  };
  scenix::Background::Run(run, [] {});
  ended->get_future().wait_for(kPatience);
  LaunchMgr::Ins->StartRoutine(SyncScenixThread(task));
  return task;
}

}  // namespace

Task<> LaunchUpdateBase::LoadMetadataAsync(Bytes dataBytes, const std::string& dataName) {
  return LoadOnWorker(std::move(dataBytes), dataName,
                      [](const Bytes& image) { CodeLoader::RegisterMetadata(image); });
}

Task<> LaunchUpdateBase::LoadAssemblyAsync(Bytes dataBytes, const std::string& dataName) {
  return LoadOnWorker(std::move(dataBytes), dataName,
                      [](const Bytes& image) { CodeLoader::LoadAssembly(image); });
}

Task<bool> LaunchUpdateBase::LoadFile(std::string name, CodeKind kind) {
  const bool isMetadata = kind == CodeKind::Metadata;
  AssetMgrBase::Content stored = co_await LaunchMgr::Ins->AssetMgr->LoadBytesAsync(name);
  if (!stored) {
    Log::LogError((isMetadata ? "can not load metaName:" : "can not load dataName:") + name);
    co_return false;
  }
  try {
    Task<> loading = isMetadata ? LoadMetadataAsync(std::move(*stored), name)
                                : LoadAssemblyAsync(std::move(*stored), name);
    co_await std::move(loading);
  } catch (const std::exception& error) {
    const std::string message = "load " + name + " error:" + error.what();
    Log::LogError(message);
    LaunchMgr::Ins->TrackLaunch(isMetadata ? "load_meta_fail" : "load_fail",
                                {{"launch_error_msg", message}});
    co_return false;
  }
  co_return true;
}

Task<> LaunchUpdateBase::LoadBytesAsync(std::string dataName) {
  co_await LoadFile(dataName, CodeKind::Assembly);
}

Task<bool> LaunchUpdateBase::LoadFiles(scenix::SharedRef<LaunchFiles> list) {
  Log::LogWarning(Format("metas count:{0}", list->metas.size()));
  for (const std::string& name : scenix::Walk(list->metas)) {
    const bool isLoaded = co_await LoadFile(name, CodeKind::Metadata);
    if (!isLoaded) co_return false;
  }
  Log::LogWarning(Format("datas count:{0}", list->datas.size()));
  for (const std::string& name : scenix::Walk(list->datas)) {
    if (LaunchMgr::Ins->AssetMgr->IsSkipped(name)) {
      scenix::Log::Warning("assemblyFilterList Contains, skip load, dataName:" + name);
      continue;
    }
    const bool isLoaded = co_await LoadFile(name, CodeKind::Assembly);
    if (!isLoaded) co_return false;
  }
  co_return true;
}

Task<> LaunchUpdateBase::LoadLaunchData(int32_t launchVersion, bool hasCheckCRC32) {
  Log::LogWarning(
      Format("LoadLaunchData, launchVersion: {0}, hasCheckCRC32: {1}, isLoadAssemblyAtStartup: {2}",
             launchVersion, hasCheckCRC32, isLoadAssemblyAtStartup));
  if (!hasCheckCRC32) {
    const bool isGood = co_await DoCheckCRC32(launchVersion, false);
    if (!isGood) co_return;
  }
  const scenix::SharedRef<LaunchFiles> list = LaunchMgr::Ins->AssetMgr->currentLaunchFiles;
  if (!list) throw scenix::Error("no launch version was checked");
  LaunchMgr::Ins->LaunchUI->SetProgress(0, 0);
  const bool isLoaded = co_await LoadFiles(list);
  if (!isLoaded) {
    RejectVersion(list);
    co_return;
  }
  Log::LogWarning("load LoadLaunchData complete");
  LaunchMgr::Ins->TrackLaunch("load_complete");
  useNewVision = launchVersion == remoteLaunchVersion;
  if (!isLoadAssemblyAtStartup) co_return;
  Log::LogWarning("start LoadScene");
  co_await LaunchMgr::Ins->SceneMgr->LoadScene(SceneType::Update, true);
}

}  // namespace Launch
