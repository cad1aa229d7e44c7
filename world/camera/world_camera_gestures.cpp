/*
 * Turns touches and pinches into movement of the view. A press remembers the ground it grabbed, a
 * drag shifts the view to bring that ground back under the finger and logs its steps, and the
 * release averages the recent steps into `glide_`, which the frame update carries on. A pinch
 * scales the zoom noted at its start and meets growing resistance below the resting zoom. Drags
 * and glides need an accepted press first, as `touch_.isDown` guards them, and a pinch ends the
 * drag.
 */
#include <algorithm>
#include <cmath>

#include "engine/math/scalar.h"
#include "engine/ui/events/event_system.h"
#include "engine/ui/widgets/button.h"
#include "world/camera/world_camera.h"
#include "world/input/input_manager.h"
#include "world/shell/core_utils.h"

namespace Druv::Script {

using scenix::Vector2;

namespace {

constexpr int kTapTolerance = 10;            // pixels along each axis; a tap stays below
constexpr double kRecentMilliseconds = 100;  // the steps that the speed of a release is taken from
constexpr float kShortestStep = 0.001f;      // that has a direction, and isn't just rounding
constexpr float kShortestSlide = 0.1f;       // along a bound; a step is longer

scenix::Ref<scenix::UIButton> SelectedButton() {
  const auto events = scenix::UIEventSystem::GetCurrent();
  if (!events || !events->GetSelected()) return nullptr;
  return events->GetSelected()->GetComponent<scenix::UIButton>();
}

}  // namespace

// Steps and glide go together with the flags; otherwise an old swipe would push the view on after
// a new press, pinch or animation.
void WorldCamera::StopGestures() {
  touch_.isDown = touch_.isDragging = false;
  touch_.steps.clear();
  glide_ = {};
  isPinching_ = false;
}

void WorldCamera::OnTouchBegan(int x, int y) {
  if (IsAutoMoving() || !camera_) return;
  isPinching_ = false;
  if (!canClick_ && !canDrag_) return;
  const std::optional<Vector2> ground = GroundUnder({x, y});
  if (!ground) return;
  // Must precede the assignments below, since it clears `isDown`.
  StopGestures();
  touch_.isDown = true;
  touch_.start = {x, y};
  touch_.grabbed = *ground;
}

void WorldCamera::OnTouchMoved(int x, int y) {
  if (!canDrag_ || isPinching_ || !touch_.isDown) return;
  // Set by any move event, however short, and enough to make IsTap refuse the touch.
  touch_.isDragging = true;
  if (!camera_) return;
  if (const std::optional<Vector2> ground = GroundUnder({x, y})) Drag(*ground);
}

// Brings the grabbed point back under the finger, which is over `ground` now.
void WorldCamera::Drag(const Vector2& ground) {
  // With x = 50 grabbed and x = 60 now under the finger, the view moves by -10. `grabbed` stays as
  // it was, so errors don't add up over a drag.
  const Vector2 wanted = touch_.grabbed - ground;
  Vector2 step = wanted;
  if (enableReboundXY) {
    step = DampBeyondBounds(wanted);
  } else if (!CheckCanDragout(viewCenter_.x, viewCenter_.y)) {
    // Axes are judged separately: at a bound, the blocked part of the step is dropped and the view
    // slides along with the rest.
    for (int axis = 0; axis < 2; ++axis) {
      if (GetBounds()[axis].Overshoot(viewCenter_[axis], step[axis]) > 0) step[axis] = 0;
    }
    // A tiny remainder would make the view creep along the bound, so it is neither applied nor
    // logged.
    if (step != wanted && glm::length(step) <= kShortestSlide) return;
  }
  Place(viewCenter_ + step, true);
  // A near-zero step has no direction; normalizing it could put NaN into the glide.
  if (glm::length(wanted) < kShortestStep) return;
  // The length is that of the damped or cut step, so the glide starts at the speed of the view and
  // not of the finger.
  touch_.steps.push_back({NowMilliseconds(), glm::length(step)});
  // Damping can shrink a step to zero, so elastic bounds take the direction from the undamped one.
  touch_.direction = glm::normalize(enableReboundXY ? wanted : step);
}

Vector2 WorldCamera::DampBeyondBounds(const Vector2& step) {
  const float dxf = getCurrentCameraDxf();
  return {CalcSlowDrag(step.x, viewCenter_.x, worldMinX, worldMaxX, dxf * reboundBaseOffX),
          CalcSlowDrag(step.y, viewCenter_.y, worldMinY, worldMaxY, dxf * reboundBaseOffY)};
}

// A step that leads further out shrinks, to nothing at `offset` beyond the range.
float WorldCamera::CalcSlowDrag(float value, float viewPos, double minValue, double maxValue,
                                float offset) const {
  const auto over = static_cast<float>(Range{minValue, maxValue}.Overshoot(viewPos, value));
  if (over <= 0) return value;
  // Zero from `offset` on, which also keeps a negative base out of the power and an offset of zero
  // out of the division.
  const float room = over < offset ? 1 - over / offset : 0;
  // For example, 20 beyond with an offset of 40 leaves a room of 0.5; a power of 2 and a rate of
  // 0.5 make that 0.125, and a step of 8 becomes 1.
  return std::pow(room, slowDragPowValue) * slowDragRate * value;
}

void WorldCamera::OnTouchEnded(int x, int y) {
  const scenix::Ref<scenix::UIButton> button = SelectedButton();
  if (button && button->GetName() == "BLOCK_UI_ONLY_WITH_ARROW") {
    // Taps under this button are reported even while `canClick_` is off.
    if (IsTap(x, y)) ReportTap(x, y);
    return;
  }
  if (!touch_.isDown || isPinching_) return;

  // Judged before `isDragging` is cleared, as IsTap reads it.
  const std::optional<Vector2> tapped = IsTap(x, y) ? GroundUnder({x, y}) : std::nullopt;
  touch_.isDown = touch_.isDragging = false;
  StartGlide();
  const bool isButtons =
      button && button->GetInteractable() && button->GetName() != "ALLOW_MAP_CLICK";
  if (tapped && canClick_ && !isButtons) ReportTap(x, y);
  // ReboundZoom and UpdateChangeMinCameraDxf go on only if there is ground under this point.
  if (MinDxf() > getCurrentCameraDxf()) zoomCenter_ = {x, y};
  lastTap_ = tapped.value_or(kNoPoint2);
}

bool WorldCamera::IsTap(int x, int y) {
  const glm::dvec2 way = glm::abs(glm::dvec2(x, y) - glm::dvec2(touch_.start));
  if (touch_.isDragging || way.x >= kTapTolerance || way.y >= kTapTolerance) return false;
  const auto input = CoreUtils::GetInputManager();
  return !input || !input->IsTouchedUI();
}

void WorldCamera::ReportTap(int x, int y) {
  if (const auto ground = GroundUnder({x, y})) mapClick_.Raise(ground->x, ground->y);
}

void WorldCamera::StartGlide() {
  // A finger held still for over 100 ms before its release has no steps left, so nothing glides.
  ForgetOldSteps();
  if (touch_.steps.empty()) return;
  float way = 0;
  for (const Touch::Step& step : touch_.steps) way += step.length;
  const double now = NowMilliseconds();
  const double span = now - touch_.steps.front().time;
  touch_.steps.clear();
  // Within one millisecond the clock says nothing about a finger's speed.
  if (way <= 0 || span < 1) return;
  // 30 units in 60 ms give 0.5 units a millisecond, in the direction of the last step. A release
  // time other than 0 marks the glide as running.
  glide_ = {static_cast<float>(way / span) * touch_.direction, static_cast<int64_t>(now)};
}

void WorldCamera::ForgetOldSteps() {
  const double oldest = std::floor(NowMilliseconds()) - kRecentMilliseconds;
  std::erase_if(touch_.steps, [&](const Touch::Step& step) { return step.time < oldest; });
}

void WorldCamera::OnTouchZoomedBegin(int, int) {
  // An animated zoom has its start in the same place.
  if (!zoom_.isRunning) zoom_.from = getCurrentCameraDxf();
}

void WorldCamera::OnTouchZoomed(int centerX, int centerY, float scrollRate) {
  if (IsAutoMoving() || !canZoom_ || !canClick_ || !camera_) return;
  const Vector2 center(centerX, centerY);
  const std::optional<Vector2> before = GroundUnder(center);
  if (!before) return;
  // Clears `isPinching_` too, so the flag is set after it.
  StopGestures();
  isPinching_ = true;

  // The rate applies to the zoom at the start of the pinch, not to the last event's: 0.5 from 9000
  // is 4500 however many events led there.
  if (!SetZoom(static_cast<float>(ResistPinch(scrollRate) * zoom_.from))) return;
  Place(ClampToBounds(viewCenter_));
  const std::optional<Vector2> after = GroundUnder(center);
  if (!after) return;
  Place(ClampToBounds(viewCenter_ - (*after - *before)));
  TellZoom();
  zoomCenter_ = center;
}

// Below the zoom at which it rests, a pinch gets less and less far in.
float WorldCamera::ResistPinch(float scrollRate) {
  const auto [rest, bottom] = GetLowerLimits();
  const float dxf = getCurrentCameraDxf();
  if (scrollRate >= 1 || dxf >= rest) return scrollRate;
  // The rate that would leave the zoom as it is. From 9000, now at 3375 with rest 4500 and bottom
  // 2250, it is 0.375 and the room 0.5. A rate of 0.275 is then pulled three quarters of the way
  // to 0.375, giving 0.35 or 3150.
  const float standstill = zoom_.from > dxf ? static_cast<float>(dxf / zoom_.from) : 1;
  const float room = dxf > bottom ? (dxf - bottom) / (rest - bottom) : 0;
  return scenix::LerpUnclamped(scrollRate, standstill, 1 - room * room);
}

Vector2 WorldCamera::GetTouchMovePos() {
  return lastTap_;
}

bool WorldCamera::CanClick() {
  return canClick_;
}

bool WorldCamera::CanDrag() {
  return canDrag_;
}

bool WorldCamera::CanZoom() {
  return canZoom_;
}

void WorldCamera::SetCanClick(bool isEnable) {
  canClick_ = isEnable;
}

void WorldCamera::SetCanDrag(bool isEnable) {
  canDrag_ = isEnable;
}

void WorldCamera::SetCanZoom(bool isEnable) {
  canZoom_ = isEnable;
}

}  // namespace Druv::Script
