// Every hot-fix slot of the client's classes can be filled and emptied. A method that is refused
// belongs in a .cpp, or is marked SCENIX_REPLACEABLE; see engine/object/hotfix_slot.h.
#include <string>
#include <string_view>

#include <gtest/gtest.h>

#include "engine/lua/lua_env.h"
#include "engine/lua/lua_function.h"
#include "engine/object/class.h"
#include "engine/object/hotfix_slot.h"

namespace scenix {
namespace {

TEST(Slots, EveryOneCanBeFilledAndEmptied) {
  LuaEnv environment;
  // The class and the method arrive as the chunk's arguments. The slot is emptied again right
  // after it is filled, so `print` only has to be a function.
  const LuaFunction fillAndEmpty = environment.Load(R"(
    local class, method = ...
    hotfix(class, method, print)
    hotfix(class, method, nil))");
  int filled = 0;
  std::string refused;
  for (const Class* type : Class::All()) {
    for (const std::string_view method : HotfixSlot::GetNames(*type)) {
      if (HotfixSlot::Find(*type, method).empty()) continue;
      // A refusal is noted and the loop goes on, so that one run names all the refused methods
      // instead of the first alone.
      try {
        fillAndEmpty.Call(type, std::string(method));
        ++filled;
      } catch (const LuaError& error) {
        refused += error.what() + std::string("\n");
      }
    }
  }
  EXPECT_TRUE(refused.empty()) << refused;
  // Without this the test would also pass if the loops came across no slots at all, as nothing
  // would be refused then.
  EXPECT_GT(filled, 4000) << "slots aren't found";
}

TEST(Slots, AreThereForInheritedMethodsAndForWhatScriptsCannotCall) {
  LuaEnv environment;
  // Each dotted name is followed from `CS` one part at a time: "Druv.UI.ClickIsOverUI" goes
  // through `Druv` and `UI` to the class, while "PointIsOverUI" is found in `CS` directly.
  environment.Run(R"(
    for class, methods in pairs {
      ["Druv.UI.ClickIsOverUI"] = {"IsOverUI"},
      ["PointIsOverUI"] = {"IsOverUI"},
      ["Druv.Script.HtmlToRtf"] = {"pop_tag"},
      ["Druv.Script.Plugin"] = {"RemoveModule"},
      ["Vegetation.JobHandleManger"] = {"ExecuteJob", "RemoveJob", "CompleteJob"},
      ["GPUAnimationBaker.Engine.GpuAnimatorBehvLogic"] = {"GenRuntimeECSMaterial"},
      ["Scenix.Entities.PreUpdateBarrierSystem"] = {"OnCreate"},
      ["Scenix.Entities.LuaEntityCulling"] = {"OnCreate"},
      ["Scenix.Entities.LuaEntityTransformUpdate"] = {"OnCreate"},
    } do
      local found = CS
      for part in class:gmatch "[^.]+" do found = found[part] end
      for _, method in ipairs(methods) do
        hotfix(found, method, print)
        hotfix(found, method, nil)
      end
    end)");
}

}  // namespace
}  // namespace scenix
