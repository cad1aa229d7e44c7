/*
 * Turns a finger's drag, or simulated steps, into a direction and reports it in each frame.
 * OnDragEvent places the thumb and computes the direction; Update then picks walk or run, sets the
 * radius for the next drag event and counts towards the lock. Start must run before a drag,
 * because it finds the transforms and radii used here. A locked move keeps m_IsDrag set, so Update
 * goes on reporting without a finger.
 */
#include "ui/drag/joystick.h"

#include <utility>

#include "engine/device/device.h"
#include "engine/frame/time.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"

namespace Druv::UI {

using namespace scenix;

namespace {
constexpr float kFullProgress = 0.99f;
}  // namespace

void Joystick::Start() {
  m_WalkTransform = walkImage->GetRectangle();
  m_ThumbTransform = thumbImage->GetRectangle();
  // For an image 100 wide, a base of 0.4 gives a radius of 40.
  m_WalkRadius = walkRadiusBase * m_WalkTransform->GetSize().x;
  m_RunRadius = runRadiusBase * m_WalkTransform->GetSize().x;
  m_OriginalPos = parentTransform->GetTransform()->GetPosition();
  m_LockedTime = 0;
  m_Radius = m_WalkRadius;
  m_Lock = false;
}

void Joystick::Update() {
  const bool isForward = IsThumbForward(), isInside = IsThumbInside();
  // OnDragEvent cuts the thumb's offset to this radius, so the run radius applies only after a
  // frame in which the thumb was forward.
  m_Radius = isForward ? m_RunRadius : m_WalkRadius;
  // One frame back inside or off forward starts the count again. With a lockTime of 0.2, a count
  // of 0.1 fills half of the image; testing for a positive count avoids 0 / 0 when lockTime is 0.
  m_LockedTime = isForward && !isInside ? m_LockedTime + Time::Delta() : 0;
  progressImage->SetFillAmount(m_LockedTime > 0 ? m_LockedTime / lockTime : 0);
  if (m_IsDrag) Raise(isInside ? m_OnWalk : m_OnRun, m_DrageOffset);
}

void Joystick::OnDisable() {
  // A locked or simulated move isn't held, so it outlasts the disabling.
  if (std::exchange(isHeld_, false) && m_IsDrag) ForceEnd();
}

void Joystick::OnBeginDrag(const PointerData&) {
  isHeld_ = true;
  OnBeginDragEvent();
}

void Joystick::OnDrag(const PointerData& eventData) {
  const PointerEvent& event = *eventData;
  OnDragEvent(event.delta, event.pressPosition, event.position);
}

void Joystick::OnEndDrag(const PointerData&) {
  isHeld_ = false;
  OnEndDragEvent();
}

void Joystick::OnPointerUp(const PointerData& eventData) {
  // In the release that makes the lock, m_Lock is still false here. This has to come before
  // OnEndDrag, or the lock would end at once.
  if (!m_Lock) return;
  // Back in the middle the thumb counts as inside, so OnEndDrag ends the move instead of locking
  // it again.
  m_ThumbTransform->GetTransform()->SetLocalPosition(Vector3(0));
  m_Lock = false;
  OnEndDrag(eventData);
}

// Taking the press is what brings the release here.
void Joystick::OnPointerDown(const PointerData&) {}

void Joystick::OnBeginDragEvent() {
  Raise(m_OnBeginMove);
  m_IsDrag = true;
}

void Joystick::OnDragEvent(const Vector2& delta, const Vector2& startPos, const Vector2& nowPos) {
  const float dotsPerInch = Device::Profile().screenDotsPerInch;
  Raise(m_OnMove, dotsPerInch > 0 ? delta / dotsPerInch : Vector2(0));
  const Vector2 offset = ClampLength(nowPos - startPos, m_Radius);
  m_ThumbTransform->GetTransform()->SetLocalPosition({offset, 0});
  // The share of the walk radius on each axis: an offset of (26, 5) with a radius of 40 gives
  // (0.65, 0.125).
  const Vector2 push = Normalized(offset) * InverseLerp(0, m_WalkRadius, glm::length(offset));
  // Cut towards 0 in steps of 0.15, that becomes (0.6, 0), and normalizing makes it (1, 0): the
  // direction remains, the strength doesn't. A sensitive of 0 skips the steps, as it can't be
  // divided by.
  m_DrageOffset = Normalized(sensitive == 0 ? push : sensitive * glm::trunc(push / sensitive));
}

void Joystick::OnEndDragEvent() {
  // The fill is that of the last Update. Returning without Rest leaves the thumb and the direction
  // as they are, which is what keeps a locked move going.
  if (!IsThumbInside() && progressImage->GetFillAmount() > kFullProgress && lockSupport) {
    m_Lock = true;
    return;
  }
  Rest();
  Raise(m_OnEndMove);
}

void Joystick::ForceEnd() {
  m_Lock = false;
  Rest();
  Raise(m_OnEndMove);
}

void Joystick::ForceEndDragEvent() {
  if (!m_Lock) return;
  m_LockedTime = 0;
  Raise(m_OnEndMove);
  Rest();
  m_Lock = false;
}

void Joystick::SimulateDragBegin() {
  OnBeginDragEvent();
}

void Joystick::SimulateDrag(float x, float y, float delta) {
  // The origin drops out again in the subtraction: (0, 4) with a delta of 2 and a speed of 5 gives
  // an offset of (0, 40).
  const Vector2 step = Vector2(x, y) * delta * speed, origin = m_OriginalPos;
  OnDragEvent(step, origin, origin + step);
}

void Joystick::SimulateDragEnd() {
  ForceEndDragEvent();
}

bool Joystick::IsOverRectTransform(const Vector3& pos,
                                   const Ref<UIRectangle>& rectTransform) const {
  return rectTransform->GetRect().Contains(
      rectTransform->GetTransform()->InverseTransformPoint(pos));
}

bool Joystick::IsThumbInside() const {
  // The image's rectangle decides, not m_WalkRadius: in a centred square of 100, a thumb 40 up is
  // inside and one 100 up is outside.
  return IsOverRectTransform(m_ThumbTransform->GetTransform()->GetPosition(), m_WalkTransform);
}

bool Joystick::IsThumbForward() const {
  const Vector2 thumb = m_ThumbTransform->GetTransform()->GetLocalPosition();
  // Without lockSupport the thumb is never forward, so Update keeps the walk radius. Asking for y
  // > 0 also keeps a zero vector out of Angle.
  return lockSupport && thumb.y > 0 && Angle(thumb, Vector2(0, 1)) < angleToShowLock;
}

void Joystick::Rest() {
  m_LockedTime = 0;
  m_IsDrag = false;
  m_DrageOffset = Vector2(0);
  // Start sets the thumb's transform, so a move ended before that has none to reset.
  if (m_ThumbTransform) m_ThumbTransform->GetTransform()->SetLocalPosition(Vector3(0));
}

namespace {
// Each event is registered under two names for the same member; m_OnMove is also onDrag, and
// m_onFire is also onFireEvent.
const auto kJoystick = Register<Joystick, Component>()
                           .Field<&Joystick::m_OnBeginMove>()
                           .Stored()
                           .Field<&Joystick::m_OnBeginMove>("onBeginMove")
                           .Stored()
                           .Field<&Joystick::m_OnMove>()
                           .Stored()
                           .Field<&Joystick::m_OnMove>("onDrag")
                           .Stored()
                           .Field<&Joystick::m_OnEndMove>()
                           .Stored()
                           .Field<&Joystick::m_OnEndMove>("onEndMove")
                           .Stored()
                           .Field<&Joystick::m_OnWalk>()
                           .Stored()
                           .Field<&Joystick::m_OnWalk>("onWalk")
                           .Stored()
                           .Field<&Joystick::m_OnRun>()
                           .Stored()
                           .Field<&Joystick::m_OnRun>("onRun")
                           .Stored()
                           .Field<&Joystick::m_onFire>()
                           .Stored()
                           .Field<&Joystick::m_onFire>("onFireEvent")
                           .Stored()
                           .Field<&Joystick::sensitive>()
                           .Field<&Joystick::walkImage>()
                           .Field<&Joystick::thumbImage>()
                           .Field<&Joystick::progressImage>()
                           .Field<&Joystick::lockTime>()
                           .Field<&Joystick::lockSupport>()
                           .Field<&Joystick::m_LockedTime>()
                           .Field<&Joystick::angleToShowLock>()
                           .Field<&Joystick::parentTransform>()
                           .Field<&Joystick::speed>()
                           .Field<&Joystick::walkRadiusBase>()
                           .Field<&Joystick::m_WalkRadius>()
                           .Field<&Joystick::runRadiusBase>()
                           .Field<&Joystick::m_RunRadius>()
                           .Field<&Joystick::m_Radius>()
                           .Field<&Joystick::m_WalkTransform>()
                           .Field<&Joystick::m_ThumbTransform>()
                           .Field<&Joystick::m_Lock>()
                           .Field<&Joystick::m_IsDrag>()
                           .Method<&Joystick::OnBeginDrag>()
                           .Method<&Joystick::OnDrag>()
                           .Method<&Joystick::OnEndDrag>()
                           .Method<&Joystick::OnPointerUp>()
                           .Method<&Joystick::OnPointerDown>()
                           .Method<&Joystick::OnBeginDragEvent>()
                           .Method<&Joystick::OnDragEvent>()
                           .Method<&Joystick::OnEndDragEvent>()
                           .Method<&Joystick::ForceEnd>()
                           .Method<&Joystick::ForceEndDragEvent>()
                           .Method<&Joystick::SimulateDragBegin>()
                           .Method<&Joystick::SimulateDrag>()
                           .Method<&Joystick::SimulateDragEnd>()
                           .Method<&Joystick::IsOverRectTransform>();
}  // namespace

}  // namespace Druv::UI
