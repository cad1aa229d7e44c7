/*
 * Feeds Input with touches and keys and checks what a game sees after each step of the frame loop.
 * What is fed in shows only from the next step on, so the tests alternate between the two. The
 * state lies in static classes, so the fixture resets the loop before and after each test.
 */
#include "engine/device/input.h"

#include <gtest/gtest.h>

#include "engine/frame/frame_loop.h"

namespace scenix {
namespace {

class InputTest : public testing::Test {
 protected:
  InputTest() { FrameLoop::Reset(); }
  ~InputTest() override { FrameLoop::Reset(); }
  static void Step() { FrameLoop::Step(0.03); }
};

TEST_F(InputTest, QuickTapIsSeenInAllItsPhases) {
  Input::PressTouch(3, {10, 20});
  Input::MoveTouch(3, {11, 20});
  // Both moves end up in the frame of the release: from x 10 to 13, a single delta of 3.
  Input::MoveTouch(3, {13, 20});
  Input::ReleaseTouch(3);
  Input::PressTouch(3, {50, 50});
  EXPECT_TRUE(Input::GetTouches().empty());

  Step();
  ASSERT_EQ(Input::GetTouches().size(), 1u);
  EXPECT_EQ(Input::GetTouches()[0].phase, TouchPhase::Began);
  EXPECT_EQ(Input::GetTouches()[0].position, Vector2(10, 20));
  EXPECT_TRUE(Input::WasPointerPressed());
  EXPECT_TRUE(Input::WasAnythingPressed());

  Step();
  EXPECT_EQ(Input::GetTouches()[0].phase, TouchPhase::Ended);
  EXPECT_EQ(Input::GetTouches()[0].delta, Vector2(3, 0));
  EXPECT_TRUE(Input::WasPointerReleased());
  // The finger going up isn't a press, so this is false although the touch is still listed.
  EXPECT_FALSE(Input::WasAnythingPressed());

  Step();
  EXPECT_EQ(Input::GetTouches()[0].phase, TouchPhase::Began);
  EXPECT_EQ(Input::GetPointerPosition(), Vector2(50, 50));
  Step();
  EXPECT_EQ(Input::GetTouches()[0].phase, TouchPhase::Stationary);
}

TEST_F(InputTest, PointerFollowsTheFirstFingerOnly) {
  Input::PressTouch(1, {1, 1});
  Step();
  Input::PressTouch(2, {2, 2});
  // Finger 2 came down while finger 1 was the pointer, so lifting finger 1 doesn't hand the
  // pointer on to it.
  Input::ReleaseTouch(1);
  Step();
  EXPECT_EQ(Input::GetTouches().size(), 2u);
  EXPECT_TRUE(Input::WasPointerReleased());
  Step();
  EXPECT_EQ(Input::GetTouches().size(), 1u);
  EXPECT_FALSE(Input::IsPointerHeld());
  EXPECT_EQ(Input::GetPointerPosition(), Vector2(1, 1));
}

TEST_F(InputTest, KeyPressedAndReleasedWithinAFrameIsSeen) {
  Input::PressKey(Input::kBackKey);
  Input::ReleaseKey(Input::kBackKey);
  Input::PressKey("a");
  Step();
  EXPECT_TRUE(Input::WasKeyPressed("escape"));
  EXPECT_FALSE(Input::IsKeyHeld("escape"));
  Step();
  EXPECT_FALSE(Input::WasKeyPressed("escape"));
  EXPECT_TRUE(Input::IsKeyHeld("a"));
  EXPECT_FALSE(Input::WasAnythingPressed());
}

}  // namespace
}  // namespace scenix
