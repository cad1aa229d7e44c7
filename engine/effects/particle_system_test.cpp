/*
 * Drives particle systems through whole frames and through Simulate, and checks their counts,
 * clocks and IsPlaying. Times such as 0.25 are exact in binary, so the counts at the borders are
 * certain.
 */
#include "engine/effects/particle_system.h"

#include <gtest/gtest.h>

#include "engine/frame/frame_loop.h"
#include "engine/scene/scene_object.h"

namespace scenix {
namespace {

class ParticleSystemTest : public testing::Test {
 protected:
  void TearDown() override { FrameLoop::Reset(); }

  Ref<ParticleSystem> particles_ = SceneObject::Create("sparks")->AddComponent<ParticleSystem>();
};

TEST_F(ParticleSystemTest, ItPlaysUntilTheLastParticleIsGone) {
  particles_->duration = 0.5f;
  particles_->startLifetime = 0.5f;
  particles_->rateOverTime.constant = 8;
  particles_->Play();
  // Each step emits 8 * 0.25 = 2 until the duration ends after the second. Those batches end at
  // 0.75 and 1.0, thus in the third and fourth steps.
  for (const int count : {2, 4, 2, 0}) {
    EXPECT_TRUE(particles_->IsPlaying());
    FrameLoop::Step(0.25);
    EXPECT_EQ(particles_->GetParticleCount(), count);
  }
  EXPECT_FALSE(particles_->IsPlaying());
}

TEST_F(ParticleSystemTest, ALoopEmitsAlongTheWayUpToItsLimitAndTakesItsChildrenAlong) {
  const auto smoke = SceneObject::Create("smoke")->AddComponent<ParticleSystem>();
  smoke->GetTransform()->SetParent(particles_->GetTransform());
  smoke->loop = true;
  smoke->maxParticles = 7;
  // The bounds 0 and 2 give 1 particle a unit. Moving the parent by 5 makes 5; the next 5 find
  // room for 2.
  smoke->rateOverDistance = {.mode = MinMaxCurve::Mode::TwoConstants, .constant = 2};
  particles_->Simulate(2.25f, true, true, false);
  EXPECT_FALSE(particles_->IsPlaying());
  EXPECT_FLOAT_EQ(smoke->GetTime(), 0.25f);
  for (const auto& [x, count] : {std::pair(5, 5), {10, 7}}) {
    particles_->GetTransform()->SetPosition({x, 0, 0});
    FrameLoop::Step(0.1);
    EXPECT_EQ(smoke->GetParticleCount(), count);
  }
  particles_->Stop();
  // Stopping leaves the 7 living particles, so it still plays until they are cleared.
  EXPECT_TRUE(smoke->IsPlaying());
  particles_->Clear();
  EXPECT_FALSE(smoke->IsPlaying());
}

}  // namespace
}  // namespace scenix
