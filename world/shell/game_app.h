#pragma once

#include <memory>

#include "engine/scene/component.h"
#include "world/shell/plugin_manager.h"

namespace Druv::Script {

// Brings the touch input module.
class CorePlugin : public Plugin {
 public:
  CorePlugin();
  void OnAddModule() override;
};

// Takes the plugin manager through its life: from this component's start, frame by frame, to its
// end or that of the application.
class GameApp : public scenix::Component {
 public:
  void Start() override;
  void Update() override;
  void LateUpdate() override;
  void OnDestroy() override;
  void OnApplicationQuit() override;

  // From the end of the initialisation until the application quits.
  bool CanUpdate() const noexcept { return mCanUpdate; }

 protected:
  virtual void OnAddPlugin();
  virtual void OnInitialized();
  virtual void OnAfterInitialized();

  scenix::SharedRef<IPluginManager> mPluginManager;

 private:
  static const bool kSteps;

  void Init();
  void OnPluginsInitialized();
  void ShutDown();

  bool mCanUpdate = false;
};

}  // namespace Druv::Script

namespace global {

// For the scripts' own modules.
class ClientPlugin : public Druv::Script::Plugin {
 public:
  ClientPlugin();
  void OnAddModule() override;
};

// The application of the world map's scene.
class ClientApp : public Druv::Script::GameApp {
 public:
  void OnApplicationQuit() override;

 protected:
  void OnAddPlugin() override;
};

}  // namespace global
