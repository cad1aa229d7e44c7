#pragma once

#include <memory>
#include <string>

#include "engine/base/bytes.h"
#include "engine/base/event.h"
#include "engine/scene/component.h"
#include "luahost/object_manager.h"

namespace Druv::Script {

// Drives the scripts: their frame functions, the script objects, the back key, and the
// application's pause and focus. A scene owns it. Main thread, but for Decryptor.
class MainLoop : public scenix::Component {
 public:
  using ApplicationPauseHandler = scenix::Delegate<void(bool pauseStatus)>;
  using ApplicationFocusHandler = scenix::Delegate<void(bool forcusStatus)>;

  void RegisterApplicationPauseHandler(const ApplicationPauseHandler& handler);
  void UnRegisterApplicationPauseHandler(const ApplicationPauseHandler& handler);
  void RegisterApplicationFocusHandler(const ApplicationFocusHandler& handler);
  void UnRegisterApplicationFocusHandler(const ApplicationFocusHandler& handler);

  // Opens a protected bundle. Any thread. Throws Error for a wrong name or damaged content.
  static scenix::Bytes Decryptor(const scenix::Bytes& content, const std::string& assetBundleName);

  static inline scenix::Ref<MainLoop> Instance;
  static inline scenix::EventOf<ApplicationPauseHandler> OnApplicationPauseHandler;
  static inline scenix::EventOf<ApplicationFocusHandler> OnApplicationFocusHandler;

  void Awake() override;
  void FixedUpdate() override;
  void Update() override;
  void LateUpdate() override;
  void OnDisable() override;
  void OnDestroy() override;
  void OnApplicationPause(bool pauseStatus) override;
  void OnApplicationFocus(bool isForcus) override;

 private:
  scenix::Routine EndOfFrames();
  void CheckBackKey();

  scenix::SharedRef<ObjectManager> m_ObjectManager;
  double m_LastUpdateTime = 0;
  double startUpdateTime = 0;  // when the previous late update ended
  double lastEscape = -1;
};

}  // namespace Druv::Script
