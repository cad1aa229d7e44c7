#include "assets/bundles/retry_rounds.h"

#include <vector>

#include <gmock/gmock.h>

namespace Druv::Base {
namespace {

bool hasNetwork = true;

// Runs to the beginning of the next round, which a download that fails at `now` waits for, and
// gives the seconds until then.
double WaitFrom(double& now, RetryRounds& rounds) {
  const double failed = now;
  const int32_t round = rounds.Join(now);
  while (!rounds.HasBegun(round)) rounds.Update(now += 0.25);
  return now - failed;
}

TEST(RetryRounds, ComeLessOftenUntilSomethingArrivesOrTheNetworkIsBack) {
  RetryRounds rounds([] { return hasNetwork; });
  double now = 100;
  std::vector<double> waits;
  for (int i = 0; i < 7; ++i) waits.push_back(WaitFrom(now, rounds));
  EXPECT_THAT(waits, testing::ElementsAre(1, 2, 4, 8, 16, 30, 30));

  rounds.NoteArrival(now);
  EXPECT_EQ(WaitFrom(now, rounds), 1);
  EXPECT_EQ(WaitFrom(now, rounds), 2);

  // Both also end a pause that has begun.
  for (const bool isArrival : {true, false}) {
    for (int i = 0; i < 5; ++i) WaitFrom(now, rounds);
    const int32_t round = rounds.Join(now);
    hasNetwork = isArrival;
    rounds.Update(now += 2);
    EXPECT_FALSE(rounds.HasBegun(round));
    hasNetwork = true;
    if (isArrival) rounds.NoteArrival(now);
    rounds.Update(now += 1);
    rounds.Update(now += 1);
    EXPECT_TRUE(rounds.HasBegun(round)) << isArrival;
  }
}

TEST(RetryRounds, AreTheSameForAllThatFailInBetween) {
  RetryRounds rounds([] { return true; });
  const int32_t round = rounds.Join(10);
  EXPECT_EQ(rounds.Join(10.9), round);
  rounds.Update(11);
  EXPECT_TRUE(rounds.HasBegun(round));
  EXPECT_EQ(rounds.GetSize(), 2);
  EXPECT_TRUE(rounds.TakeTurnToTell());
  EXPECT_FALSE(rounds.TakeTurnToTell());
  EXPECT_EQ(rounds.Join(11), round + 1);
}

}  // namespace
}  // namespace Druv::Base
