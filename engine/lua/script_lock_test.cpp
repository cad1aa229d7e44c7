/*
 * Checks that the lock keeps threads apart, nests on one thread, and is handed over fully by a
 * pause. The counters are plain integers, so the lock alone keeps them right.
 */
#include "engine/lua/script_lock.h"

#include <mutex>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

namespace scenix {
namespace {

TEST(ScriptLock, OneThreadAtATimeAndAgainOnTheSameOne) {
  ScriptLock lock;
  int inside = 0;
  int sum = 0;
  const auto work = [&] {
    for (int i = 0; i < 1000; ++i) {
      std::lock_guard first(lock);
      std::lock_guard second(lock);
      // The counter is raised once per round while the lock is held twice, so a value other than 1
      // means a second thread.
      if (++inside != 1 || lock.GetDepth() != 2) ADD_FAILURE() << "two threads inside";
      ++sum;
      --inside;
    }
  };
  std::vector<std::thread> guests;
  for (int i = 0; i < 3; ++i) guests.emplace_back(work);
  work();
  for (std::thread& guest : guests) guest.join();
  EXPECT_EQ(sum, 4000);
  EXPECT_EQ(lock.GetDepth(), 0);
}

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
      // The first pause has given up all locks, so this one finds a depth of 0 everywhere and has
      // nothing to take back.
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
  // 1000 calls in the first pause, one in the second, one here and one on a last thread.
  EXPECT_EQ(calls, 1003);
}

}  // namespace
}  // namespace scenix
