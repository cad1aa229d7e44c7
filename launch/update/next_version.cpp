// A version that can't start gives way to the next one on the phone.
#include "assets/selection/old_res_version_manager.h"
#include "assets/versions/running_version.h"
#include "core/runtime/message_manager.h"
#include "engine/lua/static_undo.h"
#include "engine/object/class.h"
#include "engine/object/hotfix_slot.h"
#include "launch/update/game_restart.h"

namespace global {

using scenix::HotfixSlot;

namespace {

// What its scripts have begun to set up, and the script environment keeps.
void ForgetScripts() {
  Druv::Base::MessageManager::Clear();
  for (const scenix::Class* type : scenix::Class::All()) {
    for (const std::string_view method : HotfixSlot::GetNames(*type)) {
      for (HotfixSlot* slot : HotfixSlot::Find(*type, method)) slot->Empty();
    }
  }
}

bool StartOver(const std::string& reason) {
  if (!Druv::Base::OldResVersionManager::RejectVersion(reason)) return false;
  GameReStart::Instance()->StartOver(&ForgetScripts, &scenix::StaticUndo::TakeBack);
  return true;
}

const bool kInstalled = (Druv::Base::RunningVersion::handler = &StartOver, true);

}  // namespace

}  // namespace global
