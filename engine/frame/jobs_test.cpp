/*
 * Checks the order, batching, release and error handling of jobs by what they leave in local
 * variables. The parameterised cases run twice, on worker threads and inside the scheduling call.
 * Each case waits for its jobs before the locals they write to go out of scope.
 */
#include "engine/frame/jobs.h"

#include <algorithm>
#include <atomic>
#include <numeric>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"

namespace scenix {
namespace {

// Every case holds with workers and without.
class JobsTest : public testing::TestWithParam<bool> {
 protected:
  void SetUp() override { Jobs::SetInline(GetParam()); }
  // The switch holds for the whole process, and the last case needs jobs that are queued.
  void TearDown() override { Jobs::SetInline(false); }
};
INSTANTIATE_TEST_SUITE_P(, JobsTest, testing::Bool(),
                         [](const auto& info) { return info.param ? "Inline" : "Workers"; });

TEST_P(JobsTest, BatchesStartAtMultiplesAndAreNeverSplit) {
  for (const int count : {0, 1, 63, 64, 65, 1000}) {
    constexpr int kBatch = 64;
    std::vector<int> items(static_cast<size_t>(count));  // unguarded: a batch has one writer
    // One slot more than there are full batches: 65 items use both of 2, while 64 leave the second
    // at 0.
    std::vector<int> batches(static_cast<size_t>(count / kBatch) + 1);
    Jobs::ScheduleParallel(count, kBatch, [&](int begin, int end) {
      ASSERT_EQ(begin % kBatch, 0);
      ASSERT_EQ(end, std::min(begin + kBatch, count));
      ++batches[static_cast<size_t>(begin / kBatch)];
      for (int i = begin; i < end; ++i) ++items[static_cast<size_t>(i)];
    }).Complete();
    EXPECT_EQ(std::accumulate(items.begin(), items.end(), 0), count);
    EXPECT_EQ(std::accumulate(batches.begin(), batches.end(), 0), (count + kBatch - 1) / kBatch);
  }
}

TEST_P(JobsTest, BeginAfterWhatTheyDependOn) {
  for (int round = 0; round < 100; ++round) {
    std::vector<int> numbers(256, 1);
    const JobHandle doubled = Jobs::ScheduleParallel(256, 32, [&](int begin, int end) {
      for (int i = begin; i < end; ++i) numbers[static_cast<size_t>(i)] *= 2;
    });
    int sum = 0;
    int first = 0;
    const JobHandle both[] = {
        Jobs::Schedule([&] { sum = std::accumulate(numbers.begin(), numbers.end(), 0); }, doubled),
        Jobs::Schedule([&] { first = numbers[0]; }, doubled)};
    int result = 0;
    Jobs::Schedule([&] { result = sum + first; }, JobHandle::Combine(both)).Complete();
    // 256 numbers doubled to 2 sum to 512, and the first adds 2. A job that began too early could
    // read ones, or a sum not yet set.
    ASSERT_EQ(result, 514);
    EXPECT_TRUE(both[0].IsComplete());
  }
  EXPECT_TRUE(JobHandle().IsComplete());
  JobHandle().Complete();
}

TEST_P(JobsTest, LetGoOfWhatTheyHoldBeforeTheyAreComplete) {
  auto held = std::make_shared<int>(7);
  Jobs::Schedule([held] {}).Complete();
  // The capture made it 2. One that outlived Complete would still count here.
  EXPECT_EQ(held.use_count(), 1);
}

TEST_P(JobsTest, AnErrorIsLoggedAndTheRestGoesOn) {
  LogRecorder log;
  std::atomic<int> batches = 0;
  Jobs::ScheduleParallel(4, 1, [&](int begin, int) {
    if (begin == 1) throw Error("batch 1");
    ++batches;
  }).Complete();
  // Batches 0, 2 and 3 count; 1 throws before it gets there.
  EXPECT_EQ(batches, 3);
  EXPECT_THAT(log.Take(), testing::ElementsAre("Exception: batch 1"));
}

TEST(Jobs, TheWorkerCountCanChangeWhileJobsAreQueued) {
  const int before = Jobs::GetWorkerCount();
  std::atomic<int> done = 0;
  std::vector<JobHandle> handles;
  for (const int count : {1, 8, 0, 99, 3}) {
    // Five rounds of 50 make the 250 below. Jobs of earlier rounds may still wait when the threads
    // are replaced, and must survive it.
    for (int i = 0; i < 50; ++i) handles.push_back(Jobs::Schedule([&] { ++done; }));
    Jobs::SetWorkerCount(count);
    EXPECT_EQ(Jobs::GetWorkerCount(), std::clamp(count, 1, 8));
  }
  const JobHandle all = JobHandle::Combine(handles);
  Jobs::CompleteAll();
  EXPECT_TRUE(all.IsComplete());
  EXPECT_EQ(done, 250);
  Jobs::SetWorkerCount(before);
}

}  // namespace
}  // namespace scenix
