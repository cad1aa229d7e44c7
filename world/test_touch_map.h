#pragma once

#include "world/input/input_handler.h"
#include "world/input/input_manager.h"
#include "world/shell/core_utils.h"
#include "world/shell/game_app.h"
#include "world/test_map.h"

namespace Druv::Script {

// The map with the application's shell and an input background. Scripts also have `input`.
class TouchMapTest : public scenix::MapTest {
 protected:
  TouchMapTest() {
    PluginManager::Instance()->Shut();
    AddImage("InputBg", {0, 0, 401, 401})->AddComponent<InputHandler>();
    Make<global::ClientApp>();
    Step();
    input = CoreUtils::GetInputManager();
    Give("input", input);
  }

  static void MoveBoth(const scenix::Vector2& first, const scenix::Vector2& second) {
    scenix::Input::MoveTouch(0, first);
    MoveTo(second, 1);
  }

  scenix::SharedRef<IInputManager> input;
};

}  // namespace Druv::Script
