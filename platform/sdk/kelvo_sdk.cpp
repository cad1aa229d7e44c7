/*
 * Keeps the process's one SDK bridge in a shared slot and starts it at first use. Instance makes
 * the bridge on the main thread, puts it in the slot and hands it to Start, which initializes the
 * SDK, reads the packaged settings, makes the component that delivers answers and sends a few user
 * properties. A failed start is logged and leaves the bridge in place. The frame loop's Reset
 * phase empties the slot, so a later use builds a new bridge.
 */
#include "platform/sdk/kelvo_sdk.h"

#include <exception>

#include "core/config/config_value.h"
#include "engine/base/log.h"
#include "engine/base/shared_slot.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "platform/sdk/kelvo_helper.h"
#include "platform/sdk/kelvo_sdk_android.h"

namespace Kelvo {

using scenix::FrameLoop;
using scenix::Log;
using scenix::Value;

namespace {

scenix::SharedSlot<IKelvoSDK> instance;

// The end of the frame loop is that of the process, as far as the game can tell.
void Forget() {
  instance.Set(nullptr);
  KelvoSDK::init = KelvoSDK::debug = false;
}

KelvoSDK::JsonInfo ReadJsonInfo() {
  const Value config = ReadPackagedObject("game_config");
  return {Druv::Base::ConvertToInt(config["CHANNEL_ID"]),
          Druv::Base::ConvertToBool(config["ENABLE_KELVO_DEBUG_MODE"])};
}

}  // namespace

scenix::SharedRef<IKelvoSDK> KelvoSDK::Instance() {
  if (auto present = instance.Get()) return present;
  if (!scenix::Dispatcher::IsMainThread())
    throw scenix::Error("only the main thread starts the SDK");
  // A constructor that throws leaves the slot empty, so the next call starts afresh.
  const auto made = std::make_shared<KelvoSDK_Android>();
  instance.Set(made);  // before its start, which may report failures through it
  try {
    Start(*made);
  } catch (const std::exception& error) {
    Log::Info("Kelvo Init Exception: {0}", error.what());
  }
  return made;
}

scenix::SharedRef<IKelvoSDK> KelvoSDK::Find() try {
  return scenix::Dispatcher::IsMainThread() ? Instance() : instance.Get();
} catch (const std::exception&) {
  return nullptr;
}

void KelvoSDK::Start(IKelvoSDK& sdk) {
  sdk.SetDebug(debug);
  // If Init throws, nothing is assigned and init keeps its value, which is false at first and
  // after Forget.
  init = sdk.Init();
  if (!init) return Log::Warning("KelvoSDK initialization failed");

  const JsonInfo info = ReadJsonInfo();
  debug = info.ENABLE_KELVO_DEBUG_MODE;
  // Answers need this component, so it exists before the first call that follows a successful
  // Init.
  KelvoHelper::CreateObject();
  sdk.UserSetOnce(scenix::WriteJson(scenix::ValueMap{{"first_pid", info.CHANNEL_ID},
                                                     {"first_pid_name", ""},
                                                     {"first_radid", sdk.GetRadid().value_or("")},
                                                     {"first_rsid", sdk.GetRsid().value_or("")}}));
}

bool KelvoSDK::IsEnable() {
  return true;
}

namespace {
const bool kEndsWithTheLoop = (FrameLoop::AddStep(FrameLoop::Phase::Reset, &Forget), true);
const auto kInterface = scenix::Register<IKelvoSDK>();
const auto kHolder = scenix::Register<KelvoSDK>()
                         .AnyThread()
                         .Property<&KelvoSDK::Instance>()
                         .Method<&KelvoSDK::IsEnable>();
}  // namespace

}  // namespace Kelvo
