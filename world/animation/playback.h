#pragma once

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

#include "engine/math/math.h"
#include "world/animation/records.h"

// The rules of playing baked states, for single objects and for jobs alike. Inline, as jobs call
// them for each entity.
namespace GPUAnimationBaker::Engine {

using StateTable = std::span<const GpuAnimationData>;

// Null for a state that the table doesn't have.
inline const GpuAnimationData* FindState(StateTable table, int id) noexcept {
  return static_cast<size_t>(id) < table.size() ? &table[static_cast<size_t>(id)] : nullptr;
}

// Choosing the present state again doesn't rewind it. One that the table doesn't have is ignored.
inline void SelectState(int id, StateTable table, GpuAnimatorControl& control,
                        GpuAnimatorStateComponent& state) noexcept {
  if (FindState(table, id) == nullptr) return;
  if (id != control.animationID) state.currentNormalizedTime = 0;
  control.animationID = id;
  state.stoppedCurrent = false;
}

// Whether the present state may begin again at its end: the attack doesn't while it is timed.
inline bool MayLoop(const GpuAnimatorControl& control) noexcept {
  return !control.useAttackLoopInterval || control.animationID != control.attackID;
}

// A place between two frames of a state.
struct FramePosition {
  int relativeFrame = 0;
  float transition = 0;  // towards the next frame, 0 to 1
};

// Plays `seconds` more of a state, unless it is stopped.
inline FramePosition AdvanceTime(const GpuAnimationData& data, bool mayLoop, float seconds,
                                 float& normalizedTime, bool& stopped) noexcept {
  const int steps = std::max(data.nbrOfFramesPerSample, 2) - 1;
  const float duration = static_cast<float>(steps) / GlobalConstants::SampleFrameRate;
  normalizedTime = (normalizedTime * duration + (stopped ? 0 : seconds)) / duration;
  if (data.loop && mayLoop) {
    normalizedTime -= std::trunc(normalizedTime);
  } else if (normalizedTime >= 1) {
    normalizedTime = 1;
    stopped = true;
  }
  if (normalizedTime == 1) return {steps - 1, 1};
  const float frame = normalizedTime * static_cast<float>(steps);
  if (!(std::abs(frame) < 0x1p30f)) return {};  // of a speed that is none
  const float whole = std::floor(frame);
  return {static_cast<int>(whole), frame - whole};
}

// One frame of an object. Gives the shader's "_AnimationState": blend factor, transition, frame, 0.
// Nothing when it stands still, or its state isn't in the table.
inline std::optional<scenix::Vector4> PlayFrame(StateTable table, GpuAnimatorControl& control,
                                                GpuAnimatorStateComponent& state,
                                                float deltaTime) noexcept {
  const GpuAnimationData* data = FindState(table, control.animationID);
  if (data == nullptr) return std::nullopt;
  if (state.stoppedCurrent) SelectState(data->nextStateIndex, table, control, state);

  const GpuAnimationData* attack =
      control.useAttackLoopInterval ? FindState(table, control.attackID) : nullptr;
  if (attack != nullptr &&
      (control.animationID == control.attackID || control.animationID == attack->nextStateIndex)) {
    control.interval += deltaTime;
    if (control.interval > control.attackLoopInterval) {
      SelectState(control.attackID, table, control, state);
      control.interval = 0;
    }
    state.stoppedCurrent = false;
  }
  if (state.stoppedCurrent) return std::nullopt;

  data = FindState(table, control.animationID);
  const FramePosition at = AdvanceTime(*data, MayLoop(control), control.speedFactor * deltaTime,
                                       state.currentNormalizedTime, state.stoppedCurrent);
  return scenix::Vector4(1, at.transition, int64_t{data->startFrameIndex} + at.relativeFrame, 0);
}

}  // namespace GPUAnimationBaker::Engine
