/*
 * Turns a ring of anchors and puts objects at the anchors' places. SetIndex only sets the angle to
 * reach; Update then eases `tempAngle` towards it each frame and hands it to SetAngleMovement,
 * which turns the ring. Start must have run before an index is chosen, as it derives the angle
 * between anchors from the number of objects.
 */
#include "ui/motion/circle_group.h"

#include <algorithm>

#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "ui/audio/music_controller.h"

namespace Druv::Script {

namespace {

constexpr int32_t kTurnSound = 300042;

// Within -180 ... 180; half a turn keeps its sign.
float ShortWay(float angle) {
  // 630 becomes 270 here and -90 below.
  if (std::abs(angle) > 360) angle = std::fmod(angle, 360.0f);
  return std::abs(angle) > 180 ? angle - std::copysign(360.0f, angle) : angle;
}

}  // namespace

// The side on which the turn began tells its direction; it is over once `tempAngle` reaches or
// passes the end.
bool CircleGroup::IsTurning() const {
  return (globleAngle < nextAngle && tempAngle < nextAngle) ||
         (globleAngle > nextAngle && tempAngle > nextAngle);
}

void CircleGroup::SetIndex(int32_t index) {
  // Makes the end of the running turn the start of the new one, so that both angles below refer to
  // the same place.
  if (IsTurning()) OnSiteImmejiately();
  float anchor = rotaAngle * static_cast<float>(index);
  if (std::abs(anchor) > 180) anchor -= 360;
  curIndex = index;
  // The chosen anchor now stands at ring angle plus `anchor`, and the ring turns back by that
  // much. With four objects at 0, index 3 is at 270, taken as -90, so the end is 90. `nextAngle`
  // isn't wrapped: four steps back lead to 360, not back through 0.
  nextAngle -= ShortWay(ShortWay(globleAngle) + anchor);
  MusicController::PlayFxAudio(kTurnSound, false, false);
}

void CircleGroup::GodAhead() {
  // Widened so that subtracting 1 can't overflow, whatever a script puts into the count; GoBack
  // clamps for the same reason.
  SetIndex(curIndex < int64_t{objectCount} - 1 ? curIndex + 1 : 0);
}

void CircleGroup::GoBack() {
  SetIndex(curIndex > 0 ? curIndex - 1 : std::max(objectCount, -INT32_MAX) - 1);
}

int32_t CircleGroup::GetCurIndex() const {
  return curIndex;
}

void CircleGroup::OnSiteImmejiately() {
  globleAngle = tempAngle = nextAngle;
}

void CircleGroup::FollowAnchors() {
  for (size_t i = 0; i < objectList.size(); ++i) {
    if (i >= posGroup.size())
      throw scenix::Error("\"" + GetName() + "\" has more objects than anchors");
    // Only the position is taken over, which keeps the objects upright while the ring rotates.
    objectList[i]->GetTransform()->SetPosition(posGroup[i]->GetPosition());
  }
}

void CircleGroup::SetAngleMovement(float angle) {
  // The objects are placed before the ring turns, so they show the angle of the call before.
  FollowAnchors();
  GetTransform()->SetEulerAngles({0, 0, angle});
}

void CircleGroup::Start() {
  objectCount = static_cast<int32_t>(objectList.size());
  // Whole-number division: 4 objects give 90, 7 give 51.
  rotaAngle = static_cast<float>(objectCount == 0 ? 0 : 360 / objectCount);
  FollowAnchors();
}

void CircleGroup::Update() {
  if (IsTurning())
    tempAngle = scenix::SmoothDamp(tempAngle, nextAngle, currentVelocity, smoothTime,
                                   scenix::Time::Delta());
  else
    OnSiteImmejiately();
  SetAngleMovement(tempAngle);
}

namespace {
using Circle = CircleGroup;
const auto kCircleGroup = scenix::Register<Circle, scenix::Component>()
                              .Field<&Circle::posGroup>()
                              .Field<&Circle::objectList>()
                              .Field<&Circle::curIndex>()
                              .Field<&Circle::objectCount>()
                              .Field<&Circle::rotaAngle>()
                              .Field<&Circle::globleAngle>()
                              .Field<&Circle::nextAngle>()
                              .Field<&Circle::tempAngle>()
                              .Field<&Circle::smoothTime>()
                              .Field<&Circle::currentVelocity>()
                              .Method<&Circle::SetIndex>()
                              .Method<&Circle::GodAhead>()
                              .Method<&Circle::GoBack>()
                              .Method<&Circle::GetCurIndex>()
                              .Method<&Circle::OnSiteImmejiately>()
                              .Method<&Circle::SetAngleMovement>();
}  // namespace

}  // namespace Druv::Script
