/*
 * Runs the file functions on real folders, where leftovers, permissions and races between threads
 * show, and checks the joining of names without touching the disk. Failures are provoked through
 * the file system itself: a folder in the target's place, or one that can't be written to.
 */
#include "engine/base/file.h"

#include <atomic>
#include <barrier>
#include <cerrno>
#include <initializer_list>
#include <iterator>
#include <string>
#include <thread>
#include <vector>

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/fsuid.h>
#include <unistd.h>

#include "engine/base/error.h"
#include "engine/base/test_folder.h"

namespace scenix {
namespace {

TEST(File, ReplacesWholeFilesAndLeavesNothingBeside) {
  const TestFolder folder;
  const std::filesystem::path& root = folder.Path();
  WriteFileAtomic(root / "a/b.txt", std::string_view("one"));
  WriteFileAtomic(root / "a/b.txt", std::string_view("two"));
  EXPECT_EQ(TryReadText(root / "a/b.txt"), "two");
  // One entry means that no temporary file stayed beside the target after two writes.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(root / "a"), {}), 1);
  EXPECT_EQ(TryReadFile(root / "absent"), std::nullopt);
  EXPECT_THROW(ReadFile(root), Error);
  // Here the content is written in full and only the rename fails, as the target is a folder. The
  // count below shows that the temporary file was removed.
  EXPECT_THROW(WriteFileAtomic(root / "a", std::string_view("x")), Error);
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(root), {}), 1);
}

TEST(File, TellsWhyAFolderCanNotBeMade) {
  const TestFolder folder;
  std::filesystem::permissions(folder.Path(), std::filesystem::perms(0555));
  const std::filesystem::path file = folder / "new/file";
  // Changes the user for file access alone, and on this thread only. Without the right to do so
  // nothing changes, but the 0555 folder then stops the current user just as well. It is set back
  // at the end.
  const int user = setfsuid(65534);  // the superuser may write everywhere
  errno = 0;
  EXPECT_LT(OpenToWrite(file, O_WRONLY), 0);
  EXPECT_EQ(errno, EACCES);
  try {
    WriteFileAtomic(file, "content");
    ADD_FAILURE() << "nothing was thrown";
  } catch (const Error& error) {
    EXPECT_EQ(std::string(error.what()), "can't write " + file.string() + ": Permission denied");
  }
  setfsuid(static_cast<uid_t>(user));
}

TEST(File, NamesFromOutsideStayInside) {
  EXPECT_EQ(JoinInside("/root", "a/b..c"), "/root/a/b..c");
  // The name with a zero byte needs its length given, or it would end at the "a".
  for (std::string_view name : std::initializer_list<std::string_view>{
           "", "/etc", "..", "a/../b", "a/..", "a\\..\\b", std::string_view("a\0b", 3)}) {
    EXPECT_THROW(JoinInside("/root", name), Error) << name;
  }
}

TEST(File, MakingRoomTakesNoFolderFromAnotherThread) {
  constexpr int kRounds = 500;
  const TestFolder folder;
  // Lets the four threads start each round together, so that one is likely to make the shared
  // folders while another checks what is in its way. Removing such a fresh folder would make the
  // other's open fail.
  std::barrier together(4);
  std::atomic<int> failed = 0;
  std::vector<std::jthread> writers;
  for (int writer = 0; writer < 4; ++writer) {
    writers.emplace_back([&, writer] {
      for (int round = 0; round < kRounds; ++round) {
        const auto path = folder.Path() / std::to_string(round) / "new" / std::to_string(writer);
        together.arrive_and_wait();
        MakeRoomForFile(path);
        const int file = OpenToWrite(path, O_WRONLY);
        if (file < 0) ++failed;
        close(file);
      }
    });
  }
  // Destroying the threads joins them, so the count is final when it is read.
  writers.clear();
  EXPECT_EQ(failed, 0);
}

}  // namespace
}  // namespace scenix
