#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "core/runtime/singleton.h"
#include "engine/base/event.h"
#include "platform/device/platform_types.h"

// The host of a web build: a browser, or an app that runs mini programs. On a phone nobody asks.
// Main thread.
namespace Druv::Script::WebGL {

struct WebSystemInfo {
  std::string system;
  std::string version;
  std::string platform;
  std::string model;
  std::string brand;
  std::string SDKVersion;
  double pixelRatio = 0;

  std::string ToString() const;
};

// A host that offers nothing. Those that do derive from it.
class BaseMiniSDK {
 public:
  using Action = scenix::Delegate<void()>;
  using Answer = scenix::Delegate<void(bool)>;
  using Failure = scenix::Delegate<void(int32_t code, const std::string& message)>;
  using Shown = scenix::Delegate<void(const std::string& result)>;

  static scenix::SharedRef<BaseMiniSDK> Build();

  explicit BaseMiniSDK(PlatformType type);
  virtual ~BaseMiniSDK() = default;

  virtual void InitSDK();
  virtual void InitSystemInfo();  // reads the flags off `systemInfo`
  virtual void OnAddListerEvent();
  virtual void OnRemoveListerEvent();
  virtual void OpenCustomerServiceConversation(int32_t type, const Answer& callback);  // no answer
  virtual void RestartMiniProgram(const Action& success);
  virtual void CheckScene(const Answer& success, const Action& complete, const Failure& fail,
                          int32_t sceneEnum);  // no answer

  // These two put their callback in the place of all listeners.
  void OnShow(const Shown& onShowCallback);
  void OnHide(const Action& onHideCallback);
  void OnShowCall(const std::string& result);
  void OnHideCall();

  bool IsInit() const;
  bool IsIOS() const;
  bool IsDevTools() const;
  bool IsPC() const;
  bool IsAndroid() const;
  bool IsRuntimeWebPlatform(PlatformType type) const;

  PlatformType platformType;
  scenix::SharedRef<WebSystemInfo> systemInfo = std::make_shared<WebSystemInfo>();
  scenix::EventOf<Shown> onShowAction;
  scenix::Event<> onHideAction;

 private:
  bool isInit = false;
  bool isIOS = false;
  bool isPC = false;
  bool isAndroid = false;
  bool isDevTools = false;
};

// A browser.
class WebSDK : public BaseMiniSDK {
 public:
  using BaseMiniSDK::BaseMiniSDK;
  void InitSystemInfo() override;
};

class WebGLSDKMgr : public Base::Singleton<WebGLSDKMgr> {
 public:
  void InitSDK();
  scenix::SharedRef<BaseMiniSDK> GetSDK() const;  // null before that

 private:
  scenix::SharedRef<BaseMiniSDK> sdk;
};

}  // namespace Druv::Script::WebGL
