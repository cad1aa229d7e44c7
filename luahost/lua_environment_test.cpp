/*
 * Follows the shared environment through the lives of three components: a duplicate gives way, no
 * environment is made after the only component has ended, and one that exists survives the end of
 * its component. The static state is reset in between and at the end, so other tests start without
 * it.
 */
#include "luahost/lua_environment.h"

#include <gmock/gmock.h>

#include "engine/base/error.h"
#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/scene/scene_object.h"
#include "luahost/lua_manager.h"

namespace Druv::Script {
namespace {

TEST(LuaEnvironment, BelongsToTheFirstComponentAndEndsNeverOnceItIsMade) {
  scenix::LogRecorder log;
  const auto add = [](const char* name) {
    return scenix::SceneObject::Create(name)->AddComponent<LuaEnvironment>();
  };
  const auto first = add("first");
  const auto second = add("second");
  // The duplicate is only marked for destruction in Awake; the step carries that out, and the
  // reference then tests as empty.
  scenix::FrameLoop::Step(0);
  EXPECT_FALSE(second);
  EXPECT_EQ(LuaEnvironment::GetInstance(), first);
  EXPECT_THAT(log.Take(), testing::ElementsAre("Error: 已经存在LuaEnvironment组件，节点名:first"));

  // Asking for the memory does not create an environment. If it did, the exception expected below
  // would not come.
  EXPECT_EQ(LuaManager::GetLuaMemory(), 0);
  DestroyImmediate(first);
  EXPECT_THROW(LuaEnvironment::LuaEnv(), scenix::Error);

  LuaEnvironment::Reset();
  scenix::LuaEnv* const made = LuaEnvironment::LuaEnv();
  DestroyImmediate(add("third"));
  EXPECT_EQ(LuaEnvironment::LuaEnv(), made);
  EXPECT_GT(LuaManager::GetLuaMemory(), 0);
  LuaEnvironment::Reset();
  scenix::FrameLoop::Reset();
}

}  // namespace
}  // namespace Druv::Script
