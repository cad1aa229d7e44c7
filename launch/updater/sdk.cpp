/*
 * Looks the SDK up anew on each call from the main thread; a lookup that throws empties the slot,
 * so other threads don't go on receiving an earlier bridge.
 */
#include "launch/updater/sdk.h"

#include "engine/base/shared_slot.h"
#include "engine/frame/dispatcher.h"

namespace Launch {

std::shared_ptr<Kelvo::IKelvoSDK> FindSdk() {
  static auto& found = *new scenix::SharedSlot<Kelvo::IKelvoSDK>;  // workers may outlast statics
  if (scenix::Dispatcher::IsMainThread()) {
    try {
      found.Set(Kelvo::KelvoSDK::Instance());
    } catch (const std::exception&) {
      found.Set(nullptr);
    }
  }
  return found.Get();
}

}  // namespace Launch
