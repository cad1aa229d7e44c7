#include "core/runtime/static_cleanup.h"

#include <functional>

#include <gmock/gmock.h>

#include "core/runtime/singleton.h"
#include "engine/base/log_recorder.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/frame_loop.h"

namespace Druv::Base {
namespace {

using testing::ElementsAre;
using Manager = StaticVariableCleanupManager;

struct Target : IStaticCleanup {
  Target(std::string name, int priority, std::function<void()> cleanup = {})
      : name(std::move(name)), priority(priority), cleanup(std::move(cleanup)) {}
  void CleanupStaticVariables() override {
    ran.push_back(name);
    if (cleanup) cleanup();
  }
  int GetCleanupPriority() override { return priority; }
  std::string GetCleanupTargetName() override { return name; }

  std::string name;
  int priority;
  std::function<void()> cleanup;
  static inline std::vector<std::string> ran;
};

class StaticCleanup : public testing::Test {
 protected:
  StaticCleanup() { Target::ran.clear(); }
  ~StaticCleanup() override {
    for (const auto& target : targets_) Manager::UnregisterCleanupTarget(target.get());
  }

  Target* Add(std::string name, int priority, std::function<void()> cleanup = {}) {
    targets_.push_back(std::make_shared<Target>(std::move(name), priority, std::move(cleanup)));
    Manager::RegisterCleanupTarget(targets_.back());
    return targets_.back().get();
  }

  scenix::LogRecorder log;

 private:
  std::vector<scenix::SharedRef<Target>> targets_;
};

TEST_F(StaticCleanup, RunsByPriorityThenInOrderOfRegistration) {
  const int before = Manager::GetRegisteredTargetCount();
  Add("pool", 600);
  Add("z", 200);
  Add("a", 200);
  Target* net = Add("net", 300);
  Manager::RegisterCleanupTarget(scenix::SharedRef<IStaticCleanup>(scenix::SharedRef<void>(), net));
  EXPECT_EQ(Manager::GetRegisteredTargetCount(), before + 4);
  Manager::CleanupAll();
  EXPECT_THAT(Target::ran, ElementsAre("z", "a", "net", "pool"));
  EXPECT_TRUE(log.Take().empty());
}

TEST_F(StaticCleanup, AFailingTargetIsNamedAndTheOthersGoOn) {
  Add("first", 1, [] { throw scenix::Error("no disk"); });
  Add("second", 2);
  Manager::CleanupAll();
  EXPECT_THAT(Target::ran, ElementsAre("first", "second"));
  EXPECT_THAT(
      log.Take(),
      ElementsAre("Error: StaticVariableCleanupManager: 清理目标 first 时发生异常: no disk"));
  EXPECT_FALSE(Manager::IsCleaningUp());
}

TEST_F(StaticCleanup, ChangesDuringARunCountFromTheNext) {
  Target* gone = nullptr;
  Add("changes", 1, [&] {
    EXPECT_TRUE(Manager::IsCleaningUp());
    Manager::UnregisterCleanupTarget(gone);
    if (Manager::GetRegisteredTargetCount() < 3) Add("new", 1);
    Manager::CleanupAll();
  });
  gone = Add("gone", 2);
  Manager::CleanupAll();
  EXPECT_THAT(Target::ran, ElementsAre("changes", "gone"));
  EXPECT_THAT(
      log.Take(),
      ElementsAre("Warning: StaticVariableCleanupManager: 清理操作正在进行中，跳过重复调用"));
}

TEST_F(StaticCleanup, ActionsThatWaitForAFrameAreDropped) {
  bool ran = false;
  scenix::Dispatcher::Post([&ran] { ran = true; });
  Manager::CleanupAll();
  scenix::FrameLoop::Step(0.01);
  EXPECT_FALSE(ran);
  scenix::FrameLoop::Reset();
}

TEST_F(StaticCleanup, RefusesNothingAsATarget) {
  Manager::RegisterCleanupTarget(nullptr);
  Manager::UnregisterCleanupTarget(nullptr);
  EXPECT_THAT(log.Take(), ElementsAre("Error: StaticVariableCleanupManager: 尝试注册空的清理目标"));
}

struct Hidden {
 private:
  Hidden() = default;
  friend class Script::TSingleton<Hidden>;
};
struct Open {};

TEST(TSingleton, MakesOnlyWhatNobodyElseCanMake) {
  EXPECT_EQ(&Script::TSingleton<Hidden>::Instance(), &Script::TSingleton<Hidden>::Instance());
  try {
    Script::TSingleton<Open>::Instance();
    FAIL();
  } catch (const scenix::Error& error) {
    EXPECT_STREQ(error.what(), "class must contain a private constructor");
  }
}

}  // namespace
}  // namespace Druv::Base
