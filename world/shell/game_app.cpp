#include "world/shell/game_app.h"

#include <utility>

#include "engine/object/register.h"
#include "world/input/input_manager.h"
#include "world/lod/client_utils.h"
#include "world/shell/core_utils.h"

namespace Druv::Script {

CorePlugin::CorePlugin() : Plugin("CorePlugin") {}

void CorePlugin::OnAddModule() {
  AddModule<IInputManager>(std::make_shared<InputManager>());
}

void GameApp::Start() {
  mPluginManager = PluginManager::Instance();
  OnAddPlugin();
  Init();
}

// A module can end the application from inside each of these steps. The copies keep the manager
// then.
void GameApp::Init() {
  if (const auto manager = mPluginManager) manager->BeforeInit();
  if (const auto manager = mPluginManager) manager->Init();
  if (const auto manager = mPluginManager) {
    manager->WaitInitAsync(scenix::Bind<&GameApp::OnPluginsInitialized>(scenix::Ref(this)));
  }
}

void GameApp::OnPluginsInitialized() {
  if (!mPluginManager) return;  // a module reported after the shut-down
  OnInitialized();
  if (const auto manager = mPluginManager) manager->AfterInit();
  if (!mPluginManager) return;
  OnAfterInitialized();
  mCanUpdate = true;
}

void GameApp::Update() {
  if (const auto manager = mPluginManager) manager->Update();
}

void GameApp::LateUpdate() {
  if (const auto manager = mPluginManager) manager->LateUpdate();
}

void GameApp::OnDestroy() {
  ShutDown();
}

void GameApp::OnApplicationQuit() {
  ShutDown();
  mCanUpdate = false;
}

void GameApp::ShutDown() {
  const auto manager = std::exchange(mPluginManager, nullptr);
  if (!manager) return;
  manager->BeforeShut();
  manager->Shut();
  CoreUtils::ClearCore();
}

void GameApp::OnAddPlugin() {
  PluginManager::Instance()->Registered(std::make_shared<CorePlugin>());
}

void GameApp::OnInitialized() {}
void GameApp::OnAfterInitialized() {}

namespace {
const auto kCorePlugin = scenix::Register<CorePlugin, Plugin>().Method<&CorePlugin::OnAddModule>();
const auto kApp = scenix::Register<GameApp, scenix::Component>();
}  // namespace

const bool GameApp::kSteps = scenix::Extend<GameApp>()
                                 .Step<&GameApp::OnAddPlugin>()
                                 .Step<&GameApp::OnInitialized>()
                                 .Step<&GameApp::OnAfterInitialized>()
                                 .Step<&GameApp::Init>();

}  // namespace Druv::Script

namespace global {

ClientPlugin::ClientPlugin() : Plugin("ClientPlugin") {}

void ClientPlugin::OnAddModule() {}

void ClientApp::OnAddPlugin() {
  mPluginManager->Registered(std::make_shared<Druv::Script::CorePlugin>());
}

void ClientApp::OnApplicationQuit() {
  GameApp::OnApplicationQuit();
  Druv::Script::ClientUtils::ClearCore();
}

namespace {
const auto kPlugin =
    scenix::Register<ClientPlugin, Druv::Script::Plugin>().Method<&ClientPlugin::OnAddModule>();
const auto kApp = scenix::Register<ClientApp, Druv::Script::GameApp>();
}  // namespace

}  // namespace global
