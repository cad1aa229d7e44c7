#pragma once

#include <cstdint>

// Animations that were baked into a texture, which a model's shader samples. The client only picks
// the frame.
namespace GPUAnimationBaker::Engine {

struct GlobalConstants {
  static constexpr float SampleFrameRate = 30;
};

// One baked state of a model.
struct GpuAnimationData {
  int32_t startFrameIndex = 0;
  int32_t nbrOfFramesPerSample = 0;  // at least 2
  int32_t nbrOfInBetweenSamples = 0;
  bool loop = false;
  int32_t nextStateIndex = 0;  // the state that follows its end; -1: none
};

// How far an object is through its state.
struct GpuAnimatorStateComponent {
  float currentNormalizedTime = 0;
  float previousNormalizedTime = 0;
  bool stoppedCurrent = false;  // at the end of a state that doesn't loop
  bool stoppedPrevious = false;
};

// What an object plays.
struct GpuAnimatorControl {
  int32_t animationID = 0;
  float blendFactor = 0;
  float speedFactor = 0;
  int32_t attackID = 0;
  float attackLoopInterval = 0;  // seconds from one start of the attack to the next
  float interval = 0;            // seconds since the last one
  bool useAttackLoopInterval = false;
};

enum class GpuAnimatorControlStates { Start, Stop, KeepCurrentState };

// A model's states inside a GpuAnimationDataArray.
struct IndexAndCount {
  int32_t index = -1;  // -1: none
  int32_t count = 0;
  friend bool operator==(const IndexAndCount&, const IndexAndCount&) = default;
};

}  // namespace GPUAnimationBaker::Engine
