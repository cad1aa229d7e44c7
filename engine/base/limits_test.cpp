#include "engine/base/limits.h"

#include <functional>
#include <thread>

#include <gtest/gtest.h>

#include "engine/base/error.h"
#include "engine/base/guard.h"
#include "engine/base/log_recorder.h"

namespace scenix {
namespace {

TEST(Limits, EndlessRecursionIsAnErrorOnAnyThread) {
  const std::function<int()> descend = [&] {
    RequireStackRoom("a test");
    return descend() + 1;
  };
  EXPECT_THROW(descend(), Error);
  std::thread([&] { EXPECT_THROW(descend(), Error); }).join();
}

// With a limit on the depth alone, a walk that goes on after errors would take for ever here.
TEST(Limits, AWalkEndsSoonInANodeThatIsBothOfItsChildren) {
  LogRecorder log;
  int visits = 0;
  const std::function<void()> walk = [&] {
    const Inside inside(&visits, "a node");
    ++visits;
    Guard(walk);
    Guard(walk);
  };
  walk();
  EXPECT_EQ(visits, 4);
  EXPECT_EQ(log.Take().back(), "Exception: a node contains itself");
}

}  // namespace
}  // namespace scenix
