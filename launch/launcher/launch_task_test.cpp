#include "launch/launcher/launch_task.h"

#include <set>
#include <string>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"

namespace Launch {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

Task<int> Doubled(Task<int> input) {
  const int value = co_await std::move(input);
  co_return 2 * value;
}

Task<> Note(Task<> input, scenix::SharedRef<std::string> notes) {
  co_await std::move(input);
  *notes += "resumed";
}

TEST(LaunchTask, AWaitingFunctionGoesOnInsideTheCompletionAfterTheHook) {
  const auto input = LaunchTask<int>::Create();
  const Task<int> output = Doubled(input);
  input->SetInvokeBefore([&](int) { EXPECT_FALSE(output->IsCompleted()); });
  EXPECT_THROW(output->GetResult(), scenix::Error);
  input->SetResult(21);
  EXPECT_EQ(output->GetResult(), 42);
  EXPECT_FALSE(output->IsCompleted());  // recycled
}

TEST(LaunchTask, AFailureReachesWhoeverWaitsAndElseTheLog) {
  scenix::LogRecorder log;
  const auto input = LaunchTask<>::Create();
  Detach(Note(input, std::make_shared<std::string>()));
  input->SetException(std::make_exception_ptr(scenix::Error("no disk")));
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("no disk")));

  const auto silent = LaunchTask<int>::Create();
  silent->SetException();
  EXPECT_EQ(silent->GetResult(), 0);
}

TEST(LaunchTask, AWorkersResultWaitsForItsPollerEvenWhenItComesFirst) {
  const auto notes = std::make_shared<std::string>();
  const auto work = LaunchTask<>::Create();
  work->SetStateSucceeded();
  Detach(Note(work, notes));
  EXPECT_EQ(*notes, "");
  work->CallStateComplete();
  EXPECT_EQ(*notes, "resumed");
}

TEST(LaunchTask, AFunctionEndsWithTheTaskThatNobodyCanCompleteAnyMore) {
  const auto notes = std::make_shared<std::string>();
  auto input = LaunchTask<>::Create();
  Detach(Note(input, notes));
  EXPECT_EQ(notes.use_count(), 2);
  input = nullptr;
  EXPECT_EQ(notes.use_count(), 1);
  EXPECT_EQ(*notes, "");
}

TEST(LaunchTask, APoolKeepsAHundredAndOne) {
  std::set<Task<char>> made;
  for (int i = 0; i < 150; ++i) made.insert(LaunchTask<char>::Create());
  for (const auto& task : made) task->Recycle();
  size_t used = 0;
  while (made.contains(LaunchTask<char>::Create())) ++used;
  EXPECT_EQ(used, 101u);
}

}  // namespace
}  // namespace Launch
