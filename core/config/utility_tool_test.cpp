/*
 * Checks text differences, object paths, the tick, the file checksum and the choice of season
 * against small worked cases. Several tests change state that the whole process shares, such as
 * the clock, the stored season and the ServerMark delegate, and reset it at their end for the
 * tests that follow. Recorded log lines are part of what is compared.
 */
#include "core/config/utility_tool.h"

#include <utility>

#include <gmock/gmock.h>

#include "core/config/season_manager.h"
#include "engine/base/log_recorder.h"
#include "engine/device/preferences.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/scene/scene_object.h"

namespace Druv::Base {
namespace {

using testing::ElementsAre;

struct DiffCase {
  const char* first;
  const char* second;
  const char* firstPart;
  const char* secondPart;
  // The value returned, which can be -1 even though both parts are filled.
  int start;
};

TEST(UtilityTool, FindsWhatLiesBetweenEqualEnds) {
  scenix::LogRecorder log;
  // The last row holds a character of two UTF-16 units. Its start is 1 and its end 2 in four
  // units, so the part has 4 - 1 - 2 + 1 = 2 and takes the pair whole.
  const DiffCase cases[] = {
      {"abXcd", "abYYcd", "X", "YY", 2},
      {"XYcd", "ABcd", "XY", "AB", 0},
      {"aab", "aac", "b", "c", -1},
      {"一\xF0\x9F\x98\x80二", "一三四二", "\xF0\x9F\x98\x80", "三四", 1},
  };
  for (const DiffCase& each : cases) {
    std::string first;
    std::string second;
    EXPECT_EQ(UtilityTool::GetDiffStr(each.first, each.second, first, second), each.start);
    EXPECT_EQ(first, each.firstPart);
    EXPECT_EQ(second, each.secondPart);
  }
  // Taking the lines also empties the recorder, so the check at the end sees only what the later
  // calls write.
  EXPECT_EQ(log.Take().front(), "Log: GetDiffStr:abXcd,abYYcd,X,YY,2");

  std::string part = "kept";
  // In the first two pairs the shorter text is the end of the other, so no difference is found
  // from behind. abc and abXbc have start 2 and end 3, which overlap in the three units of abc.
  for (const auto& [first, second] : {std::pair("ab", "xab"), {"", "x"}, {"abc", "abXbc"}}) {
    EXPECT_THROW(UtilityTool::GetDiffStr(first, second, part, part), scenix::Error);
    EXPECT_EQ(part, "kept");
  }
  // Equal texts do clear the outputs, unlike a throw, and return before the log line.
  EXPECT_EQ(UtilityTool::GetDiffStr("abc", "abc", part, part), -1);
  EXPECT_EQ(part, "");
  EXPECT_TRUE(log.Take().empty());
}

TEST(UtilityTool, FindsTheDifferencesOfAList) {
  std::vector<std::string> parts;
  // Start and end are both 3, counted from their own sides, so the lengths 7, 6 and 8 leave 2, 1
  // and 3 units.
  UtilityTool::GetDiffStrs({"ui/aa.x", "ui/b.x", "ui/cdc.x"}, parts);
  EXPECT_THAT(parts, ElementsAre("aa", "b", "cdc"));
  UtilityTool::GetDiffStrs({"a", "", "b"}, parts);
  EXPECT_THAT(parts, ElementsAre("a", "", "b"));
  EXPECT_THROW(UtilityTool::GetDiffStrs({}, parts), scenix::Error);
  // Equal texts throw in a list, where GetDiffStr returns -1.
  EXPECT_THROW(UtilityTool::GetDiffStrs({"same", "same"}, parts), scenix::Error);
}

TEST(UtilityTool, WritesThePathOfAnObject) {
  const auto root = scenix::SceneObject::Create("Root")->GetTransform();
  const auto middle = scenix::SceneObject::Create("Middle")->GetTransform();
  const auto leaf = scenix::SceneObject::Create("Leaf")->GetTransform();
  middle->SetParent(root);
  leaf->SetParent(middle);
  EXPECT_EQ(UtilityTool::CopyPathTo(leaf, nullptr), "Root/Middle/Leaf");
  // The given root opens the path itself; what lies above it is left out.
  EXPECT_EQ(UtilityTool::CopyPathTo(leaf, middle), "Middle/Leaf");
  EXPECT_EQ(UtilityTool::CopyPathTo(root, nullptr), "Root");
  EXPECT_EQ(UtilityTool::CopyPathTo(leaf, leaf), "Leaf");
  scenix::FrameLoop::Reset();
}

TEST(UtilityTool, TheTickFollowsTheSteadyClock) {
  scenix::Time::SetManual(true);
  // Only the difference is compared, as an earlier call may already have fixed the start of the
  // count.
  const int32_t before = UtilityTool::GetTickCount();
  scenix::Time::Advance(1.5);
  EXPECT_EQ(UtilityTool::GetTickCount() - before, 1500);
  scenix::Time::SetManual(false);
}

TEST(UtilityTool, AMissingFileHasNoChecksum) {
  EXPECT_EQ(UtilityTool::File2CRC32(testing::TempDir() + "no such file"), 0);
}

TEST(SeasonManager, TheServersMarkComesFirst) {
  scenix::LogRecorder log;
  std::optional<std::string> mark;
  // The delegate refers to the local mark, so it has to be removed before this test returns.
  SeasonManager::ServerMark = [&] { return mark; };
  EXPECT_EQ(SeasonManager::GetSeasonPath(), "");
  EXPECT_TRUE(log.Take().empty());
  scenix::Preferences::SetInt("CurrentSeason", 7);
  EXPECT_EQ(SeasonManager::GetSeasonPath(), "se/s7/");
  mark = "s3";
  EXPECT_EQ(SeasonManager::GetSeasonPath(), "se/s3/");
  EXPECT_THAT(log.Take(), ElementsAre("Log: GetCurrentSeason: useSeMark:s3",
                                      "Log: GetCurrentSeason: curSeason:3"));
  // Three ways to fall back to the stored 7: an empty mark isn't parsed, S3 keeps its capital and
  // is no number, and s0 gives 0.
  for (const char* useless : {"", "S3", "s0"}) {
    mark = useless;
    EXPECT_EQ(SeasonManager::GetCurrentSeason(), 7) << useless;
  }
  scenix::Preferences::Delete("CurrentSeason");
  SeasonManager::ServerMark = nullptr;
}

}  // namespace
}  // namespace Druv::Base
