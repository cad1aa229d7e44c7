/*
 * Keeps the clocks of the effect components: Update adds the frame's time to each, and the other
 * methods start, stop or set them. The clocks of particle systems and animations run only while
 * they are playing, that of an Animator in every Update.
 */
#include "engine/effects/effects.h"

#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace scenix {

void ParticleSystem::Play() {
  playing_ = true;
}
void ParticleSystem::Stop() {
  playing_ = false;
}
void ParticleSystem::Clear() {
  time_ = 0;
}

void ParticleSystem::Simulate(float seconds, bool withChildren, bool restart, bool fixedTimeStep) {
  if (restart) time_ = 0;
  time_ += seconds;
  playing_ = true;
  if (!withChildren) return;
  // The inner calls pass false for `withChildren`, since this loop already visits the systems
  // below; otherwise deeper ones would be advanced more than once. The list can hold this system
  // too, so it is skipped.
  for (const auto& inner : GetSceneObject()->GetComponentsInChildren<ParticleSystem>()) {
    if (inner.Get() != this) inner->Simulate(seconds, false, restart, fixedTimeStep);
  }
}

void ParticleSystem::Update() {
  if (!playing_) return;
  time_ += Time::Delta();
  // With a duration of 1 and frames of 0.4, it stops in the third frame, at a time of 1.2.
  if (!loop && time_ >= duration) playing_ = false;
}

// The layer is ignored, as a single state is kept.
void Animator::Play(int32_t state, int, float normalizedTime) {
  state_ = state;
  time_ = normalizedTime;
}
void Animator::OnEnable() {
  Play(0, 0, 0);
}
void Animator::Update() {
  time_ += Time::Delta();
}

void Animation::Update() {
  if (playing_) time_ += Time::Delta();
}

namespace {
const auto kParticles = Register<ParticleSystem, Component>()
                            .Field<&ParticleSystem::duration>()
                            .Field<&ParticleSystem::loop>()
                            .Method<&ParticleSystem::Play>()
                            .Method<&ParticleSystem::Stop>()
                            .Method<&ParticleSystem::Clear>()
                            .Method<&ParticleSystem::IsPlaying>();
const auto kAnimator = Register<Animator, Component>().Method<&Animator::Play>();
const auto kAnimation =
    Register<Animation, Component>().Method<&Animation::Play>().Method<&Animation::Rewind>();
}  // namespace

}  // namespace scenix
