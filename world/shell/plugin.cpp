#include "world/shell/plugin.h"

#include <utility>

#include "world/shell/module_steps.h"
#include "world/shell/plugin_manager.h"

namespace Druv::Script {

Plugin::Plugin(std::string name) : name_(std::move(name)) {}

std::string Plugin::GetPluginName() {
  return name_;
}

void Plugin::Install() {
  OnAddModule();
}

void Plugin::Uninstall() {
  for (const auto& [name, module] : modules_.TakeAll()) GetPluginManager()->RemoveModule(name);
}

void Plugin::OnAddModule() {}

void Plugin::AddModule(const std::string& name, scenix::SharedRef<IModule> module) {
  GetPluginManager()->AddModule(name, module);
  modules_.Add(name, std::move(module));
}

void Plugin::RemoveModule(const std::string& name) {
  if (!modules_.Contains(name)) return;
  GetPluginManager()->RemoveModule(name);
  modules_.Remove(name);
}

void Plugin::Init() {
  if (modules_.Size() == 0) return OnInitialized();
  const auto counter = scenix::Bind<&Plugin::OnModuleInitialized>(
      std::static_pointer_cast<Plugin>(shared_from_this()));
  modules_.ForEach([&](IModule& module) {
    module.Init();  // first: a waiter that is there by then would be called twice
    module.WaitInitAsync(counter);
  });
}

void Plugin::OnModuleInitialized() {
  if (progress_.CountLoaded(modules_.Size())) OnInitialized();
}

void Plugin::Update() {
  modules_.ForEach([](IModule& module) {
    if (module.Initialized()) module.Update();
  });
}

void Plugin::LateUpdate() {
  modules_.ForEach([](IModule& module) {
    if (module.Initialized()) module.LateUpdate();
  });
}

void Plugin::BeforeInit() {
  modules_.ForEach(&IModule::BeforeInit);
}

void Plugin::AfterInit() {
  modules_.ForEach(&IModule::AfterInit);
}

void Plugin::BeforeShut() {
  modules_.ForEach(&IModule::BeforeShut);
}

void Plugin::Shut() {
  modules_.ForEach(&IModule::Shut);
}

namespace {

using AddByName = void (Plugin::*)(const std::string&, scenix::SharedRef<IModule>);

const auto kIPlugin = scenix::Register<IPlugin, Module>()
                          .NoHotfix()
                          .Method<&IPlugin::GetPluginName>()
                          .Method<&IPlugin::Install>()
                          .Method<&IPlugin::Uninstall>();

const auto kPlugin = WithModuleSteps(scenix::Register<Plugin, IPlugin>()
                                         .Constructor<std::string>()
                                         .Method<static_cast<AddByName>(&Plugin::AddModule)>()
                                         .Method<&Plugin::GetPluginName>()
                                         .Method<&Plugin::OnAddModule>()
                                         .Method<&Plugin::Install>()
                                         .Method<&Plugin::Uninstall>());

}  // namespace

const bool Plugin::kSteps =
    scenix::Extend<Plugin>()
        .Step<static_cast<void (Plugin::*)(const std::string&)>(&Plugin::RemoveModule)>();

}  // namespace Druv::Script
