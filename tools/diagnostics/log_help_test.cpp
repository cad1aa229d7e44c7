#include "tools/diagnostics/log_help.h"

#include <gmock/gmock.h>

#include "engine/frame/time.h"
#include "tools/project/test_project.h"
#include "tools/project/text_files.h"

namespace global {
namespace {

using namespace scenix;
using testing::MatchesRegex;
using LogHelpTest = tools::TestProject;

TEST_F(LogHelpTest, FightLogHasTheLatestStepsNewestFirst) {
  Time::SetManual(true);
  LogHelp steps;
  steps.Log("dropped");
  EXPECT_THAT(log.Take()[0],
              MatchesRegex("Log: LogHelp:dropped==now:..:.. lastItvl:6[0-9]{10}.* since_start:0"));
  for (int i = 0; i < 9999; ++i) steps.Log("many");
  Time::Advance(7);
  steps.Reset();
  Time::Advance(1);
  steps.Log("a");
  Time::Advance(0.5);
  steps.Log("b");
  steps.PrintAll();
  const std::string file = Format("../Log/LogHelp/{0}_Fightlog.txt", Time::UtcTicks());
  Time::SetManual(false);

  EXPECT_TRUE(log.Take().back() == "Warning: " + Read(file));
  const Texts lines = tools::ReadLines(file);
  ASSERT_EQ(lines.size(), 10001u);
  EXPECT_THAT(lines.front(), MatchesRegex("LogHelp:b==.* lastItvl:0.5 since_start:1.5"));
  EXPECT_THAT(lines.back(), MatchesRegex("LogHelp:many==.*"));
}

}  // namespace
}  // namespace global
