#pragma once

#include <cstdint>

#include "engine/scene/scene_object.h"

namespace Druv::Script {

// Works a button as the player would. -1: whatever button it is; 2 and 3: press and release a press
// button; 4: release a state button. Scripts know it as Utility.ExecuteUIEvents.
void ExecuteUIEvents(scenix::Ref<scenix::SceneObject> go, int32_t nType);

}  // namespace Druv::Script
