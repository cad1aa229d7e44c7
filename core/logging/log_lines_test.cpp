#include <algorithm>
#include <string>
#include <thread>

#include <gmock/gmock.h>

#include "core/logging/log_debug.h"
#include "core/logging/log_help_base.h"
#include "core/logging/trace_log.h"
#include "engine/base/error.h"
#include "engine/base/log_recorder.h"
#include "engine/frame/time.h"

namespace Druv::Base {
namespace {

using global::LogHelpBase;
using testing::ElementsAre;
using testing::EndsWith;
using testing::MatchesRegex;
using testing::SizeIs;

constexpr char kTime[] = "[0-9]{4}-[0-9]{2}-[0-9]{2}\\.[0-9]{2}-[0-9]{2}-[0-9]{2}-[0-9]{2}";

class LogLines : public testing::Test {
 protected:
  LogLines() {
    LogHelpBase::mTimeSinceStartMiliSecond();  // the first call logs its time
    log_.Take();
  }
  ~LogLines() override { scenix::Time::SetManual(false); }

  scenix::LogRecorder log_;
};

TEST_F(LogLines, TagAndTimeGoBeforeTheMessage) {
  LogDebug::LogError("{0} lost", "Net Debug");
  LogDebug::LogWarning("no tag");
  EXPECT_THAT(log_.Take(),
              ElementsAre(MatchesRegex(std::string("Error: Net Debug ") + kTime + " :\\{0\\} lost"),
                          "Warning: LogDebug no tag"));
}

TEST_F(LogLines, AStopwatchStopsOnce) {
  scenix::Time::SetManual(true);
  LogDebug::StopwatchTime("load", true);
  scenix::Time::Advance(1.5);
  LogDebug::StopwatchTime("load", false);
  scenix::Time::Advance(1);
  LogDebug::StopwatchTime("load", false);
  LogDebug::StopwatchTime("never", false);
  EXPECT_THAT(log_.Take(), ElementsAre("Log: load: 1500", "Log: load: 1500",
                                       "Error: No key exists; key: never"));
}

TEST_F(LogLines, MessagesCarryMilliseconds) {
  LogHelpBase::LogMessage(nullptr);
  LogHelpBase::LogErrorFormat("{0} of {1:F1}", {3, 2.0});
  LogHelpBase::LogErrorFormat("broken {", {3});
  LogHelpBase::bPrintT = false;
  LogHelpBase::LogMessage("quiet");
  LogHelpBase::LogError("quiet");
  LogHelpBase::LogErrorFormat("quiet", {});
  LogHelpBase::bPrintT = true;
  EXPECT_THAT(log_.Take(),
              ElementsAre(MatchesRegex("Log: [0-9]+-null"), MatchesRegex("Error: [0-9]+-3 of 2.0"),
                          MatchesRegex("Error: [0-9]+-broken \\{")));
}

TEST_F(LogLines, StepsAreKeptAndPrintedNewestFirst) {
  scenix::Time::SetManual(true);
  LogHelpBase steps;
  steps.Reset();
  scenix::Time::Advance(0.25);
  steps.Log("first");
  scenix::Time::Advance(2);
  steps.Log("second");
  steps.PrintAll();
  const std::string now = scenix::Time::UtcTimeText(LogDebug::kTimePicture);
  const auto lines = log_.Take();
  ASSERT_THAT(lines, SizeIs(1));
  EXPECT_THAT(lines[0], testing::StartsWith("Warning: LogHelp:second==now:" + now +
                                            " lastItvl:2 since_start:"));
  EXPECT_THAT(lines[0], testing::HasSubstr("\nLogHelp:first==now:"));
  EXPECT_THAT(lines[0], testing::HasSubstr(" lastItvl:0.25 "));

  for (int i = 0; i < 10000; ++i) steps.Log("more");
  steps.PrintAll();
  const std::string all = log_.Take().at(0);
  EXPECT_EQ(std::count(all.begin(), all.end(), '\n') + 1, 10001);
  EXPECT_EQ(all.find("LogHelp:first"), std::string::npos);
  EXPECT_NE(all.find("LogHelp:second"), std::string::npos);
}

TEST_F(LogLines, TheTracebackIsAddedWhenThereIsOne) {
  EXPECT_EQ(TraceLog::PrintError("null prefab"), "null prefab||");
  TraceLog::PrintTraceBack = [] { return std::string("main.lua:3"); };
  TraceLog::PrintWarning("slow");
  std::thread([] { TraceLog::PrintLog("from a worker"); }).join();
  TraceLog::PrintTraceBack = []() -> std::string { throw scenix::Error("scripts are gone"); };
  TraceLog::PrintLog("still here");
  TraceLog::PrintTraceBack = nullptr;
  EXPECT_THAT(log_.Take(), ElementsAre("Error: null prefab||", "Warning: slow||main.lua:3",
                                       "Log: from a worker||", EndsWith("scripts are gone"),
                                       "Log: still here||"));
}

}  // namespace
}  // namespace Druv::Base
