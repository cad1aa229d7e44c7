/*
 * Plays one sequence of starts and finishes through the static request statistics and checks the
 * JSON and the totals along the way. The sequence runs in a child process, and its failures reach
 * the parent through the exit code.
 */
#include "assets/download/web_request_track.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "assets/download/test_catalog.h"
#include "engine/base/log_recorder.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"
#include "engine/object/json.h"

namespace Druv::Base {
namespace {

void TrackBatches() {
  const scenix::LogRecorder log;
  const std::string bundle = scenix::Device::StreamingAssetsPath() + "/AssetBundles/Android/ui/a_" +
                             std::string(32, '9') + ".bundle";
  const auto catalog = TestCatalog::Make("");
  catalog->remote->Set("ui/a.bundle", {"", 2048, 0});

  // At -1 neither Start nor Track touches the batch, so "off" is missing from the counts below.
  WebRequestTrack::StatusLevel = -1;
  WebRequestTrack::Start("off");
  EXPECT_EQ(WebRequestTrack::Track("t")->tag, std::nullopt);
  WebRequestTrack::StatusLevel = 1;
  WebRequestTrack::Start(bundle);
  WebRequestTrack::Start(bundle);
  WebRequestTrack::Finish(bundle, uint64_t{0}, std::nullopt);
  // The third start, and the first after a finish, hence RetryTimes 2 and RepeatTimes 1.
  WebRequestTrack::Start(bundle);
  // Level 0 still records, but "other" gets no name and no remote size.
  WebRequestTrack::StatusLevel = 0;
  WebRequestTrack::Start("other");
  WebRequestTrack::Finish("other", uint64_t{4096}, "late");
  WebRequestTrack::Finish("unknown", uint64_t{1}, std::nullopt);

  const scenix::Value batch = scenix::ParseJson(*WebRequestTrack::Print());
  EXPECT_EQ(batch["totalCount"].ToInt(), 2);
  EXPECT_EQ(batch["totalDownloadSize"].ToInt(), 4096);
  EXPECT_EQ(batch["totalRemoteSize"].ToInt(), 2048);
  const scenix::Value& unit = batch["assets"][bundle];
  EXPECT_EQ(unit["Name"], scenix::Value("ui/a.bundle"));
  EXPECT_EQ(unit["RetryTimes"].ToInt(), 2);
  EXPECT_EQ(unit["RepeatTimes"].ToInt(), 1);
  EXPECT_FALSE(unit["Result"].ToBool());
  EXPECT_TRUE(batch["assets"]["other"]["Name"].IsNone());
  EXPECT_TRUE(batch["assets"]["other"]["Result"].ToBool());

  EXPECT_EQ(WebRequestTrack::Track("first")->totalCount, 2u);
  EXPECT_EQ(WebRequestTrack::Track("second")->tag, std::nullopt);
  WebRequestTrack::Start("more");
  const auto all = WebRequestTrack::TrackAll("all");
  // The closed batch "first" and the open one holding "more". The three URLs are the bundle,
  // "other" and "more".
  EXPECT_EQ(all->fragmentCount, 2u);
  EXPECT_EQ(all->totalCount, 3u);
  EXPECT_EQ(all->totalSize, 4096u);
  EXPECT_THAT(*WebRequestTrack::PrintAll(), testing::HasSubstr("\"Tag\": \"first\""));
}

// In a process of its own, because the batches of a process are never forgotten.
TEST(WebRequestTrack, CountsRequestsInBatches) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  // _Exit ends the child without running destructors or exit handlers; HasFailure turns a failed
  // check into exit code 1.
  EXPECT_EXIT((TrackBatches(), std::_Exit(HasFailure())), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace Druv::Base
