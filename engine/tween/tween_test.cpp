/*
 * Checks tweens by stepping the frame loop by hand with chosen times, so each expected value can
 * be worked out on paper. Tweens advance inside those steps, so a test starts them, steps, and
 * then reads the icon, the count of completions or the recorded log.
 */
#include "engine/tween/tween.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/scene/scene_object.h"

namespace scenix {
namespace {

class TweenTest : public testing::Test {
 protected:
  ~TweenTest() override { FrameLoop::Reset(); }

  const Ref<SceneObject> object_ = SceneObject::Create("icon");
  const Ref<Transform> icon_ = object_->GetTransform();
  int done_ = 0;
  const Delegate<void()> count_ = [this] { ++done_; };
};

TEST_F(TweenTest, MovesAlongTwoAxesAtOnceAndCallsBackOnce) {
  Tween::LocalMoveX(icon_, 8, 1)->SetEase(Ease::Linear)->OnComplete(count_);
  Tween::LocalMoveY(icon_, 8, 1);
  FrameLoop::Step(0.25);
  // At a quarter of the time Linear gives 8 * 0.25 = 2 and the default OutQuad 8 * (1 - 0.75 *
  // 0.75) = 3.5.
  EXPECT_EQ(icon_->GetLocalPosition(), Vector3(2, 3.5f, 0));
  // These steps go on to 1.75 seconds, past the end, so a second completion would be counted.
  for (int i = 0; i < 6; ++i) FrameLoop::Step(0.25);
  EXPECT_EQ(icon_->GetLocalPosition(), Vector3(8, 8, 0));
  EXPECT_EQ(done_, 1);
}

TEST_F(TweenTest, OnlyRealTimeRunsWhileTheGameStandsStill) {
  Time::SetScale(0);
  Tween::CallAfter({}, 0.1f, count_);
  Tween::CallAfter({}, 0.1f, count_)->UseRealTime();
  FrameLoop::Step(0.2);
  EXPECT_EQ(done_, 1);
}

TEST_F(TweenTest, EndsWithoutAWordWhenKilledOrOrphaned) {
  LogRecorder log;
  Tween::Scale(icon_, Vector3(2), 0)->OnComplete(count_);
  Tween::KillAll(object_);
  FrameLoop::Step(0.1);
  EXPECT_EQ(icon_->GetLocalScale(), Vector3(1));
  const Tween::Handle orphan = Tween::Move(icon_, Vector3(2), 0)->OnComplete(count_);
  DestroyImmediate(object_);
  FrameLoop::Step(0.1);
  EXPECT_FALSE(orphan->IsRunning());
  EXPECT_EQ(done_, 0);
  EXPECT_THAT(log.Take(), testing::IsEmpty());
}

TEST_F(TweenTest, AFailingOneEndsAlone) {
  LogRecorder log;
  Tween::Run({}, 1, [](float) { throw Error("broken"); });
  Tween::CallAfter({}, 0.15f, count_);
  FrameLoop::Step(0.1);
  // This step passes 0.15 seconds, and would log again if the failed tween still ran.
  FrameLoop::Step(0.1);
  EXPECT_EQ(done_, 1);
  EXPECT_THAT(log.Take(), testing::SizeIs(1));
}

}  // namespace
}  // namespace scenix
