#include "core/runtime/smart_thread_pool.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <latch>
#include <mutex>
#include <string>
#include <thread>

#include <gmock/gmock.h>

#include "core/runtime/class_pool.h"
#include "engine/base/log_recorder.h"
#include "engine/lua/script_lock.h"

namespace Druv::Common {
namespace {

using testing::ElementsAre;

TEST(SmartThreadPool, RunsEveryJobOnceAndSurvivesFailures) {
  scenix::LogRecorder log;
  constexpr int kJobs = 40;
  std::mutex mutex;
  std::vector<int> numbers;
  std::latch done(kJobs);
  SmartThreadPool pool(2);
  pool.QueueUserWorkItem(nullptr, 0);
  for (int i = 0; i < kJobs; ++i) {
    pool.QueueUserWorkItem(
        [&](const scenix::Value& state) {
          {
            std::lock_guard lock(mutex);
            numbers.push_back(static_cast<int>(state.ToInt()));
          }
          done.count_down();
          if (state.ToInt() % 20 == 0) throw scenix::Error("job failed");
        },
        i);
  }
  done.wait();
  pool.Abort();
  std::sort(numbers.begin(), numbers.end());
  for (int i = 0; i < kJobs; ++i) EXPECT_EQ(numbers[static_cast<size_t>(i)], i);
  EXPECT_THAT(log.Take(), ElementsAre("Exception: job failed", "Exception: job failed"));
}

TEST(SmartThreadPool, AbortWaitsForTheRunningJobAndDropsTheOthers) {
  std::latch started(1);
  std::atomic<bool> finished = false;
  std::atomic<bool> ranDropped = false;
  SmartThreadPool pool(1);
  pool.QueueUserWorkItem(
      [&](const scenix::Value&) {
        started.count_down();
        while (!pool.IsAborted()) std::this_thread::yield();
        finished = true;
      },
      {});
  started.wait();
  pool.QueueUserWorkItem([&](const scenix::Value&) { ranDropped = true; }, {});
  EXPECT_EQ(pool.GetJobQueue().size(), 1u);
  pool.Abort();
  EXPECT_TRUE(finished);
  pool.Abort();
  pool.QueueUserWorkItem([&](const scenix::Value&) { ranDropped = true; }, {});
  EXPECT_FALSE(ranDropped);
}

TEST(SmartThreadPool, EndsWhoeverEndsIt) {
  SmartThreadPool(0).QueueUserWorkItem([](const scenix::Value&) { FAIL(); }, {});
  EXPECT_THROW(SmartThreadPool(-1), scenix::Error);

  // Both workers at once, from inside their jobs.
  SmartThreadPool both(2);
  std::latch together(2);
  for (int i = 0; i < 2; ++i) {
    both.QueueUserWorkItem(
        [&](const scenix::Value&) {
          together.arrive_and_wait();
          both.Abort();
        },
        {});
  }
  together.wait();

  // A job that holds the last reference.
  std::latch released(1);
  std::latch gone(1);
  auto pool = std::make_shared<SmartThreadPool>(2);
  std::weak_ptr<SmartThreadPool> weak = pool;
  auto last = std::make_shared<scenix::SharedRef<SmartThreadPool>>(pool);
  pool->QueueUserWorkItem(
      [&released, &gone, last](const scenix::Value&) {
        released.wait();
        last->reset();
        gone.count_down();
      },
      {});
  last = nullptr;
  pool = nullptr;
  released.count_down();
  gone.wait();
  // A job holds its pool until it has returned.
  for (int wait = 0; wait < 60'000 && !weak.expired(); ++wait)
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  EXPECT_TRUE(weak.expired());
}

TEST(SmartThreadPool, AScriptCanEndItWhileAJobWaitsForThatScript) {
  scenix::ScriptLock script;
  std::latch started(1);
  std::atomic<bool> ran = false;
  SmartThreadPool pool(1);
  std::lock_guard inScript(script);
  pool.QueueUserWorkItem(
      [&](const scenix::Value&) {
        started.count_down();
        std::lock_guard lock(script);
        ran = true;
      },
      {});
  started.wait();
  pool.Abort();
  EXPECT_TRUE(ran);
}

TEST(ClassPool, GivesAnObjectToOneUserAtATime) {
  scenix::LogRecorder log;
  ClassPool<std::string> pool(nullptr,
                              [](const scenix::SharedRef<std::string>& text) { text->clear(); });
  const auto a = pool.Get();
  const auto b = pool.Get();
  *a = "used";
  pool.Release(a);
  pool.Release(b);
  EXPECT_EQ(pool.countActive(), 0);
  pool.Release(a);  // not the latest one
  EXPECT_EQ(pool.countInactive(), 2);
  EXPECT_THAT(log.Take(), ElementsAre("Error: Internal error. Trying to destroy object that is "
                                      "already released to pool."));
  EXPECT_EQ(pool.Get(), b);
  EXPECT_EQ(pool.Get(), a);
  EXPECT_EQ(*a, "");
  EXPECT_EQ(pool.countAll(), 2);
  EXPECT_THROW(pool.Release(std::make_shared<std::string>()), scenix::Error);
}

}  // namespace
}  // namespace Druv::Common
