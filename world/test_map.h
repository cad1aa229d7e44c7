#pragma once

#include <string_view>

#include "engine/draw/camera.h"
#include "engine/lua/lua_env.h"
#include "engine/math/test_near.h"
#include "engine/ui/test_screen.h"

namespace scenix {

// A screen of 400 by 400 pixels whose main camera looks straight down on the origin from a height
// of 100, and sees from -100 to 100 along x and z: two pixels for a unit. Scripts have
//   camera               that one
//   Step(frames)         of 20 ms each; one without a count
//   Array(size, {...})   a table to pin, filled up with zeros
//   Queue(array)         the entries of a result queue as text: "1 2 65"
//   Near(a, b), At(vector, x, y, z), Same(a, b)   which raise an error when it isn't so
class MapTest : public ScreenTest {
 protected:
  MapTest() {
    const auto object = SceneObject::Create("Camera");
    object->SetTag("MainCamera");
    object->GetTransform()->SetPosition({0, 100, 0});
    object->GetTransform()->SetEulerAngles({90, 0, 0});
    camera = object->AddComponent<Camera>();
    camera->fieldOfView = 90;
    Give("camera", camera);
    Give("Step", Delegate<void(std::optional<int>)>(
                     [](std::optional<int> frames) { Step(frames.value_or(1)); }));
    Run(R"(
      local step = Step
      function Step(frames) step(frames) end
      function Array(size, values)
        local array = require "table.new"(size, 0)
        for i = 1, size do array[i] = values and values[i] or 0 end
        return array
      end
      function Queue(array) return table.concat(array, " ", 2, array[1] + 1) end
      function Same(a, b)
        if a ~= b then error(tostring(a) .. " is not " .. tostring(b), 2) end
      end
      function Near(a, b)
        if not (math.abs(a - b) < 2e-3) then error(a .. " is not near " .. b, 2) end
      end
      function At(v, x, y, z)
        if not (math.abs(v.x - x) + math.abs(v.y - y) + math.abs(z and v.z - z or 0) < 5e-3) then
          error(tostring(v) .. " is not at " .. x .. ", " .. y .. ", " .. tostring(z), 2)
        end
      end)");
  }

  template <class T>
  static Ref<T> Make(std::string_view name = "object") {
    return SceneObject::Create(name)->AddComponent<T>();
  }
  template <class T>
  void Give(std::string_view name, const T& value) {
    scripts->GetGlobals().Set(name, value);
  }
  void Run(std::string_view chunk) { scripts->Run(chunk); }

  // Whether the log has had exactly one line since the last look, which holds this text.
  testing::AssertionResult Logged(std::string_view text) {
    const std::vector<std::string> lines = log.Take();
    if (lines.size() == 1 && lines[0].find(text) != std::string::npos) {
      return testing::AssertionSuccess();
    }
    return testing::AssertionFailure() << "the log has " << testing::PrintToString(lines);
  }

  std::unique_ptr<LuaEnv> scripts = std::make_unique<LuaEnv>();
  Ref<Camera> camera;
};

}  // namespace scenix
