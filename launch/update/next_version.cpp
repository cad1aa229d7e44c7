// A version that can't start gives way to the next one on the phone.
#include "assets/selection/old_res_version_manager.h"
#include "assets/versions/running_version.h"
#include "core/runtime/message_manager.h"
#include "launch/update/game_restart.h"

namespace global {

namespace {

bool StartOver(const std::string& reason) {
  if (!Druv::Base::OldResVersionManager::RejectVersion(reason)) return false;
  const scenix::Delegate<void()> forget = &Druv::Base::MessageManager::Clear;
  GameReStart::Instance()->ExecuteCallbacks(forget);
  return true;
}

const bool kInstalled = (Druv::Base::RunningVersion::handler = &StartOver, true);

}  // namespace

}  // namespace global
