/*
 * Runs the scripts and the script objects from the engine's frame callbacks. In a physics step,
 * frame or late frame the scripts' own function goes first and the matching list of ObjectManager
 * after it, unless that function has disabled this component. Awake prepares the key, the object
 * manager and the pool, and starts the routine that calls the scripts at the end of frames. Pause
 * and focus go out through static events.
 */
#include "luahost/main_loop.h"

#include <exception>
#include <mutex>
#include <utility>

#include "assets/bundles/encrypt_resource_worker.h"
#include "core/config/game_config.h"
#include "core/crypto/aes.h"
#include "core/crypto/algorithm_utils.h"
#include "engine/base/log.h"
#include "engine/device/input.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "luahost/lua_manager.h"
#include "pools/game_object_pool.h"
#include "pools/io_system_loader.h"

namespace Druv::Script {

using Common::Aes;
using Common::AlgorithmUtils;
using scenix::Time;

namespace {

// Made on the main thread from the shipped configuration, used by the worker that reads bundles.
std::mutex keyLock;
std::string AssetBundleEncryptKey;

// Calls a frame function of the scripts, if they run and have it.
template <class Function, class... A>
void CallScript(Function LuaManager::*function, A... arguments) {
  LuaManager* const manager = LuaManager::Instance.Get();
  if (manager != nullptr && manager->*function) (manager->*function)(arguments...);
}

}  // namespace

scenix::Bytes MainLoop::Decryptor(const scenix::Bytes& content,
                                  const std::string& assetBundleName) {
  std::string key;
  {
    // The lock covers only the copy, so a long decryption on a worker doesn't hold up Awake. The
    // initialization vector comes from the bundle's name, so the content must be opened under the
    // name it was made for.
    std::lock_guard lock(keyLock);
    key = AssetBundleEncryptKey;
  }
  return Aes::Decryptor(content, key, Aes::IvOfName(assetBundleName));
}

void MainLoop::Awake() {
  Instance = this;
  m_ObjectManager = std::make_shared<ObjectManager>();
  {
    const auto phrase = Base::GameConfig::TryGetString("RESOURCE_PASS_PHRASE").value_or("");
    std::lock_guard lock(keyLock);
    AssetBundleEncryptKey = AlgorithmUtils::HashUtf8MD5(phrase);
  }
  // Set after the key, so that a worker that calls Decryptor through it finds the key in place.
  Base::EncryptResourceWorker::SetDecryptor(&MainLoop::Decryptor);
  Base::GameObjectPool::Initialize();
  // Without this the first delta would reach back to the start of the clock.
  m_LastUpdateTime = Time::SinceStartup();
  StartRoutine(EndOfFrames());
}

void MainLoop::FixedUpdate() {
  CallScript(&LuaManager::FixedUpdateFunc, Time::FixedDelta());
  if (!IsActiveAndEnabled()) return;  // the script has restarted the game
  m_ObjectManager->FixedUpdate(Time::FixedDelta());
  Base::IOSystem_Loader::Instance()->InitCheckLoader();
}

void MainLoop::Update() {
  const double now = Time::SinceStartup();
  // Noted at once: a script that fails must not make the next frame count this one again.
  const double spent = now - std::exchange(m_LastUpdateTime, now);
  // Real time, scaled: 0.25 s at scale 2 gives 0.5. At scale 0 the scripts are still called, with
  // 0.
  const auto delta = static_cast<float>(spent * Time::GetScale());
  CallScript(&LuaManager::UpdateFunc, delta);
  if (!IsActiveAndEnabled()) return;
  m_ObjectManager->Update(delta);
  CheckBackKey();
}

void MainLoop::CheckBackKey() {
  if (!scenix::Input::WasKeyPressed(scenix::Input::kBackKey)) return;
  const double now = Time::SinceStartup();
  // lastEscape starts below 0, so the first press is never a second one. Second presses are noted
  // too: presses at 1.0, 1.3 and 1.6 s give first, second, second. A gap of exactly 0.5 s makes a
  // first press again.
  const bool isSecond = lastEscape >= 0 && now - lastEscape < 0.5;
  lastEscape = now;
  CallScript(&LuaManager::ClickBackBtn, isSecond);
}

void MainLoop::LateUpdate() {
  CallScript(&LuaManager::LateUpdateFunc);
  if (!IsActiveAndEnabled()) return;
  m_ObjectManager->LateUpdate();
  // Hands over the time noted by the previous late update, or 0 in the first, so the new time may
  // be noted only after this call.
  CallScript(&LuaManager::UpdateOnDemandFunc, static_cast<float>(startUpdateTime));
  startUpdateTime = Time::SinceStartup();
}

scenix::Routine MainLoop::EndOfFrames() {
  const scenix::EndOfFrame end;
  for (;;) {
    co_await end;
    // Caught inside the loop, because an error that left the coroutine would end it and no later
    // frame would reach OnEndOfFrameFunc.
    try {
      CallScript(&LuaManager::OnEndOfFrameFunc);
    } catch (const std::exception& error) {
      scenix::Log::Exception(error, this);
    }
  }
}

// A script object may have restarted the game.
void MainLoop::OnDisable() {
  // Keeps the objects behind the current one from being called. Outside a round it has no effect,
  // since the next round clears the mark.
  m_ObjectManager->CutRound();
}

void MainLoop::OnDestroy() {
  m_ObjectManager->Destroy();
  Base::GameObjectPool::Destroy();
  StopAllRoutines();
}

// The events are static, so a handler can outlive this component and stays until it is removed.
void MainLoop::RegisterApplicationPauseHandler(const ApplicationPauseHandler& handler) {
  OnApplicationPauseHandler.Add(handler);
}
void MainLoop::UnRegisterApplicationPauseHandler(const ApplicationPauseHandler& handler) {
  OnApplicationPauseHandler.Remove(handler);
}
void MainLoop::RegisterApplicationFocusHandler(const ApplicationFocusHandler& handler) {
  OnApplicationFocusHandler.Add(handler);
}
void MainLoop::UnRegisterApplicationFocusHandler(const ApplicationFocusHandler& handler) {
  OnApplicationFocusHandler.Remove(handler);
}
void MainLoop::OnApplicationPause(bool pauseStatus) {
  OnApplicationPauseHandler.RaiseToCaller(pauseStatus);
}
void MainLoop::OnApplicationFocus(bool isForcus) {
  OnApplicationFocusHandler.RaiseToCaller(isForcus);
}

namespace {
const auto kMainLoop = scenix::Register<MainLoop, scenix::Component>()
                           .Field<&MainLoop::Instance>()
                           .Field<&MainLoop::OnApplicationPauseHandler>()
                           .Field<&MainLoop::OnApplicationFocusHandler>()
                           .Method<&MainLoop::RegisterApplicationPauseHandler>()
                           .Method<&MainLoop::UnRegisterApplicationPauseHandler>()
                           .Method<&MainLoop::RegisterApplicationFocusHandler>()
                           .Method<&MainLoop::UnRegisterApplicationFocusHandler>()
                           .Method<&MainLoop::Decryptor>()
                           .Method<&MainLoop::OnApplicationPause>()
                           .Method<&MainLoop::OnApplicationFocus>();
}  // namespace

}  // namespace Druv::Script
