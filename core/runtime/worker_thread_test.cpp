/*
 * Checks how a WorkerThread ends: by its owner, by itself or another worker, and with the process.
 * Latches and stop tokens bring the threads into the order under test. The last test runs in a
 * process of its own, whose exit code tells whether the work was still using static data when that
 * was destroyed.
 */
#include "core/runtime/worker_thread.h"

#include <atomic>
#include <cstdlib>
#include <latch>
#include <memory>
#include <string>
#include <thread>

#include <gmock/gmock.h>

#include "engine/base/log_recorder.h"
#include "engine/lua/script_lock.h"

namespace Druv::Base {
namespace {

void AwaitStop(const std::stop_token& stop) {
  while (!stop.stop_requested()) std::this_thread::yield();
}

TEST(WorkerThread, IsStoppedAndJoinedByItsOwnerWithTheScriptsLetIn) {
  scenix::LogRecorder log;
  scenix::ScriptLock script;
  std::lock_guard inScript(script);
  auto held = std::make_shared<int>();
  const std::weak_ptr<int> weak = held;
  bool ended[2] = {};
  {
    WorkerThread thread([&, held = std::move(held)](std::stop_token stop) {
      AwaitStop(stop);
      // The test's thread holds this lock, so the work gets it only because Join pauses the script
      // lock while it waits.
      std::lock_guard lock(script);
      ended[0] = true;
      throw scenix::Error("no disk");
    });
    EXPECT_TRUE(thread.IsRunning());
    // The new thread begins before the assignment ends the old one, so both exist for a while.
    thread = WorkerThread([&](std::stop_token stop) {
      AwaitStop(stop);
      std::lock_guard lock(script);
      ended[1] = true;
    });
    EXPECT_TRUE(ended[0]);
    EXPECT_TRUE(weak.expired());
  }
  EXPECT_TRUE(ended[1]);
  EXPECT_THAT(log.Take(), testing::ElementsAre(testing::HasSubstr("no disk")));
}

TEST(WorkerThread, CanEndItsOwnerAndTheThreadThatEndsIt) {
  struct Owner {
    std::atomic<bool> isOver = false;
    WorkerThread thread;
  };
  // The test's own thread is the third to arrive, after both assignments, so that endBoth finds
  // both threads in place.
  std::latch ready(3);
  auto first = std::make_shared<Owner>();
  auto second = std::make_shared<Owner>();
  std::atomic<int> over = 0;
  const auto endBoth = [&](std::stop_token) {
    ready.arrive_and_wait();
    // Each worker skips joining itself. When one already waits for the other, the other's Join
    // returns at once, so they can't block each other.
    first->thread.End();
    second->thread.End();
    ++over;
  };
  first->thread = WorkerThread(endBoth);
  second->thread = WorkerThread(endBoth);
  ready.arrive_and_wait();
  first->thread.Join();
  second->thread.Join();
  EXPECT_EQ(over, 2);

  std::latch given(1);
  std::latch gone(1);
  auto own = std::make_unique<Owner>();
  Owner& owner = *own;
  owner.thread = WorkerThread(
      [&, own = std::make_shared<std::unique_ptr<Owner>>(std::move(own))](std::stop_token) {
        // The owner mustn't go before the assignment to its thread is done.
        given.wait();
        own->reset();
        gone.count_down();
      });
  given.count_down();
  gone.wait();
}

// The last to be made, so the first static thing to end.
struct LateData {
  ~LateData() {
    if (users != 0) _Exit(1);
  }
  std::atomic<int> users = 0;
};

void ExitWithThreads() {
  static std::atomic<LateData*> shared = nullptr;
  // Never deleted, so that it's the end of the main thread that stops the work.
  [[maybe_unused]] static const auto* const thread = new WorkerThread([](std::stop_token stop) {
    static LateData data;
    ++data.users;
    shared = &data;
    AwaitStop(stop);
    std::this_thread::yield();
    --data.users;
  });
  while (shared == nullptr) std::this_thread::yield();
  std::exit(0);
}

TEST(WorkerThreadDeathTest, EndsBeforeStaticData) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(ExitWithThreads(), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace Druv::Base
