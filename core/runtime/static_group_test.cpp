#include "core/runtime/static_group.h"

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "core/runtime/test_statics.h"
#include "engine/base/error.h"

namespace Druv::Base {

struct GroupedExample {
  static scenix::SharedRef<int> MakeShared() { return std::make_shared<int>(7); }

  static StaticGroup perStart;
  static StaticGroup perProcess;
  static std::vector<int> timeouts;
  static std::string path;
  static std::atomic<bool> isOn;
  static scenix::SharedRef<int> shared;
  static int host;

  static constexpr int LIMIT = 3;
  static inline int forgotten = 0;
  static int Next() {
    static int turn = 0;
    return ++turn;
  }
};

StaticGroup GroupedExample::perStart;
StaticGroup GroupedExample::perProcess;
std::vector<int> GroupedExample::timeouts = perStart.Add(timeouts, {5, 10});
std::string GroupedExample::path = perStart.Add(path);
std::atomic<bool> GroupedExample::isOn = perStart.Add(isOn, true);
scenix::SharedRef<int> GroupedExample::shared = perStart.AddWith(
    shared, [] { shared = MakeShared(); }, &MakeShared);
int GroupedExample::host = perProcess.Add(host, 1);

namespace {

TEST(StaticGroups, ResetTheirOwnVariablesAgainAndAgain) {
  using E = GroupedExample;
  for (int start = 0; start < 3; ++start) {
    EXPECT_THAT(E::timeouts, testing::ElementsAre(5, 10));
    EXPECT_EQ(E::path, "");
    EXPECT_TRUE(E::isOn);
    EXPECT_EQ(*E::shared, 7);
    E::timeouts.push_back(15);
    E::path = "somewhere";
    E::isOn = false;
    *E::shared = 8;
    E::host = 2;
    E::perStart.Reset();
    EXPECT_EQ(E::host, 2);
  }
}

TEST(StaticGroups, AVariableThatJoinedNoneIsFound) {
  GroupedExample::forgotten = GroupedExample::Next();
  EXPECT_THAT(FindUngroupedStatics("Druv::Base::GroupedExample"),
              testing::UnorderedElementsAre("Druv::Base::GroupedExample::forgotten",
                                            "Druv::Base::GroupedExample::Next()::turn"));
  EXPECT_THROW(FindUngroupedStatics("Druv::Base::NoSuchClass"), scenix::Error);
}

}  // namespace
}  // namespace Druv::Base
