/*
 * Checks the way of a log line from the log calls through LogDebug into files: their content, size
 * and number, and what happens when the disk hangs or is full. Lines are written on another
 * thread, so a test must wait for them before it looks at the files, either with WriteBatch or by
 * ending the capture with Destroy. LogDebug's instance, its limits and the clock are shared by the
 * whole process. The fixture therefore starts a capture in a folder of its own and afterwards puts
 * back the file size and the clock.
 */
#include <algorithm>
#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include <fcntl.h>
#include <fmt/core.h>
#include <gmock/gmock.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

#include "core/logging/log_debug.h"
#include "core/logging/thread_log_operator.h"
#include "core/runtime/static_cleanup.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"

namespace Druv::Base {
namespace {

namespace fs = std::filesystem;
using scenix::Log;
using scenix::Time;
using testing::ElementsAre;
using testing::HasSubstr;

// Each log file begins with these three bytes, so they count towards its size.
constexpr char kMark[] = "\xEF\xBB\xBF";

class LogCapture : public testing::Test {
 protected:
  LogCapture() : root_(fs::path(testing::TempDir()) / fmt::format("log_capture_{}", getpid())) {
    // The folders are set before the capture starts, so that its files land under the test's own
    // root.
    scenix::Device::SetFolders(root_, root_ / "package");
    Start();
  }

  // The capture ends before its folder is removed. MAX_SIZE and the manual clock are reset because
  // they would otherwise carry over into the next test.
  ~LogCapture() override {
    LogDebug::Unsubscribe();
    LogDebug::Instance()->Destroy();
    LogDebug::MAX_SIZE = 0x500000;
    Time::SetManual(false);
    fs::remove_all(root_);
  }

  // Also starts a new capture after Destroy, which some tests use to go on in the same process.
  void Start(int32_t limit = 3000) {
    LogDebug::Instance()->SetEnableLog(true, limit);
    LogDebug::Instance()->SetCheckLogIntervalTime(1);
  }

  // Every file's content, in the order of their names.
  static std::vector<std::string> Files() {
    std::vector<fs::path> paths;
    const std::string root = LogDebug::Instance()->GetLogFileRootPath();
    // The folder may not exist before the first line is written, which counts as no files.
    if (fs::exists(root)) {
      for (const auto& entry : fs::directory_iterator(root)) paths.push_back(entry.path());
    }
    // A directory is listed in no particular order. The tests expect the files from oldest to
    // newest, which the order of their names gives.
    std::ranges::sort(paths);
    std::vector<std::string> contents;
    for (const fs::path& path : paths) contents.push_back(*scenix::TryReadText(path));
    return contents;
  }

  // Logs one line and waits until it is in the file.
  static void WriteBatch(const std::string& text) {
    // Looks at the end of the current file, so the text must differ from the line before it, or
    // the wait would end too early. There is no time limit: a line that never arrives hangs the
    // test.
    const auto written = [&] {
      const auto path = LogDebug::Instance()->GetCurrentLogFilePath();
      return path && scenix::TryReadText(*path).value_or("").ends_with(text + "\n\n");
    };
    Log::Info(text);
    while (!written()) std::this_thread::yield();
  }

