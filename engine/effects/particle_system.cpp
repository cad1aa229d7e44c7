/*
 * Simulates particles as batches: those emitted in one step share a birth, an end and a straight
 * path, and count as one point. Each frame Advance calls Step, which emits, ages and removes
 * batches, and then MeetColliders, which tests the way they flew and tells receivers. `count_`
 * must stay the sum of the batches' counts, as IsPlaying and the particle limit rest on it.
 * Simulate uses Step alone, so it moves particles without collisions or messages.
 */
#include "engine/effects/particle_system.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/effects/particle_receiver.h"
#include "engine/effects/particle_renderer.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/physics/physics.h"
#include "engine/scene/receivers.h"
#include "engine/scene/scene_object.h"

namespace scenix {

namespace {
constexpr int kMostSteps = 1000;  // of one Simulate; beyond that they grow longer
}

// The multiplier applies to the curves, not to the constants. TwoConstants with bounds 0 and 2
// gives 1 at the default `between` of 0.5.
float MinMaxCurve::Evaluate(float normalizedTime, float between) const {
  switch (mode) {
    case Mode::Curve:
      return curve.Evaluate(normalizedTime) * curveMultiplier;
    case Mode::TwoCurves:
      return std::lerp(curveMin.Evaluate(normalizedTime), curve.Evaluate(normalizedTime), between) *
             curveMultiplier;
    case Mode::TwoConstants:
      return std::lerp(constantMin, constant, between);
    default:
      return constant;
  }
}

template <class Call>
void ParticleSystem::ForEach(bool withChildren, const Call& call) {
  call(*this);
  if (!withChildren) return;
  // The list may contain this system, which has had its call already.
  for (const auto& inner : GetSceneObject()->GetComponentsInChildren<ParticleSystem>()) {
    if (inner.Get() != this) call(*inner);
  }
}

// Leaves `age_` and the batches alone, so particles of an earlier run live on. Taking the position
// anew keeps a move made while it wasn't emitting from counting for rateOverDistance.
void ParticleSystem::Begin() {
  isEmitting_ = true;
  time_ = owed_ = 0;
  lastPosition_ = GetTransform()->GetPosition();
}

void ParticleSystem::Play(bool withChildren) {
  ForEach(withChildren, [](ParticleSystem& each) {
    if (!each.isEmitting_) each.Begin();
  });
}

void ParticleSystem::Stop(bool withChildren) {
  ForEach(withChildren, [](ParticleSystem& each) { each.isEmitting_ = false; });
}

void ParticleSystem::Clear(bool withChildren) {
  ForEach(withChildren, [](ParticleSystem& each) {
    each.batches_.clear();
    each.count_ = 0;
  });
}

void ParticleSystem::Simulate(float seconds, bool withChildren, bool restart, bool fixedTimeStep) {
  if (restart) Clear(withChildren);
  ForEach(withChildren, [&](ParticleSystem& each) {
    if (restart) each.Begin();
    // Also catches NaN. It leaves only this system's call, after a restart has already begun it.
    if (!(seconds > 0)) return;
    const float wanted = fixedTimeStep ? std::ceil(seconds / Time::FixedDelta()) : 1;
    // The limit comes before the cast, as a float too large for an int has no defined result. With
    // a fixed step of 0.02, 30 seconds ask for about 1500 steps and get 1000 of 0.03.
    const int steps = static_cast<int>(std::min<float>(wanted, kMostSteps));
    for (int i = 0; i < steps; ++i) each.Step(seconds / static_cast<float>(steps));
  });
}

void ParticleSystem::OnEnable() {
  Animated::OnEnable();
  // Without children, as each system follows its own playOnAwake when it is enabled.
  if (playOnAwake) Play(false);
}

void ParticleSystem::OnDisable() {
  Animated::OnDisable();
  Stop(false);
  Clear(false);
}

void ParticleSystem::Advance() {
  if (!IsPlaying()) return;
  // Step moves `age_` on, so the old value is kept to know where each batch was before. Batches
  // that end in this step are gone by then and meet nothing.
  const double formerAge = age_;
  Step(Time::Delta());
  if (collidesWith != 0 || !triggers.empty()) MeetColliders(formerAge);
}

Vector3 ParticleSystem::Batch::GetPosition(double age) const {
  // A batch emitted in this step starts after the former age; the max holds it at its origin
  // instead of placing it behind.
  return origin + velocity * static_cast<float>(std::max(0.0, age - start));
}

// Receivers may change and end what they like, so they are told last.
void ParticleSystem::MeetColliders(double formerAge) {
  std::vector<Ref<SceneObject>> struck;
  bool isInTrigger = false;
  for (Batch& batch : batches_) {
    if (batch.count == 0) continue;
    const Vector3 from = batch.GetPosition(formerAge), to = batch.GetPosition(age_);
    // The ray covers the whole way of this step, so a fast batch can't jump over a thin collider.
    // At speed 5 and 0.1 seconds it is 0.5 long.
    if (const auto hit = Physics::Raycast({from, to - from}, glm::distance(from, to), collidesWith,
                                          Triggers::Ignore)) {
      // Zeroing the batch together with the subtraction keeps Step from subtracting it again. The
      // empty batch stays in the queue until its end.
      count_ -= std::exchange(batch.count, 0);
      const Ref<SceneObject> object = hit->GetSceneObject();
      if (std::ranges::count(struck, object) == 0) struck.push_back(object);
      continue;
    }
    isInTrigger = isInTrigger || std::ranges::any_of(triggers, [&](const Ref<Collider>& trigger) {
                    // A point inside a shape is its own closest point. Empty references and
                    // disabled triggers are passed over.
                    return trigger && trigger->IsActiveAndEnabled() &&
                           trigger->GetShape().ClosestPoint(to) == to;
                  });
  }

  // From here on only locals are used, because a receiver may end this very system.
  const Ref<SceneObject> own = GetSceneObject();
  const auto tellHit = [](const Ref<SceneObject>& object, const Ref<SceneObject>& other) {
    TellReceivers<ParticleReceiver>(object, [&](ParticleReceiver& receiver) {
      // An earlier receiver may have ended the other object, so this is asked before each call.
      if (other) receiver.OnParticleCollision(other);
    });
  };
  for (const Ref<SceneObject>& object : struck) {
    tellHit(own, object);
    // A system that hits a collider on its own object tells that object once, not twice.
    if (object != own) tellHit(object, own);
  }
  if (!isInTrigger) return;
  TellReceivers<ParticleReceiver>(own,
                                  [](ParticleReceiver& receiver) { receiver.OnParticleTrigger(); });
}

void ParticleSystem::Step(float seconds) {
  // Without a loop, only the rest of the duration emits: at time 0.4 of 0.5, a step of 0.25 counts
  // as 0.1. The clamp needs `seconds` not to be negative.
  if (isEmitting_) Emit(loop ? seconds : std::clamp(duration - time_, 0.f, seconds));
  age_ += seconds;
  // Looks at the front alone, which relies on the ends rising along the queue, as they do while
  // startLifetime stays the same.
  for (; !batches_.empty() && batches_.front().end <= age_; batches_.pop_front()) {
    count_ -= batches_.front().count;
  }
  if (!isEmitting_) return;
  time_ += seconds;
  if (time_ < duration) return;
  // A loop without a duration ends here too, which keeps fmod from dividing by 0. With a duration
  // of 1, a time of 2.25 wraps to 0.25.
  isEmitting_ = loop && duration > 0;
  time_ = isEmitting_ ? std::fmod(time_, duration) : duration;
}

void ParticleSystem::Emit(float seconds) {
  const float progress = duration > 0 ? time_ / duration : 0;
  const Vector3 position = GetTransform()->GetPosition();
  // Fractions are carried over: 10 a second for 0.125 seconds make 1.25, so one particle now and
  // 0.25 owed.
  owed_ += rateOverTime.Evaluate(progress) * seconds +
           rateOverDistance.Evaluate(progress) * glm::distance(position, lastPosition_);
  // Set before the early returns, or the same way would be counted again in the next step.
  lastPosition_ = position;
  if (!(owed_ >= 1)) return;
  const float whole = std::floor(owed_);
  owed_ -= whole;
  const auto count =
      static_cast<int32_t>(std::min<double>(whole, std::max(maxParticles, count_) - count_));
  if (count <= 0) return;
  // Emit runs before Step adds to `age_`, so this is the end of the emitting time, and new
  // particles begin with no age.
  const double start = age_ + seconds;
  batches_.push_back(
      {start + startLifetime, count, start, position, GetTransform()->GetForward() * startSpeed});
  count_ += count;
}

namespace {
using Mode = MinMaxCurve::Mode;
const bool kModes =
    RegisterEnum<Mode, Mode::Constant, Mode::Curve, Mode::TwoCurves, Mode::TwoConstants>();
const auto kMinMax = Register<MinMaxCurve>()
                         .Field<&MinMaxCurve::mode>()
                         .Field<&MinMaxCurve::constant>()
                         .Field<&MinMaxCurve::constantMin>()
                         .Field<&MinMaxCurve::curve>()
                         .Field<&MinMaxCurve::curveMin>()
                         .Field<&MinMaxCurve::curveMultiplier>()
                         .Method<&MinMaxCurve::Evaluate>(0.5f);
const auto kRenderer = Register<ParticleRenderer, Renderer>();
// The values given to Play, Stop and Clear repeat the defaults in the header, so a change to one
// needs the other.
const auto kParticles = Register<ParticleSystem, Component>()
                            .Field<&ParticleSystem::duration>()
                            .Field<&ParticleSystem::loop>()
                            .Field<&ParticleSystem::playOnAwake>()
                            .Field<&ParticleSystem::startLifetime>()
                            .Field<&ParticleSystem::maxParticles>()
                            .Field<&ParticleSystem::rateOverTime>()
                            .Field<&ParticleSystem::rateOverDistance>()
                            .Field<&ParticleSystem::noiseEnabled>()
                            .Field<&ParticleSystem::startSpeed>()
                            .Field<&ParticleSystem::collidesWith>()
                            .Field<&ParticleSystem::triggers>()
                            .Property<&ParticleSystem::GetTime>("time")
                            .Property<&ParticleSystem::GetParticleCount>("particleCount")
                            .Method<&ParticleSystem::Play>(true)
                            .Method<&ParticleSystem::Stop>(true)
                            .Method<&ParticleSystem::Clear>(true)
                            .Method<&ParticleSystem::Simulate>(true, true, true)
                            .Method<&ParticleSystem::IsPlaying>();
const auto kParticleReceiver = Extend<ParticleReceiver>()
                                   .Step<&ParticleReceiver::OnParticleCollision>()
                                   .Step<&ParticleReceiver::OnParticleTrigger>();
}  // namespace

}  // namespace scenix
