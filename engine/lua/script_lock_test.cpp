#include "engine/lua/script_lock.h"

#include <thread>

#include <gtest/gtest.h>

namespace scenix {
namespace {

TEST(ScriptLock, APauseLetsOthersInHoweverDeepItIsHeld) {
  ScriptLock outer;
  ScriptLock inner;
  int calls = 0;  // guarded by both
  const auto call = [&] {
    std::lock_guard first(outer);
    std::lock_guard second(inner);
    std::lock_guard again(outer);
    ++calls;
  };
  {
    std::lock_guard first(outer);
    std::lock_guard again(outer);
    std::lock_guard second(inner);
    std::thread worker([&] {
      for (int i = 0; i < 1000; ++i) call();
    });
    {
      const ScriptLock::Pause pause;
      const ScriptLock::Pause nothingLeft;
      worker.join();
    }
    worker = std::thread(call);  // waits until both are free again
    EXPECT_EQ(calls, 1000);
    const ScriptLock::Pause pause;
    worker.join();
  }
  call();
  std::thread(call).join();
  EXPECT_EQ(calls, 1003);
}

}  // namespace
}  // namespace scenix
