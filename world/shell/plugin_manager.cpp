#include "world/shell/plugin_manager.h"

#include <ctime>
#include <utility>

#include "engine/frame/time.h"
#include "world/shell/module_steps.h"

namespace Druv::Script {

namespace {

scenix::SharedRef<IPluginManager> instance;

int64_t LocalMilliseconds() {
  constexpr int64_t kTicksPerMillisecond = 10'000;
  const time_t now = scenix::Time::UnixSeconds();
  tm local{};
  localtime_r(&now, &local);
  return scenix::Time::UtcTicks() / kTicksPerMillisecond + local.tm_gmtoff * 1000;
}

IPlugin& Present(const scenix::SharedRef<IPlugin>& plugin) {
  if (!plugin) throw scenix::NullReference("no plugin was given");
  return *plugin;
}

}  // namespace

scenix::SharedRef<IPluginManager> PluginManager::Instance() {
  if (!instance) instance = std::make_shared<PluginManager>();
  return instance;
}

bool PluginManager::Initialized() {
  return progress_.IsComplete();
}

void PluginManager::BeforeInit() {
  plugins_.ForEach(&IModule::BeforeInit);
}

void PluginManager::Init() {
  initTime_ = LocalMilliseconds();
  if (plugins_.Size() == 0) return progress_.Complete();
  const auto counter = scenix::Bind<&PluginManager::OnPluginInitialized>(shared_from_this());
  plugins_.ForEach([&](IPlugin& plugin) {
    plugin.Init();
    plugin.WaitInitAsync(counter);
  });
}

void PluginManager::OnPluginInitialized() {
  if (progress_.CountLoaded(plugins_.Size())) progress_.Complete();
}

void PluginManager::WaitInitAsync(scenix::Delegate<void()> complete) {
  progress_.Wait(complete);
}

void PluginManager::AfterInit() {
  plugins_.ForEach(&IModule::AfterInit);
}

void PluginManager::Update() {
  nowTime_ = LocalMilliseconds();
  plugins_.ForEach(&IModule::Update);
}

void PluginManager::LateUpdate() {
  plugins_.ForEach(&IModule::LateUpdate);
}

void PluginManager::BeforeShut() {
  plugins_.ForEach(&IModule::BeforeShut);
}

void PluginManager::Shut() {
  plugins_.ForEach(&IModule::Shut);
  plugins_ = {};
  modules_ = {};
  instance = nullptr;
}

scenix::SharedRef<IModule> PluginManager::FindModule(const std::string& strModuleName) {
  return modules_.Find(strModuleName);
}

void PluginManager::Registered(scenix::SharedRef<IPlugin> plugin) {
  plugins_.Add(Present(plugin).GetPluginName(), plugin);
  plugin->Install();
}

void PluginManager::UnRegistered(scenix::SharedRef<IPlugin> plugin) {
  plugins_.Remove(Present(plugin).GetPluginName());
  plugin->Uninstall();
}

void PluginManager::AddModule(const std::string& strModuleName,
                              scenix::SharedRef<IModule> pModule) {
  modules_.Add(strModuleName, std::move(pModule));
}

void PluginManager::RemoveModule(const std::string& strModuleName) {
  modules_.Remove(strModuleName);
}

int64_t PluginManager::GetInitTime() {
  return initTime_;
}

int64_t PluginManager::GetNowTime() {
  return nowTime_;
}

namespace {

template <class T, class Base>
scenix::Registration<T, Base> WithRegistry(scenix::Registration<T, Base>&& registration) {
  using Find = scenix::SharedRef<IModule> (T::*)(const std::string&);
  using Remove = void (T::*)(const std::string&);
  return std::move(registration)
      .template Method<static_cast<Find>(&T::FindModule)>()
      .template Method<&T::Registered>()
      .template Method<&T::UnRegistered>()
      .template Method<&T::AddModule>()
      .template Method<static_cast<Remove>(&T::RemoveModule)>()
      .template Method<&T::GetInitTime>()
      .template Method<&T::GetNowTime>();
}

const auto kIPluginManager = WithRegistry(scenix::Register<IPluginManager, IModule>().NoHotfix());
const auto kManager = WithModuleSteps(WithRegistry(
    scenix::Register<PluginManager, IPluginManager>().Method<&PluginManager::Instance>()));

}  // namespace

}  // namespace Druv::Script
