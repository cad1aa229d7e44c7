/*
 * Checks that settings survive a reopening, a damaged file, an unreadable one and a killed
 * process. Reopening the file in a folder of the test's own stands for a new start, since Open
 * forgets what is in memory and reads again. The tests look at the file itself where its content
 * or the moment of writing matters.
 */
#include "engine/device/preferences.h"

#include <cmath>
#include <filesystem>
#include <optional>
#include <random>
#include <string>

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"
#include "engine/device/device.h"
#include "engine/frame/frame_loop.h"

namespace scenix {
namespace {

class PreferencesTest : public testing::Test {
 protected:
  PreferencesTest() { Reopen(); }
  // Lets go of the file while the folder still exists; folder_ is destroyed only after this body.
  ~PreferencesTest() override { Preferences::Open({}); }
  void Reopen() { Device::SetFolders(folder_.Path(), folder_.Path()); }

  const TestFolder folder_;
  const std::filesystem::path file_ = folder_ / "preferences.txt";
};

TEST_F(PreferencesTest, ValuesOfEveryKindOutliveTheProcess) {
  // The length is given because of the zero in the middle; 33 takes in the closing zero of the
  // literal too. The three bytes before that aren't valid UTF-8.
  const std::string odd("tab\t line\n back\\n zero\0 half \xED\xA0\x80", 33);
  Preferences::SetInt("sw_vfs_loader", INT32_MIN);
  Preferences::SetFloat("last_role_id", 0.1f);
  Preferences::SetFloat("endless", -INFINITY);
  Preferences::SetText("text", odd);
  Preferences::SetText("key\twith tab", "");
  Preferences::SetInt("gone", 1);
  Preferences::Delete("gone");
  Reopen();
  EXPECT_EQ(Preferences::GetInt("sw_vfs_loader"), INT32_MIN);
  EXPECT_EQ(Preferences::GetFloat("last_role_id", -1), 0.1f);
  EXPECT_EQ(Preferences::GetFloat("endless"), -INFINITY);
  EXPECT_EQ(Preferences::GetText("text"), odd);
  EXPECT_TRUE(Preferences::Has("key\twith tab"));
  EXPECT_FALSE(Preferences::Has("gone"));

  EXPECT_EQ(Preferences::GetInt("last_role_id", 7), 7) << "a value of another kind";
  EXPECT_EQ(Preferences::GetText("none", "default"), "default");
}

TEST_F(PreferencesTest, DamagedLineCostsItsOwnEntryOnly) {
  // Entry b has a letter after its number, "rubbish" is a single column and d lacks its value.
  WriteFileAtomic(file_, "int\ta\t1\nint\tb\t12x\nrubbish\ntext\tc\tkept\nint\td");
  Reopen();
  EXPECT_EQ(Preferences::GetInt("a"), 1);
  EXPECT_FALSE(Preferences::Has("b"));
  EXPECT_EQ(Preferences::GetText("c"), "kept");
}

TEST_F(PreferencesTest, AFileThatCantBeReadIsLeftAlone) {
  LogRecorder log;
  // A folder in the file's place exists but can't be read as a file.
  std::filesystem::create_directories(file_);
  Reopen();
  Preferences::SetInt("a", 1);
  Preferences::Save();
  EXPECT_EQ(Preferences::GetInt("a"), 1);
  // Exactly one message, from opening: Save didn't try to write.
  EXPECT_THAT(log.Take(), testing::ElementsAre(testing::HasSubstr(file_.string())));
}

TEST_F(PreferencesTest, FrameWritesWhatItChanged) {
  Preferences::SetInt("a", 1);
  FrameLoop::Step(0.03);
  // Stays with the unfinished frame, so the file must show 1 although Get would give 2.
  Preferences::SetInt("a", 2);  // of the next frame
  std::optional<std::string> text;
  // Waits up to ten seconds for the writer thread.
  for (int i = 0; i < 2000 && !text; ++i) {
    usleep(5000);
    text = TryReadText(file_);
  }
  EXPECT_EQ(text, "int\ta\t1\n");
}

// The child stores pairs that belong together until it is killed.
TEST_F(PreferencesTest, KillAtAnyMomentLeavesOneSetOfValues) {
  std::mt19937 random(7);
  int seen = 0;
  for (int round = 0; round < 24; ++round) {
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t child = fork();
    if (child == 0) {
      // The count goes on from what the parent read at the end of the round before.
      for (int i = Preferences::GetInt("count") + 1;; ++i) {
        Preferences::SetInt("count", i);
        Preferences::SetText("text", std::string(20'000, static_cast<char>('a' + i % 26)));
        Preferences::Save();
        if (write(ready[1], "", 1) != 1) _exit(1);
      }
    }
    char byte;
    // After this byte at least one pair is in the file, so the count must have grown.
    ASSERT_EQ(read(ready[0], &byte, 1), 1);
    usleep(random() % 3000);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    close(ready[0]);
    close(ready[1]);

    // The parent changed nothing itself, so Open has nothing to save and doesn't overwrite the
    // child's file before reading it.
    Preferences::Open(file_);
    const int count = Preferences::GetInt("count");
    ASSERT_GT(count, seen);
    ASSERT_EQ(Preferences::GetText("text"),
              std::string(20'000, static_cast<char>('a' + count % 26)));
    seen = count;
  }
}

}  // namespace
}  // namespace scenix
