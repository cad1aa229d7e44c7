/*
 * Moves a content rectangle behind a window by drag, wheel and inertia. The drag and wheel
 * handlers only set the position, while LateUpdate runs the glide, measures the speed of a drag
 * and raises the change event, once a frame at most. GetContentArea and GetWayBack supply the
 * overshoot that dragging, clamping and springing back all rely on. The velocity gathered during a
 * drag is what Glide uses up after the release.
 */
#include "engine/ui/widgets/scroll_view.h"

#include <cmath>
#include <limits>

#include "engine/draw/camera.h"
#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

constexpr float kSlowestSpeed = 1;
constexpr float kSpeedFollowRate = 10;  // how fast the speed follows the finger's, a second
constexpr float kStretch = 0.55f;

// How far content that is pulled `beyond` its end follows: ever less, never a whole window.
float Stretched(float beyond, float window) {
  if (window <= 0) return 0;
  // The result nears the window's size but does not reach it. For a window of 100, a pull of 100
  // beyond the end gives 100 * (1 - 1 / 1.55), about 35.
  return std::copysign(window * (1 - 1 / (std::abs(beyond) * kStretch / window + 1)), beyond);
}

}  // namespace

// In the window's space. Content smaller than the window is made up to it, around its pivot.
Rect UIScrollView::GetContentArea() const {
  const UIRectangle& window = *GetWindow();
  Vector2 min(std::numeric_limits<float>::max()), max = -min;
  for (const Vector3& corner : content->GetWorldCorners()) {
    const Vector2 point = window.GetTransform()->InverseTransformPoint(corner);
    min = glm::min(min, point);
    max = glm::max(max, point);
  }
  // Content 60 wide in a window of 100 lacks 40. With a pivot of 0.5, each side gets 20, so the
  // area is never smaller than the window and the position at rest is well defined.
  const Vector2 lack = glm::max(window.GetSize() - (max - min), Vector2(0));
  return Rect::Between(min - lack * content->GetPivot(), max + lack * (1.0f - content->GetPivot()));
}

// What would bring the content back to its ends after it has moved by `move`.
Vector2 UIScrollView::GetWayBack(const Vector2& move) const {
  if (limit == ScrollLimit::None) return Vector2(0);
  const Rect window = GetWindow()->GetRect(), area = GetContentArea();
  // The first term acts when a gap opens at the lower end, the second at the upper end. For a
  // window 0 to 100 and an area 0 to 300, a move of 20 gives -20 + 0, and a move of -20 needs no
  // way back.
  Vector2 way = glm::min(window.Min() - area.Min() - move, Vector2(0)) +
                glm::max(window.Max() - area.Max() - move, Vector2(0));
  // Dropping tiny remainders keeps rounding from holding the spring at work.
  if (!horizontal || std::abs(way.x) < 1e-3f) way.x = 0;
  if (!vertical || std::abs(way.y) < 1e-3f) way.y = 0;
  return way;
}

Vector2 UIScrollView::GetNormalizedPosition() const {
  if (!content) return Vector2(0);
  const Rect window = GetWindow()->GetRect(), area = GetContentArea();
  // For a window 0 to 100 and an area -50 to 250, 200 units are hidden, 50 of them before the
  // window, which gives 0.25. Where nothing is hidden, the result is 0 instead of a division by
  // zero.
  const Vector2 hidden = area.Size() - window.Size(), before = window.Min() - area.Min();
  return {hidden.x > 1e-3f ? before.x / hidden.x : 0, hidden.y > 1e-3f ? before.y / hidden.y : 0};
}

void UIScrollView::SetNormalizedPosition(const Vector2& position) {
  const Rect window = GetWindow()->GetRect(), area = GetContentArea();
  const Vector2 wanted = window.Min() - position * (area.Size() - window.Size());
  SetContentPosition(content->GetAnchoredPosition() + wanted - area.Min());
  StopMovement();
}

void UIScrollView::SetContentPosition(const Vector2& anchored) {
  const Vector2 now = content->GetAnchoredPosition();
  content->SetAnchoredPosition({horizontal ? anchored.x : now.x, vertical ? anchored.y : now.y});
}

void UIScrollView::OnPotentialDrag(const PointerData& event) {
  if (event->button == PointerButton::Left) StopMovement();
}

void UIScrollView::OnBeginDrag(const PointerData& event) {
  if (event->button != PointerButton::Left || !IsActiveAndEnabled() || !content) return;
  const auto point = GetWindow()->ScreenToLocal(event->position, event->GetPressCamera());
  pointerAtBegin_ = point.value_or(Vector2(0));
  // Starting the last position here keeps earlier movement out of the first speed measured.
  contentAtBegin_ = lastPosition_ = content->GetAnchoredPosition();
  isDragging_ = true;
}

