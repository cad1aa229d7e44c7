/*
 * Runs whole flights by stepping the frame loop by hand, then checks the curve functions alone on
 * a parabola. The fixture puts the coin below the component, so the coin is child 0 and the copies
 * for later flights come after it. On the line of 100 units a one-second flight gains 2 units a
 * step, which makes a step 0.02 seconds; the first step doesn't move it yet.
 */
#include "ui/motion/bezier_animation_helper.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/math/test_near.h"
#include "engine/scene/scene_object.h"

namespace Common_Util {
namespace {

using namespace scenix;
using Helper = BezierAnimationHelper;

class BezierTest : public testing::Test {
 protected:
  BezierTest() { coin_->SetParent(helper_->GetTransform()); }
  // Reset runs in the destructor's body, while the members that flights and callbacks refer to
  // still exist.
  ~BezierTest() override { FrameLoop::Reset(); }
  static void Steps(int count) {
    while (count-- > 0) FrameLoop::Step(Time::FixedDelta());
  }
  Ref<SceneObject> Flyer(size_t index) const {
    return helper_->GetTransform()->GetChild(index)->GetSceneObject();
  }

  LogRecorder log_;
  const Ref<Helper> helper_ = SceneObject::Create("Flights")->AddComponent<Helper>();
  const Ref<Transform> coin_ = SceneObject::Create("coin")->GetTransform();
  const Helper::Points line_ = std::vector<Vector3>{{0, 0, 0}, {50, 0, 0}, {100, 0, 0}};
  int arrived_ = 0;
  const Helper::Callback count_ = [this] { ++arrived_; };
};

TEST_F(BezierTest, CopiesFollowOneAnotherAndTheLastOneCallsBack) {
  SceneObject::Create("Second")->AddComponent<Helper>();  // doesn't double the pace
  // The flights start at 0, 0.21 and 0.42 seconds, so the first copy appears between step 10
  // (0.20) and step 11 (0.22). After 56 steps, 1.12 seconds, the last one is still under way.
  Helper::AddBezierPath(coin_, line_, 1, {}, {}, 3, 0.21f, {}, count_, true, 0);
  Steps(10);
  EXPECT_TRUE(Near(coin_->GetLocalPosition(), {18, 0, 0}));
  EXPECT_FALSE(Flyer(1)->IsActiveSelf());
  Steps(1);
  EXPECT_TRUE(Flyer(1)->IsActiveSelf());
  EXPECT_FALSE(Flyer(2)->IsActiveSelf());
  Steps(45);
  EXPECT_FALSE(Flyer(0)->IsActiveSelf());
  EXPECT_EQ(arrived_, 0);
  Steps(30);
  EXPECT_EQ(arrived_, 1);
  EXPECT_EQ(helper_->GetTransform()->GetChildCount(), 1u);
  EXPECT_EQ(Helper::BezierAnimationGroups.Size(), 0u);
}

TEST_F(BezierTest, TheLastSpeedsOfTheTablesCannotBeChosen) {
  // Both entries stay at 0.5, so type 0 holds the coin half way through the first half, at 25.
  // Types 1 and -1 get an even flight, at 2 after two steps.
  helper_->speedCurves1 = helper_->speedCurves2 = {2, Curve::Linear(0, 0.5f, 1, 0.5f)};
  for (const auto& [type, x] : {std::pair(0, 25.0f), {1, 2.0f}, {-1, 2.0f}}) {
    Helper::AddBezierPathAndCurveType(coin_, line_, 1, type, 1, 0, {}, {}, false, 0);
    Steps(2);
    EXPECT_NEAR(coin_->GetPosition().x, x, 0.01f) << type;
    Steps(60);
  }
}

TEST_F(BezierTest, ManyBentFlightsStayInTheirRing) {
  Helper::AddAnimByMulGoMulBezierPath({{coin_}}, {{Vector3(0)}}, {{Vector3(0)}}, 0.08f, {}, {},
                                      {{600}}, 0, {10, 20}, {}, false, 0);
  // Both ends are the origin, so the middle of the curve is 2 * 0.5 * 0.5 = half the bend point: 5
  // to 10 away.
  Steps(3);  // half way, which is half of the way to the bend
  for (size_t i = 0; i < 600; ++i) {
    ASSERT_NEAR(glm::length(Flyer(i)->GetTransform()->GetPosition()), 7.5f, 2.501f);
  }
}

TEST_F(BezierTest, SenselessRequestsAndFailingCallbacksLeaveNoGroup) {
  Helper::AddBezierPath(coin_, line_, 0, {}, {}, 1, 0, {}, count_, false, 0);
  Helper::AddBezierPath(coin_, std::vector<Vector3>(2), 1, {}, {}, 1, 0, {}, count_, false, 0);
  Helper::AddBezierPath({}, line_, 1, {}, {}, 1, 0, {}, count_, false, 0);
  Helper::AddAnimByMulGoMulBezierPath({{coin_}}, line_, line_, 1, {}, {}, {}, 0, {}, count_, false,
                                      0);
  Helper::AddBezierPath(
      coin_, line_, 0.01f, {}, {}, 1, 0, {}, [] { throw Error("broken"); }, false, 0);
  // One entry each for no duration, two points, no target, three starts for one target, and the
  // throwing callback.
  Steps(5);
  EXPECT_THAT(log_.Take(), testing::SizeIs(5));
  EXPECT_EQ(Helper::BezierAnimationGroups.Size(), 0u);
}

TEST(BezierCurveTest, BothFormsOfACurveAgreeAndItsLengthIsKnown) {
  const Vector3 a(0, 0, 0), b(0.5f, 0, 0), c(1, 1, 0);  // y = x * x
  EXPECT_TRUE(Near(Helper::CalculateBezierPoint(0.3f, {a, b, c}), {0.3f, 0.09f, 0}));
  EXPECT_TRUE(Near(Helper::CalculateBezierPoint(0.3f, a, b, c), {0.3f, 0.09f, 0}));
  // The odd 99 is rounded up to 100 steps; the exact length is sqrt(5) / 2 + asinh(2) / 4.
  EXPECT_NEAR(Helper::CalculateBezierLengthUsingSimpson(a, b, c, 0, 1, 99), 1.47894f, 1e-4);
}

}  // namespace
}  // namespace Common_Util
