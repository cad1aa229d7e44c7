#pragma once

#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "engine/object/value.h"
#include "engine/scene/component.h"
#include "launch/launcher/launch_task.h"

namespace Launch {

class AssetMgrBase;
class LaunchUI;
class LaunchUpdateBase;
class SceneMgrBase;
class TrackBase;

// The first of the client's code that runs, in the launch scene: it shows the launch screen, has
// the hot-update code brought up to date and loaded, and goes on to the scene "update". It owns the
// launcher's services and stays for the life of the process; where `Ins` is absent, the client was
// started without it. Scripts can't replace the methods of the launcher's classes. Main thread.
class LaunchMgr : public scenix::Component {
 public:
  static inline scenix::Ref<LaunchMgr> Ins;

  scenix::SharedRef<AssetMgrBase>
      AssetMgr;  // this and Track are null on other platforms than Android
  scenix::SharedRef<LaunchUpdateBase> LaunchUpdate;
  scenix::SharedRef<SceneMgrBase> SceneMgr;
  scenix::Ref<Launch::LaunchUI> LaunchUI;
  scenix::SharedRef<TrackBase> Track;

  void Init();

  // The event "new_launch" of this type.
  void TrackLaunch(const char* launchType, const scenix::ValueMap& values = {});
  // A task that completes with a routine of this component.
  Task<> Run(scenix::Routine routine);
  Task<> WaitUntil(std::function<bool()> condition);  // tested at once, then once a frame

  void Start() override;
  void Update() override;

  // For scripts. A service that is replaced may still be waiting for something, so it is kept.
  template <class T, scenix::SharedRef<T> LaunchMgr::*Service>
  scenix::SharedRef<T> GetService() const {
    return this->*Service;
  }
  template <class T, scenix::SharedRef<T> LaunchMgr::*Service>
  void SetService(const scenix::SharedRef<T>& service) {
    service.Require();
    replaced_.push_back(std::exchange(this->*Service, service));
  }

 private:
  std::vector<scenix::SharedRef<void>> replaced_;
};

}  // namespace Launch
