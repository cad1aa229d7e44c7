/*
 * Checks what listeners of the log receive: the text, the stack that goes with it, and the lines
 * that reach them while listeners fail, leave or change on another thread. The listeners belong to
 * the whole process, so the fixture records the ones a test adds through Listen and takes them
 * away afterwards. It also keeps the lines off the terminal meanwhile.
 */
#include "engine/base/log.h"

#include <string>
#include <thread>
#include <utility>
#include <vector>

#include <fmt/core.h>
#include <gtest/gtest.h>

namespace scenix {
namespace {

class LogTest : public testing::Test {
 protected:
  LogTest() { Log::SetTerminal(false); }
  ~LogTest() override {
    // Must happen, as the listeners refer to locals of a test that has ended. One that has already
    // removed itself does no harm: Remove just returns false.
    for (const auto& listener : added_) Log::Listeners().Remove(listener);
    Log::SetTerminal(true);
  }
  void Listen(LogListeners::Listener listener) {
    added_.push_back(listener);
    Log::Listeners().Add(std::move(listener));
  }
  std::vector<LogListeners::Listener> added_;
};

TEST_F(LogTest, OnlyFailuresCarryAStack) {
  std::vector<std::pair<std::string, std::string>> lines;
  Listen([&](const LogLine& line) {
    // Copies both views, since the text of a line need not outlive the call.
    lines.emplace_back(fmt::format("{} {}", ToText(line.level), line.text), line.stack);
  });
  Log::Info("{as it stands}");
  Log::Warning("{0} of {1}", 1, true);
  Log::Error("no file");
  Log::Exception(Error("bad script", "main.lua:3"));
  ASSERT_EQ(lines.size(), 4u);
  EXPECT_EQ(lines[0], std::pair(std::string("Log {as it stands}"), std::string()));
  EXPECT_EQ(lines[1], std::pair(std::string("Warning 1 of True"), std::string()));
  EXPECT_EQ(lines[2].first, "Error no file");
  // An error without a trace gets the call stack of the thread, whose entries start with the file
  // name of the running program.
  EXPECT_NE(lines[2].second.find("engine_test+0x"), std::string::npos) << lines[2].second;
  EXPECT_EQ(lines[3], std::pair(std::string("Exception bad script"), std::string("main.lua:3")));
}

TEST_F(LogTest, TheFirstLineThatTellsAScriptsErrorHasItsTraceback) {
  std::vector<std::string> lines;
  Listen([&](const LogLine& line) {
    if (line.stack.starts_with("stack traceback:")) lines.emplace_back(line.text);
  });
  try {
    throw Error("main:3: no luck", "stack traceback:\n\tmain:3: in function 'play'");
  } catch (const std::exception& error) {
    // Doesn't contain the error's text, so it neither gets the traceback nor uses it up for the
    // warning that follows.
    Log::Info("another try");
    Log::Warning("the callback failed: {0}", error.what());
    Log::Error("sent: {0}", error.what());
  }
  // Outside of the handler no exception is current, so the same words alone bring no traceback.
  Log::Error("main:3: no luck");
  EXPECT_EQ(lines, std::vector<std::string>{"the callback failed: main:3: no luck"});
}

TEST_F(LogTest, AListenerMayLogFailAndLeave) {
  int calls = 0;
  LogListeners::Listener once = [&](const LogLine&) {
    ++calls;
    // Reaches no listener, as this thread is already inside one; otherwise it would call itself
    // without end.
    Log::Info("from the listener");
    Log::Listeners().Remove(added_[0]);
    throw Error("listener is broken");
  };
  Listen(once);
  int others = 0;
  Listen([&](const LogLine&) { ++others; });
  Log::Info("first");
  Log::Info("second");
  EXPECT_EQ(calls, 1);
  // The first line goes on to the second listener although the one before it left and threw: the
  // walk is over the list as it was when the line came.
  EXPECT_EQ(others, 2);
}

TEST_F(LogTest, ListenersChangeWhileThreadsLog) {
  std::atomic<int> heard{0};
  Listen([&](const LogLine&) { ++heard; });
  std::vector<std::jthread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([] {
      for (int line = 0; line < 500; ++line) Log::Info("line {0}", line);
    });
  }
  const LogListeners::Listener passing = [](const LogLine&) {};
  for (int i = 0; i < 100; ++i) {
    Log::Listeners().Add(passing);
    EXPECT_TRUE(Log::Listeners().Remove(passing));
  }
  // Joins the threads, so that all 4 * 500 lines are counted before the comparison.
  threads.clear();
  EXPECT_EQ(heard, 2000);
}

}  // namespace
}  // namespace scenix