void UIScrollView::OnDrag(const PointerData& event) {
  if (event->button != PointerButton::Left || !isDragging_ || !content) return;
  const auto point = GetWindow()->ScreenToLocal(event->position, event->GetPressCamera());
  if (!point) return;
  // Counted from the start of the drag, not from the last event, so the resistance at the ends
  // does not add up and the content meets the pointer again on the way back.
  Vector2 position = contentAtBegin_ + *point - pointerAtBegin_;
  const Vector2 back = GetWayBack(position - content->GetAnchoredPosition());
  // This first puts the content exactly at its end. The way back points against the pull, so
  // subtracting its stretched length lets the content out again, but less far than the pointer
  // went.
  position += back;
  if (limit == ScrollLimit::Elastic) {
    const Vector2 window = GetWindow()->GetSize();
    position -= Vector2(Stretched(back.x, window.x), Stretched(back.y, window.y));
  }
  SetContentPosition(position);
}

void UIScrollView::OnEndDrag(const PointerData& event) {
  if (event->button == PointerButton::Left) isDragging_ = false;
}

void UIScrollView::OnScroll(const PointerData& event) {
  if (!IsActiveAndEnabled() || !content) return;
  const Vector2 wheel = event->scrollDelta * scrollSensitivity;
  // A view that does not scroll vertically adds the wheel's y to x, so that an ordinary wheel
  // moves it sideways.
  const Vector2 move = vertical ? Vector2(wheel.x, -wheel.y) : Vector2(wheel.x + wheel.y, 0);
  SetContentPosition(content->GetAnchoredPosition() + move +
                     (limit == ScrollLimit::Clamped ? GetWayBack(move) : Vector2(0)));
}

void UIScrollView::LateUpdate() {
  if (!content) return;
  const float seconds = Time::UnscaledDelta();
  // The glide comes before the comparison below, so its movement is reported in the same frame.
  if (seconds > 0 && !isDragging_) Glide(seconds);
  const Vector2 position = content->GetAnchoredPosition();
  if (seconds > 0 && isDragging_ && inertia) {
    // Blending evens out jerky pointer steps: at 0.02 seconds a frame, the speed goes a fifth of
    // the way to the newest one.
    velocity = Lerp(velocity, (position - lastPosition_) / seconds, seconds * kSpeedFollowRate);
  }
  if (std::exchange(lastPosition_, position) != position) {
    Raise(onValueChanged, GetNormalizedPosition());
  }
}

void UIScrollView::Glide(float seconds) {
  const Vector2 back = GetWayBack(Vector2(0));
  if (back == Vector2(0) && velocity == Vector2(0)) return;
  const Vector2 from = content->GetAnchoredPosition();
  Vector2 to = from;
  for (const int axis : {0, 1}) {
    float& speed = velocity[axis];
    if (limit == ScrollLimit::Elastic && back[axis] != 0) {
      // SmoothDamp also updates the speed through the reference, so a fast glide runs over the end
      // smoothly before it turns back.
      to[axis] = SmoothDamp(from[axis], from[axis] + back[axis], speed, elasticity, seconds);
    } else {
      // The power makes the loss independent of the frame rate: at a rate of 0.135, a speed of
      // 1000 is 135 after one second, however many frames that took.
      speed = inertia ? speed * std::pow(decelerationRate, seconds) : 0;
      to[axis] += speed * seconds;
    }
    // Decay alone would never reach zero, and the early return above needs exactly zero.
    if (std::abs(speed) < kSlowestSpeed) speed = 0;
  }
  SetContentPosition(limit == ScrollLimit::Clamped ? to + GetWayBack(to - from) : to);
}

void UIScrollView::OnDisable() {
  // OnDrag checks only this flag, so a drag left open would go on moving the content.
  isDragging_ = false;
  StopMovement();
}

namespace {
const bool kLimits =
    RegisterEnum<ScrollLimit, ScrollLimit::None, ScrollLimit::Elastic, ScrollLimit::Clamped>();
const auto kView =
    Register<UIScrollView, UIElement>()
        .Field<&UIScrollView::content>()
        .Field<&UIScrollView::viewport>()
        .Field<&UIScrollView::horizontal>()
        .Field<&UIScrollView::vertical>()
        .Field<&UIScrollView::limit>()
        .Field<&UIScrollView::elasticity>()
        .Field<&UIScrollView::inertia>()
        .Field<&UIScrollView::decelerationRate>()
        .Field<&UIScrollView::scrollSensitivity>()
        .Field<&UIScrollView::velocity>()
        .NotStored()
        .Field<&UIScrollView::onValueChanged>()
        .Stored()
        .Property<&UIScrollView::GetNormalizedPosition, &UIScrollView::SetNormalizedPosition>(
            "normalizedPosition")
        .Method<&UIScrollView::StopMovement>()
        .Method<&UIScrollView::OnBeginDrag>()
        .Method<&UIScrollView::OnDrag>()
        .Method<&UIScrollView::OnEndDrag>();
}  // namespace

}  // namespace scenix
