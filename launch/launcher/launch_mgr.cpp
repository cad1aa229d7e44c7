#include "launch/launcher/launch_mgr.h"

#include "core/logging/log_debug.h"
#include "engine/device/device.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "launch/launcher/asset_mgr.h"
#include "launch/launcher/launch_ui.h"
#include "launch/launcher/launch_update.h"
#include "launch/launcher/log.h"
#include "launch/launcher/scene_mgr.h"
#include "launch/launcher/track.h"

namespace Launch {

using scenix::Routine;

namespace {

// The lines of the last runs are kept on the device, for players to send in.
void KeepLog() {
  Druv::Base::LogDebug& log = *Druv::Base::LogDebug::Instance();
  log.DeleteOldLogFiles();
  log.SetEnableLog(true, log.GetMaxCachedCount());
}

Routine RunToEnd(Routine routine, Task<> task) {
  std::exception_ptr failure;
  try {
    co_await std::move(routine);
  } catch (...) {
    failure = std::current_exception();
  }
  if (failure)
    task->SetException(failure);
  else
    task->SetResult();
}

Routine Watch(std::function<bool()> condition) {
  co_await scenix::Until(condition);
}

}  // namespace

void LaunchMgr::Start() {
  Log::LogWarning("LaunchInit start");
  Ins = this;
  GetSceneObject()->KeepAcrossScenes();
  Init();
  if (!AssetMgr) return;
  KeepLog();
  TrackLaunch("startup");
  StartRoutine(LaunchUI->ChangeBg([this] {
    AssetMgr->Init();
    Detach(LaunchUpdate->Init());
  }));
}

void LaunchMgr::Init() {
  LaunchUI = GetSceneObject()->GetComponent<Launch::LaunchUI>();
  LaunchUpdate = std::make_shared<LaunchUpdateBase>();
  SceneMgr = std::make_shared<SceneMgrBase>();
  const std::string& platform = scenix::Device::Profile().platform;
  if (platform != "Android") {
    Log::LogError(scenix::Format("not support current platform:{0}", platform));
    return;
  }
  Track = std::make_shared<TrackAndroid>();
  AssetMgr = std::make_shared<AssetMgrAndroid>();
}

void LaunchMgr::Update() {
  if (!AssetMgr) return;
  AssetMgr->Update();
  LaunchUpdate->Update();
}

void LaunchMgr::TrackLaunch(const char* launchType, const scenix::ValueMap& values) {
  if (!Track) return;
  scenix::ValueMap data{{"launch_type", launchType}};
  for (const auto& [key, value] : values) data.Set(key, value);
  Track->TrackEvent("new_launch", std::move(data));
}

Task<> LaunchMgr::Run(Routine routine) {
  const Task<> task = LaunchTask<>::Create();
  StartRoutine(RunToEnd(std::move(routine), task));
  return task;
}

Task<> LaunchMgr::WaitUntil(std::function<bool()> condition) {
  return Run(Watch(std::move(condition)));
}

namespace {

using Mgr = LaunchMgr;

const auto kLaunchMgr =
    scenix::Register<LaunchMgr, scenix::Component>()
        .NoHotfix()
        .Field<&Mgr::Ins>()
        .Property<&Mgr::GetService<AssetMgrBase, &Mgr::AssetMgr>,
                  &Mgr::SetService<AssetMgrBase, &Mgr::AssetMgr>>("AssetMgr")
        .Property<&Mgr::GetService<LaunchUpdateBase, &Mgr::LaunchUpdate>,
                  &Mgr::SetService<LaunchUpdateBase, &Mgr::LaunchUpdate>>("LaunchUpdate")
        .Property<&Mgr::GetService<SceneMgrBase, &Mgr::SceneMgr>,
                  &Mgr::SetService<SceneMgrBase, &Mgr::SceneMgr>>("SceneMgr")
        .Field<&Mgr::LaunchUI>()
        .Property<&Mgr::GetService<TrackBase, &Mgr::Track>,
                  &Mgr::SetService<TrackBase, &Mgr::Track>>("Track");

}  // namespace

}  // namespace Launch
