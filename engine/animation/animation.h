#pragma once

#include <string_view>
#include <vector>

#include "engine/animation/animated.h"

namespace scenix {

class AnimationClip;

// Plays one clip at a time on its object, in scaled time.
class Animation : public Animated {
 public:
  Animation() noexcept : Animated(Stage::Animators) {}

  Ref<AnimationClip> clip;                // what Play() plays
  std::vector<Ref<AnimationClip>> clips;  // further ones, played by name
  bool playAutomatically = true;          // each time it is enabled

  // False when there is no such clip. The clip that plays already goes on.
  bool Play();
  bool Play(std::string_view name);
  void Stop() noexcept;
  void Rewind() noexcept { time_ = 0; }

  bool IsPlaying() const noexcept { return static_cast<bool>(playing_); }
  float GetTime() const noexcept { return static_cast<float>(time_); }

  void OnEnable() override;
  void OnDisable() override;

 private:
  bool Begin(const Ref<AnimationClip>& next);
  void Advance() override;

  Ref<AnimationClip> playing_;
  double time_ = 0;
};

}  // namespace scenix
