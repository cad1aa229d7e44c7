#pragma once

#include <memory>
#include <vector>

#include "engine/animation/animation_clip.h"
#include "engine/scene/component.h"

// Animation that code drives, one state at a time and without a controller.
namespace scenix {

// A clip that is being played.
class PlayState {
 public:
  explicit PlayState(Ref<AnimationClip> clip = {}) : clip_(clip) {}
  virtual ~PlayState() = default;

  float speed = 1;
  float time = 0;          // seconds
  bool isPlaying = false;  // its time goes on
  bool isActive = false;   // it is its player's present one

  virtual Ref<AnimationClip> GetClip() const { return clip_; }
  bool IsStopped() const noexcept { return !isPlaying && !isActive; }
  float GetDuration() const;  // at its speed
  float GetNormalizedTime() const;

 private:
  Ref<AnimationClip> clip_;
};

// One clip of several, and the value of the parameter that it stands for.
struct MixerChoice {
  Ref<AnimationClip> clip;
  Vector2 threshold{0};
};

// These show the clip that is nearest to their parameter: poses are not blended.
class LineMixerState final : public PlayState {
 public:
  std::vector<MixerChoice> choices;  // by their x
  float parameter = 0;
  Ref<AnimationClip> GetClip() const override;
};

class PlaneMixerState final : public PlayState {
 public:
  std::vector<MixerChoice> choices;
  Vector2 parameter{0};
  Ref<AnimationClip> GetClip() const override;
};

// How a clip is begun, as a scene holds it.
struct ClipTransition {
  Ref<AnimationClip> clip;
  float speed = 1;

  SharedRef<PlayState> CreateState() const;
};

// The same for any kind of state: a mixer by the number of its parameters, else the first clip.
class StateTransition final : public DataAsset {
 public:
  std::vector<MixerChoice> choices;
  int parameters = 0;
  float speed = 1;

  SharedRef<PlayState> CreateState() const;
};

// Plays a state on its object, in scaled time.
class StatePlayer final : public Component {
 public:
  // In place of the present one, which stops. Null stops it only.
  void Play(SharedRef<PlayState> state);
  void Update() override;

 private:
  SharedRef<PlayState> state_;
};

}  // namespace scenix
