#include "world/shell/module.h"

#include "engine/object/register.h"
#include "world/shell/module_steps.h"
#include "world/shell/plugin_manager.h"

namespace Druv::Script {

void InitProgress::Complete() {
  isComplete_ = true;
  waiting_();
}

void InitProgress::Wait(const scenix::Delegate<void()>& complete) {
  waiting_.Add(complete);
  if (isComplete_ && complete) complete();
}

Module::Module() : pluginManager_(PluginManager::Instance()) {}

bool Module::Initialized() {
  return progress_.IsComplete();
}

void Module::Init() {
  OnInitialized();
}

void Module::WaitInitAsync(scenix::Delegate<void()> complete) {
  progress_.Wait(complete);
}

void Module::OnInitialized() {
  progress_.Complete();
}

void Module::Shut() {
  progress_.Undo();
}

void Module::BeforeInit() {}
void Module::AfterInit() {}
void Module::Update() {}
void Module::LateUpdate() {}
void Module::BeforeShut() {}

scenix::SharedRef<IPluginManager> Module::GetPluginManager() const {
  if (auto manager = pluginManager_.lock()) return manager;
  throw scenix::NullReference("the plugin manager of this module has been shut down");
}

namespace {
const auto kIModule = WithModuleSteps(scenix::Register<IModule>().NoHotfix());
const auto kModule = WithModuleSteps(scenix::Register<Module, IModule>());
}  // namespace

const bool Module::kSteps = scenix::Extend<Module>().Step<&Module::OnInitialized>();

}  // namespace Druv::Script
