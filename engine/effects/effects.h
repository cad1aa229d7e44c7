#pragma once

#include <cstdint>

#include "engine/scene/component.h"

namespace scenix {

// What moves on its own on an object. Without a display there are clocks behind these, no pictures.

class ParticleSystem : public Component {
 public:
  void Play();
  void Stop();
  void Clear();  // the particles that are there
  // Runs ahead by `seconds`, from the beginning with `restart`, and then plays on.
  void Simulate(float seconds, bool withChildren, bool restart, bool fixedTimeStep);

  bool IsPlaying() const noexcept { return playing_; }
  float GetTime() const noexcept { return time_; }

  float duration = 1;
  bool loop = false;

  void Update() override;

 private:
  bool playing_ = false;
  float time_ = 0;
};

// Plays states, which are known by the hash of their path. Switched on again, it begins with its
// first one.
class Animator : public Component {
 public:
  int32_t GetCurrentState(int layer) const noexcept { return layer == 0 ? state_ : 0; }
  // From `normalizedTime` of the state on; layer -1: whichever has the state.
  void Play(int32_t state, int layer, float normalizedTime);
  float GetNormalizedTime() const noexcept { return time_; }

  void OnEnable() override;
  void Update() override;

 private:
  int32_t state_ = 0;
  float time_ = 0;
};

// Plays one clip.
class Animation : public Component {
 public:
  void Play() noexcept { playing_ = true; }
  void Rewind() noexcept { time_ = 0; }
  bool IsPlaying() const noexcept { return playing_; }
  float GetTime() const noexcept { return time_; }

  void Update() override;

 private:
  bool playing_ = false;
  float time_ = 0;
};

}  // namespace scenix
