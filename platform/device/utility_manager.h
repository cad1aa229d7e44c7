#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <unordered_map>

#include "engine/base/event.h"
#include "platform/device/fps_utility.h"

namespace global {

// What follows the application's life: the log file, a low frame rate in the background, and the
// sampling of the rate. It also switches components on and off by their class. There is one; a
// second removes itself. Its end closes the log file.
class UtilityManager : public scenix::Component {
 public:
  using Action = scenix::Delegate<void()>;
  using AnyComponent = scenix::Ref<scenix::Component>;

  struct ComponentInfo {
    AnyComponent component;

    void SetComponent(AnyComponent value);
    void SetEnabled(bool bEnabled);
  };
  struct ComponentSetInfo {
    std::map<AnyComponent, ComponentInfo> componentSet;
    bool bEnabled = true;
  };

  static scenix::Ref<UtilityManager> GetInstance();

  static void RegisterLowMemory(const Action& action);  // once, however often it is called
  static void UnregisterLowMemory(const Action& action);

  uint32_t GetCurrentFps() const;
  // Listeners are called whenever that has been measured anew.
  void RegisterFPSListener(const Action& handler);
  void UnRegisterFPSListener(const Action& handler);

  // A component belongs to the set of its very class, not to those of its bases.
  void AddComponent(AnyComponent component);
  void RemoveComponent(AnyComponent component);
  void EnableComponentType(const scenix::Class& type, bool bEnabled);
  // Whether a component that wants to be enabled may be.
  bool OnEnabledComponent(AnyComponent component, bool bEnabled) const;

  void Awake() override;
  void Start() override;
  void Update() override;
  void OnApplicationPause(bool paused) override;
  void OnApplicationFocus(bool focused) override;
  void OnDestroy() override;

  static inline scenix::Ref<UtilityManager> instance;
  const scenix::SharedRef<Utility::FPSUtility> fpsUtility = std::make_shared<Utility::FPSUtility>();
  uint32_t preFPSCount = 0;
  int32_t lastTargetFrameRate = 60;

 private:
  scenix::Event<> updateFPSChanged;
  std::unordered_map<const scenix::Class*, ComponentSetInfo> componentSet;
};

}  // namespace global