  fs::path root_;
  scenix::LogRecorder quiet_;
};

TEST_F(LogCapture, LinesAreKeptAsTheyCome) {
  EXPECT_EQ(ThreadLogOperator().GetCurrentLogFilePath(), std::nullopt);  // one that has had no line
  EXPECT_THAT(Files(), testing::IsEmpty());
  Log::Info("one");
  Log::WriteLine(scenix::LogLevel::Error, "M", "main.lua:3");
  LogDebug::Instance()->HandleLog("from the device", "", scenix::LogLevel::Warning);
  LogDebug::Instance()->Destroy();
  Log::Info("too late");
  // An entry is the level, the text, a line break, the trace and another line break. With an empty
  // trace that leaves a blank line, as after "one".
  EXPECT_THAT(
      Files(),
      ElementsAre(kMark + std::string("Logone\n\nErrorM\nmain.lua:3\nWarningfrom the device\n\n")));
}

TEST_F(LogCapture, AFileEndsOnceItHasGrownPastItsSize) {
  Time::SetManual(true);
  const std::string line = "0123456789";
  // The mark, "Log", the line and two line breaks: 18 bytes.
  const int64_t size = 3 + 3 + 10 + 2;
  LogDebug::MAX_SIZE = size;
  WriteBatch(line);  // now exactly at the limit
  Time::Advance(1);
  // At 18 bytes the file has reached its limit but not passed it, so this line still goes into it.
  // Only the next one finds the file too large and opens another.
  WriteBatch("still here");
  Time::Advance(1);
  WriteBatch("next file");
  EXPECT_THAT(Files(), ElementsAre(kMark + std::string("Log0123456789\n\nLogstill here\n\n"),
                                   kMark + std::string("Lognext file\n\n")));
}

// The disk hangs: a pipe stands in the log file's place, and nobody empties it at first.
TEST_F(LogCapture, CallersNeverWaitForTheDisk) {
  // With the clock standing still, the path asked for here is also the one that the capture will
  // open.
  Time::SetManual(true);
  const std::string path = LogDebug::Instance()->GetLogFilePath();
  fs::create_directories(fs::path(path).parent_path());
  ASSERT_EQ(mkfifo(path.c_str(), 0600), 0);
  // Without O_NONBLOCK, opening a pipe for reading would wait until somebody opens it for writing.
  const int pipe = open(path.c_str(), O_RDONLY | O_NONBLOCK);
  ASSERT_GE(pipe, 0);

  // At most 4 lines may wait from here on.
  LogDebug::Instance()->SetMaxCachedCount(4);
  LogDebug::Instance()->SetMaxCachedCount(-1);  // changes nothing
  // Far more than a pipe holds by default, so the writing thread gets stuck within this line.
  const std::string big(300'000, 'x');
  Log::Info(big);
  pollfd begun{pipe, POLLIN, 0};
  // Waits up to ten seconds for the first bytes. The big line is then being written and no longer
  // takes up one of the 4 places.
  ASSERT_EQ(poll(&begun, 1, 10'000), 1);
  for (int i = 0; i < 10; ++i) Log::Info("line {0}", i);

  // Makes reads wait for data. Otherwise an empty pipe would fail the read and end the loop below
  // too early.
  fcntl(pipe, F_SETFL, 0);
  std::string written;
  // Must run before Destroy, which waits for the stuck writer. The loop ends when the writer
  // closes the pipe and read gives 0.
  std::jthread disk([&] {
    char buffer[65536];
    for (ssize_t got; (got = read(pipe, buffer, sizeof buffer)) > 0;) {
      written.append(buffer, static_cast<size_t>(got));
    }
  });
  LogDebug::Instance()->Destroy();
  // The text belongs to the reading thread until it has ended.
  disk.join();
  close(pipe);
  EXPECT_EQ(written,
            kMark + ("Log" + big) + "\n\nLogline 0\n\nLogline 1\n\nLogline 2\n\nLogline 3\n\n");
}

TEST_F(LogCapture, AFullDiskEndsNothing) {
  Time::SetManual(true);
  const std::string path = LogDebug::Instance()->GetLogFilePath();
  fs::create_directories(fs::path(path).parent_path());
  // Every write to this device fails for lack of space, while opening it works.
  fs::create_symlink("/dev/full", path);
  testing::internal::CaptureStderr();
  Log::Info("no room");
  while (!LogDebug::Instance()->GetCurrentLogFilePath()) std::this_thread::yield();
  Log::Info("still no room");
  LogDebug::Instance()->Destroy();
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              HasSubstr("can't write the log file: No space left"));

  // Removes the link and not the device, so the path is free for a real file.
  fs::remove(path);
  Start();
  Log::Info("room again");
  LogDebug::Instance()->Destroy();
  // The lines that failed are lost and don't turn up in the new file.
  EXPECT_THAT(Files(), ElementsAre(kMark + std::string("Logroom again\n\n")));
}

TEST_F(LogCapture, EveryRestartCapturesAgain) {
  Time::SetManual(true);
  std::vector<std::string> expected;
  for (int cycle = 0; cycle < 10; ++cycle) {
    Start();
    Log::Info("cycle {0}", cycle);
    // The cleanup runs first, as at a restart, and the capture must still end properly and start
    // again in the next round.
    StaticVariableCleanupManager::CleanupAll();
    LogDebug::Unsubscribe();
    LogDebug::Instance()->Destroy();
    Log::Info("between");
    // Moves the clock on, so that each cycle gets a file of its own.
    Time::Advance(1);
    expected.push_back(kMark + fmt::format("Logcycle {}\n\n", cycle));
  }
  EXPECT_EQ(Files(), expected);
}

TEST_F(LogCapture, PruneKeepsTheFilesLastUsedAndTheOneBeingWritten) {
  WriteBatch("being written");
  const std::string current = *LogDebug::Instance()->GetCurrentLogFilePath();
  const fs::path folder = fs::path(current).parent_path();
  const auto now = fs::file_time_type::clock::now();
  fs::last_write_time(current, now - std::chrono::hours(1000));
  // Even numbers go into the folder and odd ones into a subfolder, so pruning must look into both.
  // File i is dated i seconds after file 0, which makes the numbers the order of age.
  const auto fill = [&](int count) {  // file 0 is the oldest
    for (int i = 0; i < count; ++i) {
      const fs::path path = folder / (i % 2 == 0 ? "" : "sub") / fmt::format("{}.txt", i);
      fs::create_directories(path.parent_path());
      std::ofstream(path) << "x";
      // Access times are as old as the files: as on a device that doesn't keep them.
      timespec times[2] = {{1'000'000 + i, 0}, {1'000'000 + i, 0}};
      utimensat(AT_FDCWD, path.c_str(), times, 0);
    }
  };
  // Lists the numbers of the filled files that are left; the log file itself has another extension
  // and isn't counted.
  const auto remaining = [&] {
    std::vector<int> numbers;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      if (entry.path().extension() == ".txt") numbers.push_back(std::stoi(entry.path().stem()));
    }
    std::ranges::sort(numbers);
    return numbers;
  };

  // Drops the lines recorded so far, so that the next look shows only those of the pruning.
  quiet_.Take();
  fill(48);
  LogDebug::Instance()->DeleteOldLogFiles();
  // 48 files and the current one are few enough: nothing goes, and only the start is logged.
  EXPECT_EQ(remaining().size(), 48u);
  EXPECT_THAT(quiet_.Take(), ElementsAre("Warning: DeleteOldLogFiles start"));

  fill(74);
  LogDebug::Instance()->DeleteOldLogFiles();
  // Of 74 files the 45 oldest go, numbers 0 to 44. That leaves 45 to 73, which is 29, and the
  // current one.
  EXPECT_EQ(remaining().size(), 29u);
  EXPECT_EQ(remaining().front(), 45);
  EXPECT_TRUE(fs::exists(current));
  EXPECT_THAT(quiet_.Take(),
              ElementsAre("Warning: DeleteOldLogFiles start", "Warning: DeleteOldLogFiles end"));
}

TEST_F(LogCapture, OldFilesGoWhileNewOnesAreWritten) {
  // Sets a small limit and keeps the old value, which the end of the test puts back, as the
  // fixture doesn't.
  const uint32_t most = LogDebug::MAX_FILE_COUNT.exchange(6);
  const uint32_t surplus = LogDebug::DELETE_FILE_COUNT.exchange(2);
  Time::SetManual(true);
  // Any file is past this size after one line, so each of the 20 lines opens a new one.
  LogDebug::MAX_SIZE = 1;
  for (int i = 0; i < 20; ++i) {
    WriteBatch(fmt::format("line {}", i));
    Time::Advance(1);
    EXPECT_LE(Files().size(), 6u);
  }
  EXPECT_THAT(Files().back(), HasSubstr("line 19"));
  LogDebug::MAX_FILE_COUNT = most;
  LogDebug::DELETE_FILE_COUNT = surplus;
}

// LOG_LINES sets how many lines there are in all; the full run has 1000000.
TEST_F(LogCapture, EightThreadsLoseNothingThatFits) {
  constexpr int kThreads = 8;
  const char* wanted = std::getenv("LOG_LINES");
  const int each = (wanted == nullptr ? 40'000 : std::atoi(wanted)) / kThreads;
  // 4 bytes for each line, while the shortest takes 20, so the limit is passed on the way and
  // files change under load.
  LogDebug::MAX_SIZE = each * kThreads * 4;
  // Room for all lines at once, so none is dropped however slow the disk is.
  LogDebug::Instance()->SetMaxCachedCount(each * kThreads);
  {
    // The threads are joined at the end of this block, so all lines are logged before Destroy.
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < kThreads; ++thread) {
      threads.emplace_back([=] {
        for (int line = 0; line < each; ++line) Log::Info("thread {0} line {1}", thread, line);
      });
    }
  }
  LogDebug::Instance()->Destroy();

  const std::vector<std::string> files = Files();
  std::vector<int> next(kThreads, 0);
  for (const std::string& file : files) {
    // Only the last file may be small; the others must have ended because they grew past the
    // limit.
    const bool isLast = &file == &files.back();
    EXPECT_TRUE(isLast || static_cast<int64_t>(file.size()) > LogDebug::MAX_SIZE);
    ASSERT_TRUE(file.starts_with(kMark));
    std::vector<std::string> lines = scenix::Split(file.substr(3), '\n');
    // Each entry takes two lines, the text and an empty trace, hence the steps of 2. The condition
    // leaves out the empty rest after the last line break.
    for (size_t i = 0; i + 1 < lines.size(); i += 2) {
      int thread = 0;
      int line = 0;
      ASSERT_EQ(std::sscanf(lines[i].c_str(), "Logthread %d line %d", &thread, &line), 2)
          << lines[i];
      // Lines of different threads may mix, but those of one thread must count up without a gap,
      // also from one file to the next.
      ASSERT_EQ(line, next.at(static_cast<size_t>(thread))++);
    }
  }
  EXPECT_THAT(next, testing::Each(each));
}

}  // namespace
}  // namespace Druv::Base
