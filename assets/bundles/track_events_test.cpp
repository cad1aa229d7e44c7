/*
 * Checks what TrackEvent sends, stores and logs, through a handler that writes down each event as
 * its name followed by its JSON. Analytics works on static members and Preferences, so the fixture
 * clears the handlers, the shared properties and the two stored numbers before and after each
 * test. The tests set up stored values or further handlers first, then send and compare.
 */
#include "assets/bundles/track_events.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include <gmock/gmock.h>

#include "core/config/config.h"
#include "engine/base/log_recorder.h"
#include "engine/device/preferences.h"
#include "engine/object/json.h"

namespace Druv::Base {
namespace {

using scenix::Preferences;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

class TrackEvents : public testing::Test {
 protected:
  TrackEvents() {
    Reset();
    Analytics::trackEvent.Add([this](const std::string& event, const std::string& json) {
      sent_.push_back(event + json);
    });
  }
  // Has to clear the handlers, as the one added above points to this object.
  ~TrackEvents() override { Reset(); }
  static void Reset() {
    Analytics::trackEvent.Clear();
    Analytics::ForgetUserUniformProperties();
    Preferences::Delete("utc0_timestamp");
    Preferences::Delete("random_classify");
  }

  std::vector<std::string> sent_;
  scenix::LogRecorder log_;
};

TEST_F(TrackEvents, CarryWhatTheInstallationAlwaysSends) {
  Preferences::SetText("utc0_timestamp", "1700012345");
  Config::SetConfig("curExternalVersion", "1.2");
  const auto values = std::make_shared<scenix::ValueMap>(
      scenix::ValueMap{{"since_start_time", "mine"}, {"z", 1}, {"random_ver", "mine"}});
  // The 0 picks compact JSON, the form of the texts below. The event's name is one letter long, so
  // substr(1) leaves the JSON.
  Analytics::TrackEvent("b", values, 0);
  std::vector<std::string> keys;
  const scenix::Value json = scenix::ParseJson(sent_[0].substr(1));
  for (const auto& [key, value] : *json.AsMap()) keys.push_back(key);
  // Keys that the caller gave keep their places though two of their values are replaced; new ones
  // follow in the order they are set.
  EXPECT_THAT(keys, ElementsAre("since_start_time", "z", "random_ver", "curExternalVersion",
                                "utc0_timestamp"));
  EXPECT_THAT(sent_[0], HasSubstr(R"("z":1,"random_ver":2345,"curExternalVersion":"1.2",)"
                                  R"("utc0_timestamp":1700012345})"));
  EXPECT_EQ(Preferences::GetInt("random_classify"), 2345);
  Preferences::SetText("utc0_timestamp", "1700099999");
  EXPECT_EQ(Analytics::GetUserRandomClassify(), 2345) << "it stays with the installation";
  // Reset leaves the configuration alone, so the test takes its value back itself.
  Config::SetConfig("curExternalVersion", {});
}

TEST_F(TrackEvents, BeginAnewWhereTheStoredTimeIsDamaged) {
  // A space inside, no digits, and a number above the largest int64.
  for (const char* damaged : {"17 000", "yesterday", "99999999999999999999"}) {
    Preferences::SetText("utc0_timestamp", damaged);
    const int64_t now = Analytics::GetTimeStamp();
    const int64_t first = Analytics::GetFirstTimeStamp();
    EXPECT_GE(first, now) << damaged;
    EXPECT_EQ(Preferences::GetText("utc0_timestamp"), std::to_string(first));
  }
}

TEST_F(TrackEvents, AreLoggedAndSurviveTheirHandlers) {
  Analytics::trackEvent.Add(
      [](const std::string&, const std::string&) { throw std::runtime_error("{0}!"); });
  Analytics::TrackEvent("plain", nullptr);
  Analytics::TrackEvent("load_ab_internal_start", nullptr);
  Analytics::AddEventLogEgnoreFilter("quiet");
  Analytics::TrackEvent("quiet", nullptr);
  EXPECT_THAT(sent_, ElementsAre("plainnull", "load_ab_internal_startnull", "quietnull"));
  // Three events give one warning: load_ab_internal_start is ignored from the beginning, quiet
  // since the call above. The handler throws for each of them, and its {0} is logged as it stands.
  EXPECT_THAT(log_.Take(), ElementsAre("Warning: ABTrackEvent:plainnull", "Error: {0}!",
                                       "Error: {0}!", "Error: {0}!"));
  EXPECT_EQ(Analytics::ToJson(scenix::ValueList{1}, 7), "[\n  1\n]");
  EXPECT_THAT(log_.Take(), ElementsAre(StartsWith("Error: ")));
}

TEST_F(TrackEvents, ComeFromManyThreadsAtOnce) {
  // The fixture's handler adds to a plain vector, which several threads must not do at once.
  Analytics::trackEvent.Clear();
  std::atomic<int> events = 0;
  Analytics::trackEvent.Add([&](const std::string&, const std::string& json) {
    events += scenix::ParseJson(json)["utc0_timestamp"].ToInt() > 0;
  });
  // The time enters the shared properties only while they are empty, so this event has to come
  // before the first SetUserUniformProperty.
  Analytics::TrackEvent("first", scenix::ValueMap());
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([i] {
      for (int n = 0; n < 50; ++n) {
        Analytics::TrackEvent("e", {{"n", n}});
        Analytics::SetUserUniformProperty(std::to_string(i), n);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  // The first event, and 4 times 50 from the threads.
  EXPECT_EQ(events, 201);
}

}  // namespace
}  // namespace Druv::Base
