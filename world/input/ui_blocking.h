#pragma once

#include <string>
#include <vector>

#include "engine/scene/scene_object.h"

namespace Druv::Script {

// What the user interface does to a pointer that hasn't just reached the input background.
struct UIBlocking {
  bool blocksMap = false;
  bool spoilsTap = false;  // a release here is no tap of the map
};

// Goes by the selected object, and without one by what is drawn under the pointer. Objects whose
// names begin with "BLOCK_UI_ONLY" let the pointer through where nothing else is.
UIBlocking FindUIBlocking(const std::vector<std::string>& ignoredPanels);

// Front-most first.
std::vector<scenix::Ref<scenix::SceneObject>> UIUnderPointer();

class EventListenerHepler {
 public:
  // Whether the pointer is on anything of the user interface but the input background.
  static bool IsRayCastUI();
};

}  // namespace Druv::Script
