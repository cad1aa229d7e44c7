/*
 * Steps whole frames and checks where the brain's object stands afterwards: framed by a target
 * group, held by a timeline's shot, or shaken by an impulse. The fixture makes the brain and each
 * test adds the views it needs. Positions are read after FrameLoop::Step, because the brain moves
 * its object in LateUpdate.
 */
#include "engine/rig/camera_rig.h"

#include <gtest/gtest.h>

#include "engine/frame/frame_loop.h"
#include "engine/math/test_near.h"
#include "engine/timeline/director.h"

namespace scenix {
namespace {

Ref<Transform> At(const Vector3& position) {
  const auto place = SceneObject::Create("place")->GetTransform();
  place->SetPosition(position);
  return place;
}

class CameraRigTest : public testing::Test {
 protected:
  void TearDown() override { FrameLoop::Reset(); }

  Ref<CameraBrain> brain_ = SceneObject::Create("camera")->AddComponent<CameraBrain>();
  Ref<Transform> camera_ = brain_->GetTransform();
};

TEST_F(CameraRigTest, TheCameraLeansToTheHeavierMemberAndKeepsAllInFrame) {
  const auto view = SceneObject::Create("view")->AddComponent<VirtualCamera>();
  view->fieldOfView = 60;
  view->group = view->GetSceneObject()->AddComponent<TargetGroup>();
  const auto gone = At({100, 0, 0});
  view->group->members = {{At({-4, 0, 0}), 1, 1}, {At({4, 0, 0}), 1, 1}, {gone, 5, 1}};
  DestroyImmediate(gone->GetSceneObject());
  FrameLoop::Step(0.1);
  // The ended member doesn't count, for all its weight of 5. The others give the centre 0 and the
  // radius 4 + 1 = 5, and half of 60 degrees puts the camera 5 / sin 30 = 10 back.
  EXPECT_TRUE(Near(camera_->GetPosition(), {0, 0, -10}));
  view->group->members[1].weight = 3;
  FrameLoop::Step(0.1);
  // The centre is (-4 + 3 * 4) / 4 = 2. The farther member then needs 6 + 1 = 7, so the distance
  // is 7 / sin 30 = 14.
  EXPECT_TRUE(Near(camera_->GetPosition(), {2, 0, -14}));
}

TEST_F(CameraRigTest, AShotHoldsOverThePrioritiesForItsClip) {
  At({1, 0, 0})->GetSceneObject()->AddComponent<VirtualCamera>()->priority = 20;
  const auto close = At({2, 0, 0})->GetSceneObject();
  close->AddComponent<VirtualCamera>();
  auto* timeline = Create<Timeline>();
  const auto track = timeline->AddTrack<CameraShotTrack>();
  timeline->AddClip<CameraShotAsset>(track, 0, 0.1)->virtualCamera = "close";
  const auto director = close->AddComponent<Director>();
  // The clip finds its camera by this key; the object's own name is "place", like that of the
  // other one.
  director->references.Set("close", close);
  director->SetTimeline(timeline);
  director->SetBinding(track, brain_);
  director->Play();
  FrameLoop::Step(0.1);
  EXPECT_EQ(camera_->GetPosition().x, 2);
  FrameLoop::Step(0.1);
  EXPECT_EQ(camera_->GetPosition().x, 1);
}

TEST_F(CameraRigTest, AnImpulseDiesAwayAndLeavesTheCameraWhereItWas) {
  camera_->SetPosition({0, 5, 0});
  brain_->GetSceneObject()->AddComponent<ImpulseSource>()->GenerateImpulse(2);
  FrameLoop::Step(0.1);
  // Half of the 0.2 seconds is over, so half of force 2 times amplitude 1 is left; at 10 swings a
  // second, 0.1 seconds is one whole swing.
  EXPECT_TRUE(Near(camera_->GetPosition(), {0, 4, 0}));
  FrameLoop::Step(0.2);
  EXPECT_TRUE(Near(camera_->GetPosition(), {0, 5, 0}));
}

}  // namespace
}  // namespace scenix
