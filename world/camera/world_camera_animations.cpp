/*
 * Runs timed moves and zooms of the view. A request stores its goal, easing and callback in
 * `move_` or `zoom_` and drops the gesture in progress. UpdateMoveToPos and UpdateZooming then
 * turn the clock into progress until the end time is reached, when FinishMove or FinishZoom sets
 * the goal and calls back. A move asked for during another jumps straight to its goal, while a
 * zoom asked for during another is refused. The two keep separate state, so a move and a zoom can
 * run together.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/math/scalar.h"
#include "engine/math/vectors.h"
#include "world/camera/world_camera.h"

namespace Druv::Script {

using scenix::Vector2;

namespace {

template <class Animation>
void SetTimes(Animation& animation, double now, float milliseconds) {
  // Both ends are whole milliseconds, as is the time in ProgressOf. A duration below 1 ms makes
  // them equal, so ProgressOf reports the end at once and doesn't divide by zero.
  animation.startTime = static_cast<int64_t>(now);
  animation.endTime = animation.startTime + scenix::TruncateToInt(milliseconds);
}

}  // namespace

// How far it is by its easing; none once its time is up.
template <class T>
std::optional<float> WorldCamera::ProgressOf(const Animation<T>& animation) const {
  const auto time = static_cast<int64_t>(NowMilliseconds());
  if (time >= animation.endTime) return std::nullopt;
  return getValueFromCurve(animation.easing,
                           static_cast<float>(time - animation.startTime) /
                               static_cast<float>(animation.endTime - animation.startTime));
}

float WorldCamera::getValueFromCurve(const Easing& curve, float input) const {
  // Fewer than two samples describe no curve, so progress stays linear; the calls without a curve
  // rely on this by passing `{}`.
  if (curve.size() < 2) return input;
  // Written as a negation so that NaN also ends up at the first sample.
  if (!(input > 0)) return curve.front();
  // Samples are evenly spaced over the input: with {0, 0.2, 1} an input of 0.25 gives place 0.5,
  // half way from sample 0 to sample 1, hence 0.1.
  const float place = static_cast<float>(curve.size() - 1) * std::min(input, 1.f);
  const auto sample = static_cast<size_t>(place);
  // An input of 1 lands on the last sample, which has no successor to blend with.
  if (sample + 1 >= curve.size()) return curve.back();
  return scenix::Lerp(curve[sample], curve[sample + 1], place - static_cast<float>(sample));
}

bool WorldCamera::IsMovingToPos() {
  return move_.isRunning;
}

// Change `isRunning` through this setter or SetZoomingToDxf, since the touch check has to follow
// every change.
void WorldCamera::SetMovingToPos(bool isMoving) {
  move_.isRunning = isMoving;
  CheckStopTouchWhenAutoMoving();
}

void WorldCamera::SetZoomingToDxf(bool isZooming) {
  zoom_.isRunning = isZooming;
  CheckStopTouchWhenAutoMoving();
}

bool WorldCamera::IsAutoMoving() {
  return move_.isRunning || zoom_.isRunning;
}

void WorldCamera::ViewTerrainPos(float terrainX, float terrainY, float interpolateTime,
                                 Callback callback) {
  ViewTerrainPosCurve(terrainX, terrainY, interpolateTime, {}, std::move(callback));
}

void WorldCamera::ViewTerrainPosCurve(float terrainX, float terrainY, float interpolateTime,
                                      Easing curve, Callback callback) {
  // NaN keeps the present coordinate, so a caller can move along one axis alone.
  const Vector2 goal = ClampToBounds({std::isnan(terrainX) ? viewCenter_.x : terrainX,
                                      std::isnan(terrainY) ? viewCenter_.y : terrainY});
  // This replaces the callback of a move still running, which is then not called.
  move_.callback = std::move(callback);
  move_.easing = std::move(curve);
  StopGestures();
  if (interpolateTime == INVALID_FLOAT_VALUE || move_.isRunning) return FinishMove(goal);
  SetMovingToPos(true);
  move_.from = viewCenter_;
  move_.to = goal;
  SetTimes(move_, NowMilliseconds(), interpolateTime);
}

void WorldCamera::UpdateMoveToPos() {
  if (!move_.isRunning) return;
  if (const std::optional<float> progress = ProgressOf(move_)) {
    Place(scenix::Lerp(move_.from, move_.to, *progress));
  } else {
    FinishMove(move_.to);
  }
}

void WorldCamera::FinishMove(const Vector2& goal) {
  // Those who hear of the placement may ask for the next move.
  const Callback callback = std::exchange(move_.callback, nullptr);
  // Cleared before Place: a move requested by a listener while the flag is still set would jump
  // instead of being animated.
  SetMovingToPos(false);
  Place(goal);
  if (callback) callback();
}

void WorldCamera::SetCameraDxf(float dxf, float interpolateTime, Callback callback) {
  zoomAnchor_.reset();
  SetCameraDxfCurve(dxf, interpolateTime, {}, std::move(callback));
}

void WorldCamera::SetCameraDxfAtScreenPos(float dxf, float interpolateTime,
                                          const Vector2& screenPos, Callback callback) {
  SetCameraDxfCurveAtScreenPos(dxf, interpolateTime, screenPos, {}, std::move(callback));
}

void WorldCamera::SetCameraDxfCurveAtScreenPos(float dxf, float interpolateTime,
                                               const Vector2& screenPos, Easing curve,
                                               Callback callback) {
  // Tested here too, because the anchor below belongs to the zoom that is running.
  if (zoom_.isRunning) return;
  zoomAnchor_ = screenPos;
  if (scenix::NearlyEqual(screenPos, kNoPoint2)) zoomAnchor_.reset();
  SetCameraDxfCurve(dxf, interpolateTime, std::move(curve), std::move(callback));
}

void WorldCamera::SetCameraDxfCurve(float dxf, float interpolateTime, Easing curve,
                                    Callback callback) {
  if (zoom_.isRunning) return;
  zoom_.easing = std::move(curve);
  zoom_.callback = std::move(callback);
  StopGestures();
  // A time of 0 isn't the same as this value: it starts an animation that ends at the next update.
  if (interpolateTime == INVALID_FLOAT_VALUE) return FinishZoom(dxf);
  SetZoomingToDxf(true);
  // Pinches use this same field as the zoom they scale from.
  zoom_.from = getCurrentCameraDxf();
  zoom_.to = dxf;
  SetTimes(zoom_, NowMilliseconds(), interpolateTime);
}

void WorldCamera::UpdateZooming(scenix::Ref<scenix::Camera>, const scenix::Vector3& moveDistVec,
                                int dt) {
  isPinching_ = false;
  if (!zoom_.isRunning) {
    // The zoom springs back only in a frame in which UpdateInertial didn't slide the view.
    if (moveDistVec == kNoPoint3) ReboundZoom(dt);
  } else if (const std::optional<float> progress = ProgressOf(zoom_)) {
    // Unclamped, so an easing with samples outside 0 to 1 can overshoot the goal.
    const double dxf = scenix::LerpUnclamped(zoom_.from, zoom_.to, *progress);
    if (ZoomAround(zoomAnchor_, static_cast<float>(dxf))) TellZoom();
  } else {
    FinishZoom(static_cast<float>(zoom_.to));
  }
}

void WorldCamera::FinishZoom(float dxf) {
  // Those who hear of it may ask for the next zoom.
  const Callback callback = std::exchange(zoom_.callback, nullptr);
  SetZoomingToDxf(false);
  // Taking the anchor out limits it to this zoom. If no lens is found, the callback is dropped as
  // well.
  if (!ZoomAround(std::exchange(zoomAnchor_, std::nullopt), dxf)) return;
  TellZoom();
  if (callback) callback();
}

// Keeps the ground under a point of the screen where it is; without one, the view's centre.
bool WorldCamera::ZoomAround(std::optional<Vector2> anchor, float dxf) {
  if (!SetZoom(dxf)) return false;
  const std::optional<Vector2> before = anchor ? GroundUnder(*anchor) : std::nullopt;
  // SetZoom changed the distance without moving the camera; placing it at the same centre applies
  // it.
  Place(viewCenter_);
  if (!before) return true;
  if (const auto after = GroundUnder(*anchor)) Place(viewCenter_ - (*after - *before));
  return true;
}

}  // namespace Druv::Script
