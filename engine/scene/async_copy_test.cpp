/*
 * Checks the limit for each frame, the choice of the matching component, and a parent that ends
 * while a request waits. Requests are made by FrameLoop::Step, so each test asks first, steps, and
 * then looks at the result.
 */
#include "engine/scene/async_copy.h"

#include <gtest/gtest.h>

#include "engine/frame/frame_loop.h"
#include "engine/physics/colliders.h"

namespace scenix {
namespace {

class AsyncCopyTest : public testing::Test {
 protected:
  ~AsyncCopyTest() override { FrameLoop::Reset(); }
  const Ref<SceneObject> original = SceneObject::Create("Bullet");
  const Ref<Transform> parent = SceneObject::Create("Pool")->GetTransform();
};

TEST_F(AsyncCopyTest, ManyCopiesAreSpreadOverLaterFrames) {
  int told = 0;
  for (int i = 0; i < AsyncCopy::kMostInFrame + 2; ++i) {
    // The returned reference is dropped at once; the queue alone keeps the request and its
    // listener.
    AsyncCopy::Start(original, parent)->completed.Add([&](Ref<Object> copy) {
      EXPECT_EQ(copy->GetName(), "Bullet (Clone)");
      ++told;
    });
  }
  // Cancelled, so it adds neither to `told` nor to the children counted below.
  AsyncCopy::Start(original, parent)->Cancel();
  EXPECT_EQ(parent->GetChildCount(), 0u);
  FrameLoop::Step(0.02);
  // 18 live requests wait: 16 are made in this frame and the last 2 in the next.
  EXPECT_EQ(told, AsyncCopy::kMostInFrame);
  FrameLoop::Step(0.02);
  EXPECT_EQ(told, AsyncCopy::kMostInFrame + 2);
  EXPECT_EQ(parent->GetChildCount(), AsyncCopy::kMostInFrame + 2u);
}

TEST_F(AsyncCopyTest, AComponentGivesItsCounterpart) {
  original->AddComponent<SphereCollider>();
  const auto second = original->AddComponent<SphereCollider>();
  // Tells the two colliders apart: a copy of the first would not have this radius.
  second->SetRadius(7);
  const auto copy = AsyncCopy::Start(second);
  FrameLoop::Step(0.02);
  ASSERT_NE(copy->GetResult(), second);
  EXPECT_EQ(dynamic_cast<SphereCollider&>(*copy->GetResult()).GetRadius(), 7);
}

TEST_F(AsyncCopyTest, NothingIsMadeForAParentThatEndedMeanwhile) {
  const auto copy = AsyncCopy::Start(original, parent);
  DestroyImmediate(parent->GetSceneObject());
  FrameLoop::Step(0.02);
  // A request that can't be made still ends, so that a routine waiting for it goes on.
  EXPECT_TRUE(copy->IsDone());
  EXPECT_FALSE(copy->GetResult());
  EXPECT_FALSE(SceneObject::Find("Bullet (Clone)"));
}

}  // namespace
}  // namespace scenix
