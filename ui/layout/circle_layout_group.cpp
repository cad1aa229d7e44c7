/*
 * Lays out the active children on an arc, at once or by flying them in. An index becomes an angle
 * around the middle, and the angle becomes a local position; RefreshPosition and the flight share
 * these formulas, so both end in the same places. PlayTween collects the children, puts them at
 * the entry angle and schedules one delayed FlyIn for each. Their arrivals are counted in
 * completedTweens, and the last one calls back. Handles of delays and flights are kept together,
 * so that ClearTweens stops both.
 */
#include "ui/layout/circle_layout_group.h"

#include "engine/base/walk.h"
#include "engine/math/rotation.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/ui/graphics/graphic.h"

namespace global {

using namespace scenix;

float CircleLayoutGroup::GetAngle(int index, int count) const {
  // Centres the angles on 0: 4 children 10 degrees apart get -15, -5, 5 and 15, and a single child
  // gets 0.
  return (index - (count - 1.0f) * 0.5f) * spacingAngle;
}

Vector2 CircleLayoutGroup::GetPositionByAngle(float angle) const {
  const float radians = angle * kRadiansPerDegree;
  // The point is built as if the direction were right, then turned by 90 degrees for each step of
  // Dir, so the order of that enum matters. With radius 2, angle 0 and down, (2, 0) is turned by
  // 270 to (0, -2). The scale comes after the turn and so stretches along the parent's axes,
  // whatever the direction.
  const Vector3 point(std::cos(radians) * radius + centerOffset, std::sin(radians) * radius, 0);
  return Vector2(FromEuler({0, 0, static_cast<int>(direction) * 90.0f}) * point) * scale;
}

Vector2 CircleLayoutGroup::GetPosition(int index, int count) const {
  return GetPositionByAngle(GetAngle(index, count));
}

void CircleLayoutGroup::ResetTransformList() {
  childTransforms.clear();
  const Transform& own = *GetTransform();
  for (size_t i = 0; i < own.GetChildCount(); ++i) {
    const Ref<Transform> child = own.GetChild(i);
    // Inactive children get no place, and the others close up. The list isn't updated when
    // children change; it has to be collected again.
    if (child->GetSceneObject()->IsActiveSelf()) childTransforms.push_back(child);
  }
}

void CircleLayoutGroup::RefreshPosition() {
  ResetTransformList();
  const int count = static_cast<int>(childTransforms.size());
  // Running tweens aren't stopped here and go on setting positions.
  for (int i = 0; i < count; ++i) childTransforms[i]->SetLocalPosition({GetPosition(i, count), 0});
}

void CircleLayoutGroup::ResetToOriginPos() {
  for (const Ref<Transform>& child : Walk(childTransforms)) {
    // A child may have been destroyed since the list was collected.
    if (child) SetOriginPos(child);
  }
}

void CircleLayoutGroup::SetOriginPos(const Ref<Transform>& trans) {
  // The entry angle is relative to the direction: with down, radius 2 and no offset, the children
  // start at (-2, 0), to the left.
  trans->SetLocalPosition({GetPositionByAngle(ORIGIN_ANGLE), 0});
}

void CircleLayoutGroup::PlayTween(const Delegate<void()>& callback) {
  completedTweens = 0;
  // Old tweens must end before the children are put back, or they would move them again and add to
  // the new count.
  ClearTweens();
  ResetTransformList();
  ResetToOriginPos();
  const int count = static_cast<int>(childTransforms.size());
  // The tweens are this component's and end with it.
  const Delegate<void()> arrived = [this, count, callback] {
    if (++completedTweens == count && callback) callback();
  };
  for (int i = 0; i < count; ++i) {
    // Counts down from the last child: of 4, index 3 starts without delay, and index 0 after three
    // delays.
    const int index = count - 1 - i;
    const auto start = [this, arrived, child = childTransforms[index],
                        angle = GetAngle(index, count)] { FlyIn(child, angle, arrived); };
    tweens.push_back(Tween::CallAfter(this, delay * i, start)->UseRealTime());
  }
}

void CircleLayoutGroup::FlyIn(const Ref<Transform>& child, float angle,
                              const Delegate<void()>& arrived) {
  std::vector<Ref<UIGraphic>> graphics;
  // Looked up when the flight starts, not when it is scheduled, since the child may have changed
  // or gone during the delay.
  if (isFadeItem && child) graphics = child->GetSceneObject()->GetComponentsInChildren<UIGraphic>();
  // One share drives both position and alpha, so a child is opaque on arrival. The checks are per
  // frame because objects can go in mid-flight; the tween still runs to its end then, so the
  // arrival count stays complete.
  const auto step = [this, child, angle, graphics](float share) {
    if (child) child->SetLocalPosition({GetPositionByAngle(Lerp(ORIGIN_ANGLE, angle, share)), 0});
    for (const Ref<UIGraphic>& graphic : graphics) {
      if (graphic) graphic->SetAlpha(share);
    }
  };
  tweens.push_back(Tween::Run(this, duration, step)->OnComplete(arrived));
}

void CircleLayoutGroup::ClearTweens() {
  // The list is emptied before the first Kill, so the loop walks a list that nothing else can
  // change.
  for (const Tween::Handle& tween : std::exchange(tweens, {})) tween->Kill();
}

void CircleLayoutGroup::OnDestroy() {
  ClearTweens();
}

namespace {
using Dir = CircleLayoutGroup::Dir;
const bool kDirections = RegisterEnum<Dir, Dir::right, Dir::up, Dir::left, Dir::down>();
const auto kCircleLayoutGroup = Register<CircleLayoutGroup, Component>()
                                    .Field<&CircleLayoutGroup::radius>()
                                    .Field<&CircleLayoutGroup::spacingAngle>()
                                    .Field<&CircleLayoutGroup::scale>()
                                    .Field<&CircleLayoutGroup::centerOffset>()
                                    .Field<&CircleLayoutGroup::direction>()
                                    .Field<&CircleLayoutGroup::isFadeItem>()
                                    .Field<&CircleLayoutGroup::delay>()
                                    .Field<&CircleLayoutGroup::duration>()
                                    .Method<&CircleLayoutGroup::GetAngle>()
                                    .Method<&CircleLayoutGroup::GetPositionByAngle>()
                                    .Method<&CircleLayoutGroup::GetPosition>()
                                    .Method<&CircleLayoutGroup::ResetTransformList>()
                                    .Method<&CircleLayoutGroup::RefreshPosition>()
                                    .Method<&CircleLayoutGroup::ResetToOriginPos>()
                                    .Method<&CircleLayoutGroup::SetOriginPos>()
                                    .Method<&CircleLayoutGroup::PlayTween>(Value())
                                    .Method<&CircleLayoutGroup::ClearTweens>();
}  // namespace

}  // namespace global
