/*
 * Checks the maths helpers with small cases whose results can be worked out by hand. Exact
 * comparison is used where the floats come out exact, Near or a tolerance where roots and sines
 * round.
 */
#include <gtest/gtest.h>

#include "engine/math/color.h"
#include "engine/math/curve.h"
#include "engine/math/rotation.h"
#include "engine/math/shapes.h"
#include "engine/math/test_near.h"
#include "engine/math/vectors.h"

namespace scenix {
namespace {

TEST(ScalarTest, AnyNumberBecomesAWholeOne) {
  EXPECT_EQ(TruncateToInt(-1.9), -1);
  EXPECT_EQ(TruncateToInt(1e30), INT32_MAX);
  EXPECT_EQ(TruncateToInt(NAN), 0);
  EXPECT_EQ(RoundToInt(2.5), 2);
  EXPECT_EQ(RoundToInt(3.5), 4);
}

TEST(ScalarTest, AnglesAndRoundsWrapBelowZeroToo) {
  // -1 / 4 rounds down to -1, and -1 + 4 = 3.
  EXPECT_EQ(Repeat(-1, 4), 3);
  // 5 lies 1 beyond the turning point 4, so the way back has reached 3.
  EXPECT_EQ(PingPong(5, 4), 3);
  EXPECT_EQ(DeltaAngle(350, 10), 20);
  EXPECT_EQ(DeltaAngle(10, 350), -20);
}

TEST(ScalarTest, ASpringArrivesWithoutPassingItsTarget) {
  float value = 0;
  // Starts fast towards the target, which is what would carry a plain spring past it.
  float velocity = 50;
  for (int step = 0; step < 100; ++step) {
    value = SmoothDamp(value, 1, velocity, 0.3f, 0.05f);
    ASSERT_LE(value, 1);
  }
  EXPECT_NEAR(value, 1, 1e-4);
  // A top speed of 2 over a time of 0.1 allows a step of 0.2 at most, however far the target is.
  EXPECT_LE(SmoothDamp(0, 100, velocity, 0.3f, 0.1f, 2), 0.2f);
}

TEST(RotationTest, TurnsToAnyDirection) {
  // The second direction is opposite to z and needs the half turn; the third is parallel to the
  // default up, where LookRotation falls back to FromToRotation.
  for (const Vector3 to : {Vector3(1, 2, 3), Vector3(0, 0, -1), Vector3(0, 5, 0)}) {
    EXPECT_TRUE(Near(LookRotation(to) * Vector3(0, 0, 1), Normalized(to)));
    EXPECT_TRUE(Near(FromToRotation({0, 0, 2}, to) * Vector3(0, 0, 1), Normalized(to)));
  }
  EXPECT_TRUE(Near(ToEuler(LookRotation({1, 0, 0})), {0, 90, 0}));
  EXPECT_EQ(LookRotation(Vector3(0)), kNoRotation);
  // Halfway in length as well as in angle: length 2 at 45 degrees.
  EXPECT_TRUE(Near(Slerp(Vector3(1, 0, 0), Vector3(0, 3, 0), 0.5f), {1.4142f, 1.4142f, 0}));
}

TEST(ShapesTest, RaysMeetOnlyWhatIsAhead) {
  const Bounds box{{0, 0, 5}, {1, 1, 1}};
  EXPECT_EQ(box.Raycast({{0, 0, 0}, {0, 0, 1}}), 4);
  // The ray starts in the middle of the box, so it is entered at once.
  EXPECT_EQ(box.Raycast({{0, 0, 5}, {1, 0, 0}}), 0);
  EXPECT_FALSE(box.Raycast({{0, 0, 0}, {0, 0, -1}}));
  EXPECT_FALSE(box.Raycast({{2, 0, 0}, {0, 0, 1}}));
  // The normal of length 2 is made a unit, which puts the plane at height 1, 3 below the rays'
  // origin.
  const Plane ground = Plane::Through({0, 1, 0}, {0, 2, 0});
  EXPECT_EQ(ground.Raycast({{0, 4, 0}, {0, -1, 0}}), 3);
  EXPECT_FALSE(ground.Raycast({{0, 4, 0}, {0, 1, 0}}));
  EXPECT_FALSE(ground.Raycast({{0, 4, 0}, {1, 0, 0}}));
}

TEST(ShapesTest, ATurnedBoxGetsANewBoxAroundIt) {
  // Scaling takes the centre to x = 2, the turn takes x to -z, and the move adds 5 to y. The
  // extents 2, 2, 3 swap x and z likewise.
  const Bounds box = Bounds{{1, 0, 0}, {1, 2, 3}}.Transformed(
      Compose({0, 5, 0}, FromEuler({0, 90, 0}), {2, 1, 1}));
  EXPECT_TRUE(Near(box.center, {0, 5, -2}));
  EXPECT_TRUE(Near(box.extents, {3, 2, 2}));
}

TEST(CurveTest, FollowsItsSlopesAndIsFlatOutside) {
  EXPECT_FLOAT_EQ(Curve::Linear(1, 0, 3, 8).Evaluate(1.5f), 2);
  const Curve ease = Curve::EaseInOut(0, 0, 1, 1);
  EXPECT_FLOAT_EQ(ease.Evaluate(0.25f), 0.15625f);
  EXPECT_EQ(ease.Evaluate(-1), 0);
  EXPECT_EQ(ease.Evaluate(2), 1);
  // An infinite slope holds the first value right up to the next key.
  EXPECT_EQ((Curve{{{0, 3, 0, INFINITY}, {1, 9}}}.Evaluate(0.9f)), 3);
  EXPECT_EQ((ColorGradient{{{0, kClear}, {2, kWhite}}}.Evaluate(1)), kWhite * 0.5f);
}

TEST(ColorTest, IsReadFromDigitsOrAName) {
  EXPECT_EQ(ToPixel(*ParseColor("#1aF")), (Pixel{0x11, 0xaa, 0xff, 0xff}));
  EXPECT_EQ(ToPixel(*ParseColor("#10203040")), (Pixel{0x10, 0x20, 0x30, 0x40}));
  EXPECT_EQ(ParseColor("White"), kWhite);
  // Wrong counts of digits, a bad digit, signs, a missing # and a name with more behind it.
  for (const char* text : {"", "#", "#12", "#12345", "#12345g", "#-1-1-1", "123456", "reddish"}) {
    EXPECT_FALSE(ParseColor(text)) << text;
  }
}

}  // namespace
}  // namespace scenix
