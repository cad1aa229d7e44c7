#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "world/shell/plugin.h"

namespace Druv::Script {

// Knows the application's plugins, and the modules of all of them, by name. Main thread.
class IPluginManager : public IModule {
 public:
  // Null when there is none.
  virtual scenix::SharedRef<IModule> FindModule(const std::string& strModuleName) = 0;
  // The one under the full name of the interface T. Throws Error when that is no T.
  template <class T>
  scenix::SharedRef<T> FindModule() {
    const std::string name = scenix::FullNameOf<T>();
    const scenix::SharedRef<IModule> module = FindModule(name);
    auto typed = std::dynamic_pointer_cast<T>(module);
    if (module && !typed) throw scenix::Error("the module under this name is no " + name);
    return typed;
  }

  // Registered and AddModule throw Error for a name that is taken.
  virtual void Registered(scenix::SharedRef<IPlugin> plugin) = 0;
  virtual void UnRegistered(scenix::SharedRef<IPlugin> plugin) = 0;
  virtual void AddModule(const std::string& strModuleName, scenix::SharedRef<IModule> pModule) = 0;
  virtual void RemoveModule(const std::string& strModuleName) = 0;
  template <class T>
  void RemoveModule() {
    RemoveModule(scenix::FullNameOf<T>());
  }

  // The local wall clock at Init and at the last Update, in milliseconds since year 1 began.
  virtual int64_t GetInitTime() = 0;
  virtual int64_t GetNowTime() = 0;
};

// Passes every step on to the plugins in the order of their registration.
class PluginManager : public IPluginManager, public std::enable_shared_from_this<PluginManager> {
 public:
  // Made at the first use, and again at the first after Shut.
  static scenix::SharedRef<IPluginManager> Instance();

  bool Initialized() override;
  void BeforeInit() override;
  void Init() override;
  void WaitInitAsync(scenix::Delegate<void()> complete) override;
  void AfterInit() override;
  void Update() override;
  void LateUpdate() override;
  void BeforeShut() override;
  void Shut() override;

  scenix::SharedRef<IModule> FindModule(const std::string& strModuleName) override;
  void Registered(scenix::SharedRef<IPlugin> plugin) override;
  void UnRegistered(scenix::SharedRef<IPlugin> plugin) override;
  void AddModule(const std::string& strModuleName, scenix::SharedRef<IModule> pModule) override;
  void RemoveModule(const std::string& strModuleName) override;
  int64_t GetInitTime() override;
  int64_t GetNowTime() override;

 private:
  void OnPluginInitialized();

  InitProgress progress_;
  int64_t initTime_ = 0;
  int64_t nowTime_ = 0;
  NamedModules<IPlugin> plugins_;
  NamedModules<IModule> modules_;
};

}  // namespace Druv::Script
