/*
 * Turns polled touches into begin, move, end, pinch and object events. Update counts the touches
 * and hands a single finger to PollPointer and two to PollPinch; three or more raise nothing. A
 * press belongs to the map if IsBgActived was set before the poll, and isTouching_ remembers that
 * until the release, a second finger or three polls without touches. Object events come from ray
 * casts through the main camera, with the touched object kept from press to release.
 */
#include "world/input/input_manager.h"

#include <algorithm>
#include <utility>

#include "engine/base/log.h"
#include "engine/device/input.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/math/scalar.h"
#include "engine/scene/scene_object.h"
#include "world/input/input_handler.h"
#include "world/input/ui_blocking.h"

namespace Druv::Script {

using scenix::Input;
using scenix::RayHit;
using scenix::Ref;
using scenix::SceneObject;

namespace {

constexpr float kSmallestPinchStep = 1;  // pixels; a step is longer

glm::ivec2 ToPixels(const scenix::Vector2& point) {
  return {scenix::TruncateToInt(point.x), scenix::TruncateToInt(point.y)};
}

bool IsOnScreen(glm::ivec2 point) {
  return point.x >= 0 && point.x <= scenix::Screen::GetWidth() && point.y >= 0 &&
         point.y <= scenix::Screen::GetHeight();
}

std::vector<RayHit> ObjectsUnder(int x, int y) {
  const scenix::Ray ray = scenix::Camera::GetMain()->ScreenToRay(scenix::Vector2(x, y));
  return scenix::Physics::RaycastAll(ray, scenix::Physics::kEndless,
                                     scenix::Layers::Mask("Snapshot"));
}

}  // namespace

void InputManager::Init() {
  isTouching_ = isMoving_ = false;
  // A missing background brings no more than a warning, yet OnTouchBegan then drops presses as
  // long as nothing else sets IsBgActived.
  if (!InputHandler::Instance) {
    scenix::Log::Warning(
        "你必须要把InputManager/Resources的预制体放到UIRoot节点下或者参考此预制体在场景创建一份！");
  }
  OnInitialized();
}

void InputManager::Update() {
  // Also after an error: the next press must not pass for one on the map.
  struct EndOfPoll {
    ~EndOfPoll() { IsBgActived = false; }
  } endOfPoll;

  const int count = GetTouchCount();
  // The right side is read before the assignment, so the counts shift by one poll. After 1, 0, 0,
  // 0 the array is all zeros, and a touch whose release went unseen is dropped on the third empty
  // poll.
  touchCounts_ = {count, touchCounts_[0], touchCounts_[1]};
  if (touchCounts_ == std::array{0, 0, 0}) isTouching_ = false;

  if (count == 2) {
    isTouching_ = false;
    return PollPinch();
  }
  // Going from three fingers back to two therefore starts a new pinch with a new first distance.
  isPinching_ = false;
  if (count < 2) PollPointer();
}

void InputManager::PollPointer() {
  const glm::ivec2 point = ToPixels(Input::GetPointerPosition());
  if (Input::WasPointerPressed()) {
    if (isTouching_ || !IsOnScreen(point)) return;
    OnTouchBegan(point.x, point.y);
    TouchBegan3DCheck(point.x, point.y);
    raw_.began.Raise(point.x, point.y);
  } else if (Input::IsPointerHeld()) {
    if (!IsOnScreen(point)) return;
    const glm::ivec2 way = glm::abs(point - lastTouch_);
    // From a press at (400, 200), (390, 210) is 10 away on each axis and stays silent, while (389,
    // 210) is 11 away and counts. After that a single pixel is enough.
    if (std::max(way.x, way.y) <= (isMoving_ ? 0 : MIN_MOVE_START_DIST)) return;
    OnTouchMoved(point.x, point.y);
    raw_.moved.Raise(point.x, point.y);
  } else if (Input::WasPointerReleased() && isTouching_) {
    // A release has no screen check, so a finger that slid off the edge still gets its end.
    OnTouchEnded(point.x, point.y);
    TouchEnded3DCheck(point.x, point.y);
    raw_.ended.Raise(point.x, point.y);
  }
}

void InputManager::PollPinch() {
  const scenix::Touch first = Input::GetTouches()[0];
  const scenix::Touch second = Input::GetTouches()[1];
  const float distance = glm::distance(first.position, second.position);
  if (!isPinching_) {
    if (IsTouchedUI()) return;
    isPinching_ = true;
    firstPinchDistance_ = lastPinchDistance_ = distance;
    zoomBegan_.Raise(-1, -1);
  }
  const bool hasMoved =
      first.phase == scenix::TouchPhase::Moved || second.phase == scenix::TouchPhase::Moved;
  // A step of one pixel or less leaves lastPinchDistance_ alone, so slow movement adds up until it
  // counts. That distance is also the divisor below, hence the test against 0.
  if (hasMoved && lastPinchDistance_ > 0 &&
      std::abs(lastPinchDistance_ - distance) > kSmallestPinchStep) {
    const glm::ivec2 center = ToPixels((first.position + second.position) / 2.f);
    // Distances of 100, 200 and 400 report 100 / 100 = 1 and then 100 / 200 = 0.5, because
    // lastPinchDistance_ is updated afterwards.
    zoomed_.Raise(center.x, center.y, firstPinchDistance_ / lastPinchDistance_);
    lastPinchDistance_ = distance;
  }
}

void InputManager::OnTouchBegan(int x, int y) {
  if (!IsBgActived) return;
  lastTouch_ = {x, y};
  isTouching_ = true;
  map_.began.Raise(x, y);
}

void InputManager::OnTouchMoved(int x, int y) {
  if (!isTouching_) return;
  lastTouch_ = {x, y};
  isMoving_ = true;
  map_.moved.Raise(x, y);
}

void InputManager::OnTouchEnded(int x, int y) {
  isTouching_ = false;
  // Called for its side effect: it refreshes wasOnIgnoredUI_ for the place of the release. A tap
  // there raises no end for the map, while a touch that has moved still does.
  IsTouchedUI();
  if (wasOnIgnoredUI_ && !isMoving_) return;
  isMoving_ = false;
  map_.ended.Raise(x, y);
}

bool InputManager::TouchBegan3DCheck(int x, int y) {
  if (IsTouchedUI() || !scenix::Camera::GetMain()) return false;
  int highest = -1;
  const std::vector<RayHit> hits = RayCashHit3D(x, y, highest);
  const Ref<SceneObject> object = highest < 0 ? nullptr : hits.at(highest).GetSceneObject();
  const Ref<SceneObject> parent = object ? object->GetParent() : nullptr;
  // Kept for TouchEnded3DCheck. The highest object alone is considered: if it has no parent,
  // nothing is touched, even with others below it.
  touchedObject_ = parent ? object : nullptr;
  touchedParentName_ = parent ? parent->GetName() : "";
  if (!parent) return false;
  began3D_.Raise(x, y, touchedParentName_, std::string(object->GetName()));
  return true;
}

bool InputManager::TouchEnded3DCheck(int x, int y) {
  if (IsTouchedUI() || !scenix::Camera::GetMain()) return false;
  std::string names;
  std::string touched;
  bool isFound = false;
  for (const RayHit& hit : ObjectsUnder(x, y)) {
    const Ref<SceneObject> object = hit.collider ? hit.GetSceneObject() : nullptr;
    if (!object || !object->GetParent()) continue;
    names += (names.empty() ? "" : "#") + object->GetName();
    if (object != touchedObject_) continue;
    touched = object->GetName();
    isFound = true;
    // Raised inside the loop, so names holds the objects met so far, whereas ended3D_ gets the
    // full list.
    hit3D_.Raise(x, y, names, touched);
  }
  if (!isFound && touchedObject_) releasedOutside3D_.Raise(x, y, touchedParentName_, touched);
  touchedObject_ = nullptr;
  touchedParentName_.clear();
  ended3D_.Raise(x, y, names, touched);
  return isFound;
}

std::vector<RayHit> InputManager::RayCashHit3D(int x, int y, int& nIndex) {
  std::vector<RayHit> hits = ObjectsUnder(x, y);
  const auto highest = std::ranges::max_element(
      hits, {}, [](const RayHit& hit) { return hit.GetTransform()->GetPosition().y; });
  nIndex = hits.empty() ? -1 : static_cast<int>(highest - hits.begin());
  return hits;
}

bool InputManager::IsTouchedUI() {
  const UIBlocking found = IsBgActived ? UIBlocking() : FindUIBlocking(ignoredPanels_);
  wasOnIgnoredUI_ = found.spoilsTap;
  return found.blocksMap;
}

bool InputManager::IsTouchUIGiven(const std::vector<Ref<SceneObject>>& objects) {
  return std::ranges::any_of(UIUnderPointer(), [&](const Ref<SceneObject>& hit) {
    return std::ranges::find(objects, hit) != objects.end();
  });
}

void InputManager::SetIgnoreUITouchPanels(std::vector<std::string> panelNames) {
  ignoredPanels_ = std::move(panelNames);
}

int InputManager::GetTouchCount() {
  return static_cast<int>(Input::GetTouches().size());
}

}  // namespace Druv::Script
