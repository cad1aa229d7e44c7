/*
 * Drives objects by hand, mostly through an ObjectManager, and checks which functions are called,
 * in what order, and how many objects the manager still counts. A call of the manager's Update
 * stands for one frame, so the loops decide how much time passes. Many of the functions change
 * their own object, other objects or the manager in the middle of a round.
 */
#include "luahost/base_object.h"

#include <memory>
#include <vector>

#include <gmock/gmock.h>

#include "engine/base/error.h"
#include "engine/lua/lua_env.h"
#include "luahost/object_manager.h"

namespace Druv::Script {
namespace {

using testing::ElementsAre;

class BaseObjects : public testing::Test {
 protected:
  ObjectManager manager;
  const scenix::SharedRef<BaseObject> object = std::make_shared<BaseObject>();
};

TEST_F(BaseObjects, TimersAnswerWhenTheyAreDueAgain) {
  std::vector<float> calls;
  object->AddTimer(1, [&](float spent) {
    calls.push_back(spent);
    // The call is already counted: the first sees size 1 and asks for 0.5 s more, the second sees
    // 2 and ends the timer.
    return calls.size() < 2 ? 0.5f : -1.0f;
  });
  // 0.25 is exact in binary, so the times compare exactly: due at 1 s and 1.5 s, then six frames
  // without a call.
  for (int i = 0; i < 12; ++i) manager.Update(0.25f);
  EXPECT_THAT(calls, ElementsAre(1.0f, 0.5f));
  manager.Update(0);
  EXPECT_EQ(ObjectManager::RunCount(), 0) << "an idle object is no longer called";
}

TEST_F(BaseObjects, TimersKeepTimeAfterAMonth) {
  constexpr float kFrame = 1.0f / 30;
  object->SetUpdateTimer([](float) {});
  // At 2,592,000 s neighbouring floats are 0.25 apart, so a float clock would lose a frame of 1/30
  // s.
  object->Update(30 * 24 * 3600);
  int frames = 0;
  std::vector<int> calls;
  object->AddTimer(1, [&](float spent) {
    EXPECT_NEAR(spent, 1, 1.5f * kFrame);
    calls.push_back(frames);
    return 1.0f;
  });
  while (++frames < 100) object->Update(kFrame);
  // Each round may come a frame late through rounding, and the delays add up. Frame 99 is the
  // last, before a fourth call.
  EXPECT_THAT(calls, ElementsAre(testing::AnyOf(30, 31), testing::AnyOf(60, 61, 62),
                                 testing::AnyOf(90, 91, 92, 93)));
}

TEST_F(BaseObjects, TimersMayAddAndRemoveTimersWhileTheyRun) {
  int removed = 0;
  int added = 0;
  int32_t victim = 0;
  object->AddTimer(0, [&](float) {
    object->RemoveTimer(victim);
    // Timers lie in a vector, which this many additions can make reallocate while the callback
    // still runs.
    for (int i = 0; i < 100; ++i) {
      object->AddTimer(0, [&](float) {
        ++added;
        return -1.0f;
      });
    }
    return -1.0f;
  });
  // The id exists only now, so the first timer reads it through a reference. Both are due in the
  // same frame.
  victim = object->AddTimer(0, [&](float) {
    ++removed;
    return 0.0f;
  });
  for (int i = 0; i < 4; ++i) manager.Update(0.1f);
  EXPECT_EQ(removed, 0);
  EXPECT_EQ(added, 100);
}

TEST_F(BaseObjects, CanEndThemselvesInsideTheirOwnCall) {
  int calls = 0;
  object->SetUpdateTimer([&](float) {
    ++calls;
    object->Dispose();
  });
  object->SetLateUpdateTimer([&] { ++calls; });
  for (int i = 0; i < 3; ++i) {
    manager.Update(0.1f);
    manager.LateUpdate();
  }
  // The late function was set before Dispose, yet isn't called even in that same frame.
  EXPECT_EQ(calls, 1);
  EXPECT_EQ(ObjectManager::RunCount(), 0);
  EXPECT_EQ(object->AddTimer(0, [](float) { return 0.0f; }), 0);
}

TEST_F(BaseObjects, AFailureEndsTheRoundAndReachesTheFrameLoop) {
  int calls = 0;
  object->SetUpdateTimer([&](float) { ++calls; });
  const auto broken = std::make_shared<BaseObject>();  // the newest is called first
  broken->SetUpdateTimer([&](float) { throw scenix::Error("broken"); });
  EXPECT_THROW(manager.Update(0.1f), scenix::Error);
  EXPECT_EQ(calls, 0);
  broken->Dispose();
  manager.Update(0.1f);
  EXPECT_EQ(calls, 1);
}

TEST_F(BaseObjects, NeitherASilentTimerNorAnEndedEnvironmentHoldsUpTheOthers) {
  int calls = 0;
  object->SetUpdateTimer([&](float) { ++calls; });
  scenix::LuaEnv lua;
  lua.Run("ticks = 0 CS.Druv.Script.BaseObject():AddTimer(0, function() ticks = ticks + 1 end)");
  // This environment is a temporary: it ends with the statement, before the first frame, while
  // `lua` lives on.
  scenix::LuaEnv().Run(R"(
    local ended = CS.Druv.Script.BaseObject()
    ended:AddTimer(0, print)
    ended:SetUpdateTimer(print)
    ended:SetLateUpdateTimer(print)
  )");
  for (int i = 0; i < 3; ++i) {
    manager.Update(0.1f);
    manager.LateUpdate();
  }
  EXPECT_EQ(calls, 3);
  EXPECT_EQ(lua.GetGlobals().Get<int>("ticks"), 3);
  // `object` and the ticking one remain.
  EXPECT_EQ(ObjectManager::RunCount(), 2);
}

TEST_F(BaseObjects, JoinOnlyListsThatAreThere) {
  EXPECT_ANY_THROW(object->RegisterUpdateEvent(8, 3));
  EXPECT_EQ(ObjectManager::RunCount(), 0);
}

TEST_F(BaseObjects, AreCalledNewestFirstAndLeaveInTheNextFrame) {
  std::vector<int> calls;
  std::vector<scenix::SharedRef<BaseObject>> objects;
  for (int i = 0; i < 4; ++i) {
    objects.push_back(std::make_shared<BaseObject>());
    objects[i]->SetUpdateTimer([&, i](float) { calls.push_back(i); });
  }
  const auto frame = [&] {
    calls.clear();
    manager.Update(0.1f);
    return calls;
  };
  EXPECT_THAT(frame(), ElementsAre(3, 2, 1, 0));
  objects[1]->SetUpdateTimer([&](float) {
    calls.push_back(10);
    objects[0]->SetUpdateTimer(nullptr);  // called once more, without anything to do
    object->SetUpdateTimer([&](float) { calls.push_back(9); });
    objects[1]->SetUpdateTimer(nullptr);
  });
  EXPECT_THAT(frame(), ElementsAre(3, 2, 10));
  // The two without a function still count, and `object` has joined: 4 + 1.
  EXPECT_EQ(ObjectManager::RunCount(), 5);
  EXPECT_THAT(frame(), ElementsAre(9, 3, 2));
  EXPECT_EQ(ObjectManager::RunCount(), 3);
}

TEST_F(BaseObjects, MayEndTheManagerThatCallsThem) {
  int calls = 0;
  const scenix::SharedRef other = std::make_shared<BaseObject>();
  for (const auto& each : {object, other}) {
    each->SetUpdateTimer([&, each](float) {
      ++calls;
      each->SetUpdateTimer(nullptr);
      manager.Destroy();
    });
  }
  manager.Update(0.1f);
  // Whichever runs first ends the round for the other.
  EXPECT_EQ(calls, 1);
  EXPECT_EQ(ObjectManager::RunCount(), 0);
}

}  // namespace
}  // namespace Druv::Script
