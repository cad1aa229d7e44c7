/*
 * Checks that tasks run side by side, that their follow-ups wait for a frame on the main thread,
 * and that a reset of the frame loop stops them.
 */
#include "core/runtime/worker_tasks.h"

#include <atomic>
#include <latch>
#include <thread>

#include <gmock/gmock.h>

#include "engine/base/log_recorder.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/frame_loop.h"

namespace Druv::Base {
namespace {

using scenix::FrameLoop;

TEST(WorkerTasks, RunBesideEachOtherAndGoOnInAFrameEvenAfterAnError) {
  scenix::LogRecorder log;
  std::latch both(2);
  int followed = 0;
  const auto follow = [&] { followed += scenix::Dispatcher::IsMainThread(); };
  // Neither task gets past the latch until the other arrives, so running them one after the other
  // would hang.
  WorkerTasks::Run([&](std::stop_token) { both.arrive_and_wait(); }, follow);
  WorkerTasks::Run(
      [&](std::stop_token) {
        both.arrive_and_wait();
        throw scenix::Error("no disk");
      },
      follow);
  WorkerTasks::Wait();
  // Wait joins the threads but runs no follow-up: those are only posted so far.
  EXPECT_EQ(followed, 0);
  FrameLoop::Step(0.1);
  FrameLoop::Step(0.1);
  EXPECT_EQ(followed, 2);
  EXPECT_THAT(log.Take(), testing::ElementsAre(testing::HasSubstr("no disk")));
  FrameLoop::Reset();
}

TEST(WorkerTasks, EndWithTheFrameLoop) {
  std::atomic<bool> hasEnded = false;
  WorkerTasks::Run(
      [&](std::stop_token stop) {
        while (!stop.stop_requested()) std::this_thread::yield();
        hasEnded = true;
      },
      [] { ADD_FAILURE(); });
  FrameLoop::Reset();
  EXPECT_TRUE(hasEnded);
  // Would run the follow-up if it had been posted, and so fail the test.
  FrameLoop::Step(0.1);
}

}  // namespace
}  // namespace Druv::Base
