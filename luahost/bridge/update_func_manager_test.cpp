/*
 * Follows one manager through two frames, a cleanup and its destruction, and checks which
 * subscribers ran and when a new instance is made.
 */
#include "luahost/bridge/update_func_manager.h"

#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/error.h"
#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/scene/scene_object.h"

namespace Wexel {
namespace {

using testing::ElementsAre;

TEST(UpdateFuncManager, SubscribersRunEachFrameUntilTheyLeave) {
  scenix::LogRecorder log;
  const auto manager = UpdateFuncManager::GetInstance();
  EXPECT_EQ(UpdateFuncManager::GetInstance(), manager);
  EXPECT_EQ(manager->GetName(), "UpdateFuncManager");

  std::vector<std::string> calls;
  // Captures itself by reference, so it can leave the event while that event is being raised.
  scenix::Delegate<void()> once = [&] {
    calls.push_back("once");
    manager->OnUpdateEvent.Remove(once);
  };
  const scenix::Delegate<void()> fails = [] { throw scenix::Error("broken"); };
  manager->OnUpdateEvent.Add(once);
  manager->OnUpdateEvent.Add(fails);
  manager->OnUpdateEvent.Add([&] { calls.push_back("after"); });
  manager->OnLateUpdateEvent.Add([&] { calls.push_back("late"); });
  // In this frame "once" runs and the failure ends the round before "after", while the late event
  // still runs. With the failing one removed, the second frame gives "after" and "late".
  scenix::FrameLoop::Step(0.01);
  manager->OnUpdateEvent.Remove(fails);
  scenix::FrameLoop::Step(0.01);
  EXPECT_THAT(calls, ElementsAre("once", "late", "after", "late"));
  EXPECT_THAT(log.Take(), ElementsAre(testing::HasSubstr("broken")));

  // A restart forgets it, and leaves its object alone.
  Druv::Base::StaticVariableCleanupManager::CleanupAll();
  EXPECT_TRUE(manager->OnUpdateEvent.Empty());
  const auto next = UpdateFuncManager::GetInstance();
  EXPECT_NE(next, manager);
  // The cleanup left the first object in the scene, so both have to be destroyed here.
  for (const auto& each : {manager, next}) DestroyImmediate(each->GetSceneObject());
  EXPECT_FALSE(next);
  const auto last = UpdateFuncManager::GetInstance();
  EXPECT_TRUE(last);
  DestroyImmediate(last->GetSceneObject());
}

}  // namespace
}  // namespace Wexel
