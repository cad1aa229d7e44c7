#include "luahost/base_object.h"

#include <memory>
#include <vector>

#include <gmock/gmock.h>

#include "engine/base/error.h"
#include "luahost/object_manager.h"

namespace Druv::Script {
namespace {

using testing::ElementsAre;

class BaseObjects : public testing::Test {
 protected:
  ObjectManager manager;
  const std::shared_ptr<BaseObject> object = std::make_shared<BaseObject>();
};

TEST_F(BaseObjects, TimersAnswerWhenTheyAreDueAgain) {
  std::vector<float> calls;
  object->AddTimer(1, [&](float spent) {
    calls.push_back(spent);
    return calls.size() < 2 ? 0.5f : -1.0f;
  });
  for (int i = 0; i < 12; ++i) manager.Update(0.25f);
  EXPECT_THAT(calls, ElementsAre(1.0f, 0.5f));
  manager.Update(0);
  EXPECT_EQ(ObjectManager::RunCount(), 0) << "an idle object is no longer called";
}

TEST_F(BaseObjects, TimersMayAddAndRemoveTimersWhileTheyRun) {
  int removed = 0;
  int added = 0;
  int32_t victim = 0;
  object->AddTimer(0, [&](float) {
    object->RemoveTimer(victim);
    for (int i = 0; i < 100; ++i) {
      object->AddTimer(0, [&](float) {
        ++added;
        return -1.0f;
      });
    }
    return -1.0f;
  });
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

TEST_F(BaseObjects, JoinOnlyListsThatAreThere) {
  EXPECT_ANY_THROW(object->RegisterUpdateEvent(8, 3));
  EXPECT_EQ(ObjectManager::RunCount(), 0);
}

}  // namespace
}  // namespace Druv::Script
