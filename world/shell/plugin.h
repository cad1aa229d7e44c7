#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/object/name_of.h"
#include "world/shell/module.h"
#include "world/shell/named_modules.h"

namespace Druv::Script {

// A module that the plugin manager knows by name, and that brings other modules with it.
class IPlugin : public Module {
 public:
  virtual std::string GetPluginName() = 0;
  virtual void Install() = 0;
  virtual void Uninstall() = 0;
};

// Passes every step on to its modules in the order of their adding; the frame's steps only to those
// that are initialised. It is initialised itself once all of them are. Held by shared_ptr.
class Plugin : public IPlugin {
 public:
  explicit Plugin(std::string name);

  std::string GetPluginName() override;
  void Install() override;
  void Uninstall() override;   // forgets the modules without shutting them down
  virtual void OnAddModule();  // where a plugin adds its modules

  // Throws Error for a name that any plugin has used; nothing is added then.
  void AddModule(const std::string& name, scenix::SharedRef<IModule> module);
  // Under the full name of the interface T.
  template <class T>
  void AddModule(std::shared_ptr<T> module) {
    AddModule(scenix::FullNameOf<T>(), std::move(module));
  }
  template <class T>
  void RemoveModule() {
    RemoveModule(scenix::FullNameOf<T>());
  }

  void BeforeInit() override;
  void Init() override;
  void AfterInit() override;
  void Update() override;
  void LateUpdate() override;
  void BeforeShut() override;
  void Shut() override;

 private:
  static const bool kSteps;

  void RemoveModule(const std::string& name);
  void OnModuleInitialized();

  std::string name_;
  NamedModules<IModule> modules_;
};

}  // namespace Druv::Script
