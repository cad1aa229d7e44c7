#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "engine/animation/animated.h"
#include "engine/math/curve.h"
#include "engine/math/math.h"

namespace scenix {

class Collider;

// A number that may change over an effect's duration, and may lie between two bounds.
struct MinMaxCurve {
  enum class Mode { Constant, Curve, TwoCurves, TwoConstants };

  Mode mode = Mode::Constant;
  float constant = 0;  // the upper one of two
  float constantMin = 0;
  Curve curve = {};  // the upper one of two
  Curve curveMin = {};
  float curveMultiplier = 1;

  // `between` goes from 0, the lower bound, to 1.
  float Evaluate(float normalizedTime, float between = 0.5f) const;
};

// Emits particles for a duration, in scaled time. They are counted and age, and fly straight on
// from where the object was; ParticleReceivers hear what they meet.
class ParticleSystem : public Animated {
 public:
  ParticleSystem() noexcept : Animated(Stage::Effects) {}

  float duration = 1;
  bool loop = false;
  bool playOnAwake = false;  // each time it is enabled
  float startLifetime = 1;
  int32_t maxParticles = 1000;
  MinMaxCurve rateOverTime;      // particles a second
  MinMaxCurve rateOverDistance;  // particles for each unit that the object moves
  bool noiseEnabled = false;
  float startSpeed = 5;      // along the object's forward axis
  int32_t collidesWith = 0;  // the layers whose solid colliders end a particle
  std::vector<Ref<Collider>> triggers;

  // "Children" are the systems on the active objects below.
  void Play(bool withChildren = true);   // from the beginning, unless it is emitting
  void Stop(bool withChildren = true);   // ends the emission; the particles live on
  void Clear(bool withChildren = true);  // removes the particles
  // Runs ahead by `seconds`, from the beginning with `restart`, and then plays on.
  void Simulate(float seconds, bool withChildren, bool restart, bool fixedTimeStep);

  // Until the emission has ended and the last particle is gone.
  bool IsPlaying() const noexcept { return isEmitting_ || count_ > 0; }
  float GetTime() const noexcept { return time_; }  // within the duration
  int32_t GetParticleCount() const noexcept { return count_; }

  void OnEnable() override;
  void OnDisable() override;

 private:
  // The particles of one step.
  struct Batch {
    double end;
    int32_t count;  // 0 once they have hit something
    double start;
    Vector3 origin, velocity;

    Vector3 GetPosition(double age) const;
  };

  template <class Call>
  void ForEach(bool withChildren, const Call& call);
  void Begin();
  void Advance() override;
  void Step(float seconds);
  void Emit(float seconds);
  void MeetColliders(double formerAge);

  bool isEmitting_ = false;
  float time_ = 0;
  double age_ = 0;  // the clock of the batches
  float owed_ = 0;  // the part of a particle that earlier steps left over
  int32_t count_ = 0;
  Vector3 lastPosition_{0};
  std::deque<Batch> batches_;
};

}  // namespace scenix
