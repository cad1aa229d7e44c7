#include "assets/bundles/debug_secret.h"

#include <vector>

#include <gtest/gtest.h>

#include "engine/device/device.h"
#include "engine/device/input.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"

namespace Druv::Base {
namespace {

struct Tap {
  double pause;  // in seconds, before it
  float third;   // of the screen, 0 to 3
};

// Whether the code 3 1 2 is complete after these taps, at the check after the last.
bool IsEntered(const std::vector<Tap>& taps) {
  DebugSecret secret({3, 1, 2});
  const auto width = static_cast<float>(scenix::Device::Profile().screenWidth);
  for (const Tap& tap : taps) {
    scenix::FrameLoop::Step(tap.pause);
    scenix::Input::PressTouch(1, {tap.third * width / 3, 100});
    scenix::FrameLoop::Step(0);
    EXPECT_FALSE(secret.Check());
    scenix::Input::ReleaseTouch(1);
  }
  scenix::FrameLoop::Step(0);
  return secret.Check() && secret.IsChecked();
}

TEST(DebugSecret, IsACodeOfQuickTaps) {
  scenix::Time::SetManual(true);
  EXPECT_TRUE(IsEntered({{9, 2.5f}, {0.9, 0.1f}, {0.9, 1.5f}}));
  EXPECT_TRUE(IsEntered({{9, 2}, {0.9, 0}, {0.9, 1}}));  // a border belongs to the right
  EXPECT_TRUE(IsEntered({{0, 0.5f}, {0, 2.5f}, {0.4, 2.5f}, {0.4, 0.1f}, {0, 1.5f}}));
  EXPECT_FALSE(IsEntered({{0, 2.5f}, {0.5, 0.1f}, {1.1, 1.5f}}));
  EXPECT_FALSE(IsEntered({{0, 2.5f}, {1.1, 2.5f}, {0.5, 0.1f}, {0.5, 1.5f}}));  // swallowed
  EXPECT_TRUE(IsEntered({{0, 2.5f}, {1.1, 2.5f}, {0.5, 2.5f}, {0.5, 0.1f}, {0.5, 1.5f}}));
  scenix::Time::SetManual(false);
  scenix::FrameLoop::Reset();
}

}  // namespace
}  // namespace Druv::Base
