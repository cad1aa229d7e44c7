/*
 * Advances the view by one frame. Update lets a glide or the return from beyond the bounds move
 * the view first, hands that movement to the zoom, then runs the animated move and finally reports
 * the result to listeners. The order matters, since the zoom springs back only in frames without a
 * slide. `glide_`, `reboundSpeed_` and `zoomReboundSpeed_` carry speeds from frame to frame, and
 * zero in them, or in the glide's release time, means that nothing is under way.
 */
#include <algorithm>
#include <cmath>

#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "world/camera/world_camera.h"
#include "world/input/input_manager.h"
#include "world/shell/core_utils.h"

namespace Druv::Script {

using scenix::Vector2;
using scenix::Vector3;

namespace {

constexpr float kLongestGlide = 2;       // seconds
constexpr float kGlideDecay = 0.18f;     // seconds in which its speed falls to 1/e
constexpr float kSlowestGlide = 0.001f;  // units a millisecond
constexpr float kShortestDampedStep = 0.001f;
constexpr Vector2 kHardBoundsSlack(10, 6);  // a glide is braked this far beyond them
constexpr float kZoomReboundMilliseconds = 500;
constexpr double kSettleSeconds = 0.5;

}  // namespace

void WorldCamera::Update() {
  // The zoom limits throw without this preset, so nothing runs until it is there.
  if (!min_) return;
  const int dt = scenix::TruncateToInt(scenix::Time::Delta() * 1000);
  ForgetOldSteps();
  UpdateZooming(camera_, UpdateInertial(camera_, dt), dt);
  UpdateMoveToPos();
  ReportMotion();
}

void WorldCamera::ReportMotion() {
  const double now = scenix::Time::SinceStartup();
  const auto report = [&] {
    viewChange_.native(viewCenter_.x, viewCenter_.y, getCurrentCameraDxf());
  };
  if (framesToReport_ > 0) {
    // The last frame of a countdown records the whole second in which motion stopped.
    if (--framesToReport_ == 0) stopSecond_ = static_cast<int64_t>(now);
    // Once settled, reports resume from the middle of that second through the first frame of the
    // next: stopping at 12.3 reports from 12.5 until just past 13.
    report();
  } else if (!touch_.isDown && !touch_.isDragging && !move_.isRunning &&
             lastUpdateSecond_ <= stopSecond_ &&
             now - static_cast<double>(stopSecond_) >= kSettleSeconds) {
    report();
    UpdateChangeMinCameraDxf(0);
  }
  lastUpdateSecond_ = static_cast<int64_t>(now);
}

bool WorldCamera::IsSlipping() {
  return glide_.releaseTime > 0 || touch_.isDragging || framesToReport_ > 0;
}

Vector3 WorldCamera::UpdateInertial(scenix::Ref<scenix::Camera> camera, int dt) {
  // A finger or an animated move has the view to itself.
  if (touch_.isDown || move_.isRunning) return kNoPoint3;
  const std::optional<Vector2> glide = NextGlideStep(dt);
  // Both are computed even though the rebound wins, so the glide still ages and ends on time.
  const std::optional<Vector2> rebound = enableReboundXY ? NextReboundStep(dt) : std::nullopt;
  if (!glide && !rebound) return kNoPoint3;

  const Vector2 step = rebound ? *rebound : *glide;
  const Vector2 center = viewCenter_ + step;
  SetCameraPosByViewPos(camera, {center.x, 0, center.y}, true);
  if (glide) BrakeBeyondBounds(dt);
  // The middle value tells a glide (0) from a rebound alone; the view's y travels as z.
  return {step.x, glide ? 0 : INVALID_FLOAT_VALUE, step.y};
}

std::optional<Vector2> WorldCamera::NextGlideStep(int dt) {
  if (glide_.releaseTime == 0) return std::nullopt;
  const auto seconds =
      static_cast<float>(static_cast<int64_t>(NowMilliseconds()) - glide_.releaseTime) / 1000;
  // Decay follows the time since release, not the number of frames. At 0.5 units a millisecond the
  // glide covers about 0.5 * 180 = 90 units in all.
  const Vector2 velocity = glide_.velocity * std::exp(-seconds / kGlideDecay);
  if (seconds < 0 || seconds >= kLongestGlide || glm::length(velocity) <= kSlowestGlide) {
    glide_.releaseTime = 0;
    return std::nullopt;
  }
  const Vector2 step = velocity * static_cast<float>(dt);
  const Vector2 damped = enableReboundXY ? DampBeyondBounds(step) : step;
  // An undamped step passes however small. A damped one that has all but vanished ends the glide,
  // with a zero step so that this frame still counts as sliding.
  if (damped == step || glm::length(damped) >= kShortestDampedStep) return damped;
  glide_.releaseTime = 0;
  return Vector2(0);
}

// None while the view's centre is within the bounds.
std::optional<Vector2> WorldCamera::NextReboundStep(int dt) {
  std::optional<Vector2> step;
  for (int axis = 0; axis < 2; ++axis) {
    const auto [min, max] = GetBounds()[axis];
    float back = viewCenter_[axis];
    if (!CalcRebound(back, reboundSpeed_[axis], min, max, reboundTime, static_cast<float>(dt)))
      continue;
    if (!step) step = Vector2(0);
    (*step)[axis] = back - viewCenter_[axis];
  }
  return step;
}

bool WorldCamera::CalcRebound(scenix::InOut<float> value, scenix::InOut<float> curSpeed,
                              double minValue, double maxValue, float time, float dt) const {
  const float bound = Range{minValue, maxValue}.Clamp(value.value);
  if (bound == value.value) {
    // Reset inside the bounds, so the next excursion gets a speed from its own depth.
    curSpeed.value = 0;
    return false;
  }
  // The speed can rise but not fall on the way back. With 21 to go and a time of 150 it is 0.14,
  // and steps of 50 ms bring 7 each until the bound is met.
  curSpeed.value = std::max(std::abs(value.value - bound) / time, curSpeed.value);
  value.value = scenix::MoveTowards(value.value, bound, curSpeed.value * dt);
  return true;
}

// Elastic bounds brake the whole glide, hard ones only its part that leads out.
void WorldCamera::BrakeBeyondBounds(int dt) {
  // A frame of 16 ms leaves 1.6 percent of the speed.
  const float brake = 0.001f * static_cast<float>(dt);
  for (int axis = 0; axis < 2; ++axis) {
    const double over = GetBounds()[axis].Overshoot(viewCenter_[axis], glide_.velocity[axis]);
    if (enableReboundXY && over > 0) {
      glide_.velocity *= brake;
      return;
    }
    if (!enableReboundXY && over > kHardBoundsSlack[axis]) glide_.velocity[axis] *= brake;
  }
}

void WorldCamera::ReboundZoom(int dt) {
  const auto input = CoreUtils::GetInputManager();
  // Fingers on the screen hold the zoom where it is.
  if (input && input->GetTouchCount() > 0) return;
  const auto [rest, bottom] = GetLowerLimits();
  const float dxf = getCurrentCameraDxf();
  if (dxf >= rest) {
    zoomReboundSpeed_ = 0;
    return;
  }
  // Set once per return, for an even pace: from 2250 to 4500 in 500 ms is 4.5 a millisecond, or 90
  // in a frame of 20 ms.
  if (zoomReboundSpeed_ == 0) zoomReboundSpeed_ = (rest - bottom) / kZoomReboundMilliseconds;
  if (!GroundUnder(zoomCenter_)) return;
  const Vector2 before(viewDistance_, camera_->fieldOfView);
  // Capped at `rest`, so a long frame can't overshoot it.
  if (!SetZoom(std::min(dxf + zoomReboundSpeed_ * static_cast<float>(dt), rest))) return;
  // The lens for `rest` may fall short of it by rounding. The view is at rest all the same.
  if (before == Vector2(viewDistance_, camera_->fieldOfView)) {
    zoomReboundSpeed_ = 0;
    return;
  }
  Place(viewCenter_);
  TellZoom();
}

}  // namespace Druv::Script
