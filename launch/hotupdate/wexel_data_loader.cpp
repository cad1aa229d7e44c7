#include "launch/hotupdate/wexel_data_loader.h"

#include "assets/bundles/asset_loader.h"
#include "assets/bundles/track_events.h"
#include "core/runtime/worker_tasks.h"
#include "engine/base/guard.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "launch/hotupdate/script_types.h"
#include "launch/launcher/log.h"
#include "launch/launcher/utils.h"

namespace Launch {

using Druv::Base::AssetLoader;
using scenix::Bytes;
using scenix::CodeLoader;
using scenix::Format;
using scenix::Time;

namespace {

using LoadedAssembly = scenix::SharedRef<const scenix::Assembly>;

void LoadFromBundle(const std::string& abName, bool isAotMeta,
                    const WexelDataLoader::Callback& callback) {
  AssetLoader::LoadAssetAsync(abName, "", [=](const scenix::Value& asset) {
    const auto* object = asset.As<scenix::Ref<scenix::Object>>();
    const auto* text =
        object == nullptr ? nullptr : dynamic_cast<scenix::TextAsset*>(object->Get());
    if (text != nullptr && !text->GetBytes().empty()) {
      Detach(WexelDataLoader::OnLoadAssetFinish(text->GetBytes(), isAotMeta, abName, callback));
      return;
    }
    Log::LogError("can not load metaName: " + abName);
    if (callback) callback();
  });
}

// Null for metadata.
LoadedAssembly Load(const Bytes& stored, bool isAotMeta, const std::string& name,
                    const std::string& key) {
  const uint64_t begun = Time::SteadyMilliseconds();
  const Bytes image = Aes::Decryptor(stored, key, Aes::IvOfName(name));
  const uint64_t decrypted = Time::SteadyMilliseconds();
  LoadedAssembly assembly;
  if (isAotMeta)
    CodeLoader::RegisterMetadata(image);
  else
    assembly = CodeLoader::LoadAssembly(image);
  Log::LogWarning(Format("{0}, isAotMeta:{1}, decryptorTime:{2}ms, loadTime:{3}ms", name, isAotMeta,
                         decrypted - begun, Time::SteadyMilliseconds() - decrypted));
  return assembly;
}

// The map belongs to the main thread, where scripts use it.
scenix::Routine KeepWhenLoaded(Task<> task, std::string name,
                               scenix::SharedRef<LoadedAssembly> loaded) {
  while (!task->IsCompleted()) co_await scenix::NextFrame();
  if (*loaded) WexelDataLoader::assemblies.Set(name, *loaded);
  co_await SyncScenixThread(task);
}

void ReportFailure(const std::string& abName, bool isAotMeta, const std::exception& error) {
  const std::string message = "load " + abName + " failed error:" + error.what();
  Log::LogError(message);
  Druv::Base::Analytics::TrackEvent(
      "load_launch_error", {{"launch_type", isAotMeta ? "load_meta_fail" : "load_data_fail"},
                            {"launch_error_msg", message}});
}

}  // namespace

void WexelDataLoader::LoadAotMetaAsync(const std::string& abName, const Callback& callback) {
  LoadFromBundle(abName, true, callback);
}

void WexelDataLoader::LoadAssemblyAsync(const std::string& abName, const Callback& callback) {
  LoadFromBundle(abName, false, callback);
}

Task<> WexelDataLoader::OnLoadAssetFinish(Bytes dataBytes, bool isAotMeta, std::string abName,
                                          Callback callback) {
  bool isLoaded = false;
  try {
    co_await LoadData(std::move(dataBytes), isAotMeta, abName);
    if (IsLoadTypesForLua && !isAotMeta) LoadTypesForLua(GetAssembly(abName));
    isLoaded = true;
  } catch (const std::exception& error) {
    ReportFailure(abName, isAotMeta, error);
  }
  if (callback) scenix::Guard(callback);
  if (isLoaded) AssetLoader::UnloadAssetBundle(abName, true);
}

Task<> WexelDataLoader::LoadData(Bytes dataBytes, bool isAotMeta, const std::string& dataName) {
  const Task<> task = LaunchTask<>::Create();
  const auto loaded = std::make_shared<LoadedAssembly>();
  AssetLoader::ms_Instance->StartRoutine(KeepWhenLoaded(task, dataName, loaded));
  const scenix::Delegate<void()> work = [stored = std::move(dataBytes), isAotMeta, dataName, loaded,
                                         key = Utils::AssetBundleEncryptKey()] {
    *loaded = Load(stored, isAotMeta, dataName, key);
  };
  Druv::Base::WorkerTasks::Run([task, work](std::stop_token) { RunForTask(*task, work); });
  return task;
}

void WexelDataLoader::LoadTypesForLua(const scenix::SharedRef<const scenix::Assembly>& assembly) {
  Log::LogWarning("LoadTypesForLua start");
  ShowTypesToScripts(*assembly, [](const std::exception& error) {
    Log::LogError(Format("LoadTypesForLua fail, {0}", error.what()));
  });
  Log::LogWarning("LoadTypesForLua complete");
}

scenix::SharedRef<const scenix::Assembly> WexelDataLoader::GetAssembly(const std::string& abName) {
  const LoadedAssembly* const found = assemblies.Find(abName);
  return found == nullptr ? nullptr : *found;
}

namespace {

const auto kLoader = scenix::Register<WexelDataLoader>()
                         .NoHotfix()
                         .Field<&WexelDataLoader::IsLoadTypesForLua>()
                         .Field<&WexelDataLoader::assemblies>()
                         .Method<&WexelDataLoader::LoadAotMetaAsync>()
                         .Method<&WexelDataLoader::LoadAssemblyAsync>()
                         .Method<&WexelDataLoader::OnLoadAssetFinish>()
                         .Method<&WexelDataLoader::LoadData>()
                         .Method<&WexelDataLoader::LoadTypesForLua>()
                         .Method<&WexelDataLoader::GetAssembly>();

}  // namespace

}  // namespace Launch
