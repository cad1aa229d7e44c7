#pragma once

#include <array>
#include <cstdint>

#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace global {

// Adds a swinging or repeating offset to the local position, rotation and scale that its object had
// at the start.
class SimpleTransformTween : public scenix::Component {
 public:
  enum TweenType : int32_t { None = 0, Position = 1, Rotation = 2, Scale = 4 };
  enum class EaseType {
    Linear,
    EaseInQuad,
    EaseOutQuad,
    EaseInOutQuad,
    EaseInCubic,
    EaseOutCubic,
    EaseInOutCubic
  };
  struct TweenSetting {
    scenix::Vector3 startValue{0};
    scenix::Vector3 endValue{1};
    float duration = 2;    // seconds of one pass
    bool pingPong = true;  // else each pass begins at the start
    EaseType easeType = EaseType::Linear;
  };

  TweenType tweenType = Position;  // the channels that run, as bits
  bool playOnStart = true;
  TweenSetting positionSetting;
  TweenSetting rotationSetting;  // degrees
  TweenSetting scaleSetting;

  void Start() override;
  void Update() override;

  void StartTween();
  void StopTween();
  // Stops, and takes the start values themselves as world position, world rotation and scale.
  void ResetTween();

 private:
  struct Channel {
    scenix::Vector3 Advance(const TweenSetting& setting);

    scenix::Vector3 saved{0};
    float elapsed = 0;
    bool isForward = true;
  };

  bool Runs(TweenType channel) const noexcept { return (tweenType & channel) != 0; }

  Channel position_, rotation_, scale_;
  bool isPlaying_ = false;
};

}  // namespace global
