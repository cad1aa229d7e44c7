/*
 * Runs Lua scripts against the scene's C++ classes and the frame loop, from creating objects to
 * stopping routines. A script does its work and asserts in one Run, the C++ side steps the frame
 * loop, and a second Run looks at the outcome. What must outlast the first Run is therefore a
 * global of the script, not a local.
 */
#include <gtest/gtest.h>

#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/lua/lua_env.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

// Scripts work with scene objects as a script author would write it.
namespace scenix {
namespace {

class Lamp : public Component {
 public:
  // It counts before it waits, so the first blink falls into the call that starts the routine and
  // each later one into a frame.
  Routine Blink(int times) {
    for (; times > 0; --times) {
      ++blinks;
      co_await NextFrame();
    }
  }
  int blinks = 0;
};
// The registered name is how scripts reach the class: as CS.Test.Lamp, as the text "Test.Lamp", or
// by its last part in GetComponent.
const auto kLamp =
    Register<Lamp, Component>("Test.Lamp").Method<&Lamp::Blink>().Field<&Lamp::blinks>();

class SceneScriptsTest : public testing::Test {
 protected:
  // The frame loop is shared by the whole process, so it is cleared before the next test. The
  // environment still exists at this point, as members end after TearDown.
  void TearDown() override { FrameLoop::Reset(); }
  LuaEnv env_;
};

// The child's place in the world is its parent's plus its own: 10 + 1 = 11. The copy is made
// before the root is destroyed and must outlive it.
TEST_F(SceneScriptsTest, BuildMoveFindAndEndObjects) {
  env_.Run(R"lua(
    local SceneObject = CS.scenix.SceneObject
    root = SceneObject.Create("root")
    local child = SceneObject.Create("child")
    child.transform:SetParent(root.transform)
    child.transform.localPosition = CS.scenix.Vector3(1, 2, 3)
    root.transform.position = {10, 0, 0}
    assert(child.transform.position.x == 11)
    assert(child.transform.parent == root.transform and root.transform.childCount == 1)
    assert(SceneObject.Find("/root/child") == child and child.parent.name == "root")

    local lamp = child:AddComponent(CS.Test.Lamp)
    assert(lamp == child:GetComponent("Lamp") and lamp.sceneObject == child)
    assert(root:GetComponentInChildren(CS.Test.Lamp) == lamp)
    child:SetActive(false)
    assert(not lamp.isActiveAndEnabled and #root:GetComponentsInChildren(CS.Test.Lamp) == 0)
    local all = root:GetComponentsInChildren(CS.Test.Lamp, CS.scenix.Include.Inactive)
    assert(#all == 1 and all[1].name == "child")

    copy = SceneObject.Instantiate(root)
    assert(copy.name == "root(Clone)")
    CS.scenix.Object.Destroy(root)
    assert(not IsNull(copy))
  )lua");
  // The script's references to the root are checked after a frame has passed, when they must count
  // as null and refuse access to members.
  FrameLoop::Step(0.01);
  env_.Run("assert(IsNull(root)) assert(not pcall(function() return root.name end))");
}

// One blink at the start and one in the first step make 2. The step after Stop must not add a
// third, though 5 were asked for.
TEST_F(SceneScriptsTest, StartAndStopRoutines) {
  env_.Run(R"lua(
    lamp = CS.scenix.SceneObject.Create("lamp"):AddComponent("Test.Lamp")
    handle = lamp:StartRoutine(lamp:Blink(5))
    assert(lamp.blinks == 1 and handle.isRunning)
  )lua");
  FrameLoop::Step(0.01);
  env_.Run("handle:Stop() assert(lamp.blinks == 2 and not handle.isRunning)");
  FrameLoop::Step(0.01);
  env_.Run("assert(lamp.blinks == 2)");
}

}  // namespace
}  // namespace scenix
