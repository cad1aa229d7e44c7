/*
 * Moves, turns, scales, sizes and mirrors UI elements for scripts, and converts between world,
 * screen and canvas coordinates. Calls resolve a loosely typed Element to its Place or rectangle
 * and write straight to that, so nothing is remembered here between calls. The setters report a
 * missing target and change nothing, while the sync calls and some of the queries stay silent. The
 * table at the end offers the methods to scripts and supplies the trailing arguments they may
 * leave out.
 */
#include <algorithm>
#include <cmath>

#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/math/rotation.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/physics/colliders.h"
#include "engine/ui/rectangle.h"
#include "ui/util/mirroring.h"
#include "ui/util/ui_util.h"

namespace Common_Util {

using namespace scenix;

namespace {

// Adds half and cuts the fraction towards zero when whole numbers are wanted: 2 moved by 0.6 gives
// 3.1 and so 3. It works on the final position and not on the step, so a fraction already in the
// start is removed as well.
Vector3 Moved(const Vector3& from, const Vector3& way, bool toWhole) {
  return toWhole ? glm::trunc(from + way + 0.5f) : from + way;
}

}  // namespace

// Require reports an element that is null or already destroyed and gives back an empty place, so
// the position is written only for a living one.
void UIUtil::SetWorldPos(Element obj, float x, float y, float z) {
  if (const Place place = Require(obj, "SetWorldPos obj null")) place->SetPosition({x, y, z});
}

void UIUtil::SetLocalPos(Element obj, float x, float y, float z, Path path) {
  // Both failures share one text here, so the log doesn't tell a missing element from a path that
  // leads nowhere. MirrorUI passes a second text with the path.
  const Place place = ResolveBoth(obj, path, "SetLocalPos obj null", "SetLocalPos obj null");
  if (place) place->SetLocalPosition({x, y, z});
}

void UIUtil::SetLocalScale(Element obj, float x, float y, float z, Path path) {
  const Place place = ResolveBoth(obj, path, "SetLocalScale obj null", "SetLocalScale obj null");
  if (place) place->SetLocalScale({x, y, z});
}

void UIUtil::SetLocalEuler(Element obj, float x, float y, float z, Path path) {
  const Place place = ResolveBoth(obj, path, "SetLocalEuler obj null", "SetLocalEuler obj null");
  if (place) place->SetLocalEulerAngles({x, y, z});
}

void UIUtil::SetUIScreenPos(Element obj, float x, float y, float z) {
  const Place place = Require(obj, "SetUIScenePos obj null");
  // Screen positions count from a corner, local ones here from the middle, so half the screen is
  // taken off. The floor keeps whole input whole on odd sizes: with a width of 1921, half is 960,
  // and x = 1000 becomes 40.
  if (place) place->SetLocalPosition({Vector2(x, y) - glm::floor(Screen::GetSize() / 2.0f), z});
}

void UIUtil::SetLocalOffsetPos(Element obj, float dx, float dy, float dz, bool toWhole) {
  const Place place = Require(obj, "SetLocalOffsetPos obj null");
  // The offset is added to the position of this moment, so repeated calls add up, and with toWhole
  // each call rounds anew.
  if (place) place->SetLocalPosition(Moved(place->GetLocalPosition(), {dx, dy, dz}, toWhole));
}

void UIUtil::SetWorldOffsetPos(Element obj, float dx, float dy, float dz, bool toWhole) {
  const Place place = Require(obj, "SetWorldOffsetPos obj null");
  if (place) place->SetPosition(Moved(place->GetPosition(), {dx, dy, dz}, toWhole));
}

void UIUtil::SetPosition(Element trans, int x, int y, float z) {
  if (const Place place = Require(trans, "SetPosition trans null")) place->SetPosition({x, y, z});
}

void UIUtil::SetRotation(Element trans, int x, int y, float z) {
  if (const Place place = Require(trans, "SetRotation trans null"))
    place->SetEulerAngles({x, y, z});
}

void UIUtil::SetLocalRotation(Element trans, int x, int y, float z) {
  const Place place = Require(trans, "SetLocalRotation trans null");
  if (place) place->SetLocalEulerAngles({x, y, z});
}

// Places the element between the two given points and returns that place; its present position has
// no part in it. With start 0, target 10 and speed 0.25 it lands at 2.5, so a caller that wants to
// glide on passes the result as the next start. A missing element gives zeros, which look like a
// real position.
Vector3 UIUtil::SetLerpPosition(Element trans, const Vector3& start, const Vector3& target,
                                float speed) {
  const Place place = Require(trans, "LerpPosition trans null");
  if (!place) return Vector3(0);
  const Vector3 position = Lerp(start, target, speed);
  place->SetPosition(position);
  return position;
}

void UIUtil::SetPostionByScreenPos(Element trans, const Ref<Camera>& uiCam, int x, int y, float z) {
  const Place place = Require(trans, "SetPostionByScreenPos trans null");
  if (!place || !Check(uiCam, "SetPostionByScreenPos uiCam null")) return;
  // The screen point is converted on the near plane of the camera. Only its x and y are kept, and
  // the caller's z replaces the depth.
  place->SetPosition({Vector2(uiCam->ScreenToWorld({x, y, uiCam->nearClip})), z});
}

// Places a rectangle by a screen point, as seen by uiCam and measured in the canvas. The z is
// accepted but has no effect.
void UIUtil::SetAncoPosition(Element rect, Element canvasRect, const Ref<Camera>& uiCam, float x,
                             float y, float /*z*/, float offsetX, float offsetY) {
  const auto rectangle = UIRectangle::Of(PlaceOf(rect));
  const auto canvas = UIRectangle::Of(PlaceOf(canvasRect));
  if (!Check(rectangle, "SetAncoPostion rect null") ||
      !Check(canvas, "SetAncoPostion canvasRect null") ||
      !Check(uiCam, "SetAncoPostion uiCam null")) {
    return;
  }
  // The rectangle stays where it is when the point can't be converted. The offset is added after
  // the conversion, so it counts in canvas units and not in screen pixels.
  if (const auto point = canvas->ScreenToLocal({x, y}, uiCam)) {
    rectangle->SetAnchoredPosition(*point + Vector2(offsetX, offsetY));
  }
}

void UIUtil::SetAncoPosition(Element rect, int x, int y) {
  const auto rectangle = UIRectangle::Of(PlaceOf(rect));
  if (Check(rectangle, "SetAncoPostion rect null")) rectangle->SetAnchoredPosition({x, y});
}

void UIUtil::SetSize(Element rect, float width, float height, bool keepAtZero) {
  const auto rectangle = UIRectangle::Of(PlaceOf(rect));
  if (!Check(rectangle, "SetSize rect null")) return;
  const Vector2 now = rectangle->GetSizeDelta();
  // With keepAtZero a 0 means "leave this side as it is", judged for each side by itself. Without
  // it a 0 is written like other numbers.
  rectangle->SetSizeDelta(
      {keepAtZero && width == 0 ? now.x : width, keepAtZero && height == 0 ? now.y : height});
}

void UIUtil::SetPivot(Element rect, float x, float y) {
  const auto rectangle = UIRectangle::Of(PlaceOf(rect));
  if (Check(rectangle, "SetPivot rect null")) rectangle->SetPivot({x, y});
}

void UIUtil::SetBoxColliderSize(const Ref<BoxCollider>& box, float x, float y, float z) {
  if (Check(box, "BoxCollider obj null")) box->SetSize({x, y, z});
}

bool UIUtil::IsBoxColliderSize(const Ref<BoxCollider>& box, float x, float y, float z) {
  // The sizes are compared exactly, with no tolerance, so a value that was computed another way
  // may differ in its last bit. A missing box is reported and counts as unequal.
  return Check(box, "IsBoxColliderSize box null") && box->GetSize() == Vector3(x, y, z);
}

bool UIUtil::IsMirrored(Element trans) {
  const Place place = PlaceOf(trans);
  return place && Druv::UI::IsMirrored(*place);
}

// With ignoreMirrored the element is flipped in any case, otherwise only if IsMirrored holds for
// it. The flag is passed on either way, so a call can also take an earlier flip back.
void UIUtil::MirrorUI(Element obj, Path path, bool ignoreMirrored) {
  const Place place = ResolveBoth(obj, path, "MirrorUI obj null", "MirrorUI tf null,path:", path);
  if (place) Druv::UI::SetFlipped(*place, ignoreMirrored || IsMirrored(place));
}

// Copies the world position and rotation, not the scale, so the two may have different parents. If
// either is missing, nothing is changed or logged.
void UIUtil::SyncTransformPositionAndRotation(Element target, Element follower) {
  const Place from = PlaceOf(target), to = PlaceOf(follower);
  if (!from || !to) return;
  to->SetPosition(from->GetPosition());
  to->SetRotation(from->GetRotation());
}

void UIUtil::SyncTransformArrayPositionAndRotation(Element target,
                                                   const std::vector<Ref<Object>>& followers) {
  // A follower that is missing is skipped by itself, and the ones after it are still moved.
  for (Element follower : Walk(followers)) SyncTransformPositionAndRotation(target, follower);
}

Vector3 UIUtil::GetPositionByEulerAngle(float eulerX, float eulerY, float eulerZ, float x, float y,
                                        float z) {
  // Turns the vector about the origin. To turn about another point, the caller adds that point to
  // the result.
  return FromEuler({eulerX, eulerY, eulerZ}) * Vector3(x, y, z);
}

float UIUtil::GetRotationToTarget(Element obj, float x, float y, float z) {
  const Place place = PlaceOf(obj);
  if (!place) return 0;
  const Vector3 way = Vector3(x, y, z) - place->GetPosition();
  // The heading about the y axis in degrees, from -180 to 180: 0 along +z and 90 along +x. The
  // height difference way.y is left out, so a target straight above gives 0, as does a missing
  // element.
  return std::atan2(way.x, way.z) * kDegreesPerRadian;
}

Vector3 UIUtil::ConvertAnchorToLocalPosition(Element rect, const Vector2& anchored) {
  const auto rectangle = UIRectangle::Of(PlaceOf(rect));
  const auto parent = rectangle ? rectangle->GetParent() : nullptr;
  if (!parent) {
    // One message serves both failures and names which of the two is missing. The parent is asked
    // for only if the rectangle exists.
    Log::Error("The {0} is null, the coordinate can't be converted",
               rectangle ? "parent rectangle" : "rectangle");
    return Vector3(0);
  }
  const Vector2 middle = (rectangle->GetAnchorMin() + rectangle->GetAnchorMax()) * 0.5f;
  return {anchored + parent->GetSize() * (middle - rectangle->GetPivot()), 0};
}

void UIUtil::WorldToScreenPoint(const Ref<Camera>& camera, Element trans, float& x, float& y,
                                float& depth) {
  const Place place = PlaceOf(trans);
  // All three outputs are written even on failure, as zeros, so the caller never reads leftovers.
  const Vector3 point = Check(camera && place, "WorldToScreenPoint camera or trans null")
                            ? camera->WorldToScreen(place->GetPosition())
                            : Vector3(0);
  x = point.x;
  y = point.y;
  depth = point.z;
}

bool UIUtil::IsUIElementInCameraView(Element obj, const Ref<Camera>& camera) {
  const auto rectangle = UIRectangle::Of(PlaceOf(obj));
  if (!rectangle || !camera) return false;
  // Viewport coordinates run from 0 to 1 across the view, edges included here. Only the four
  // corners are tested, so one of them must be in view; a rectangle that spans the view with its
  // corners outside gives false.
  return std::ranges::any_of(rectangle->GetWorldCorners(), [&](const Vector3& corner) {
    const Vector3 point = camera->WorldToViewport(corner);
    return point.x >= 0 && point.x <= 1 && point.y >= 0 && point.y <= 1;
  });
}

namespace {
using Element = UIUtil::Element;
using FromScreen = void(Element, Element, const Ref<Camera>&, float, float, float, float, float);
// The values in parentheses stand for the last parameters, in order, when a script omits them:
// MirrorUI gets kItself as its path and false for ignoreMirrored. A new trailing parameter needs
// its value here, or existing script calls come up short. SetAncoPosition has two forms, so
// Overload picks each by its signature.
const auto kUIUtilPlacement =
    Extend<UIUtil>()
        .Method<&UIUtil::SetWorldPos>()
        .Method<&UIUtil::SetLocalPos>(UIUtil::kItself)
        .Method<&UIUtil::SetLocalScale>(UIUtil::kItself)
        .Method<&UIUtil::SetLocalEuler>(UIUtil::kItself)
        .Method<&UIUtil::SetUIScreenPos>()
        .Method<&UIUtil::SetLocalOffsetPos>(false)
        .Method<&UIUtil::SetWorldOffsetPos>(false)
        .Method<&UIUtil::SetPosition>()
        .Method<&UIUtil::SetRotation>()
        .Method<&UIUtil::SetLocalRotation>()
        .Method<&UIUtil::SetLerpPosition>()
        .Method<&UIUtil::SetPostionByScreenPos>()
        .Method<Overload<FromScreen>(&UIUtil::SetAncoPosition)>(0.0f, 0.0f)
        .Method<Overload<void(Element, int, int)>(&UIUtil::SetAncoPosition)>()
        .Method<&UIUtil::SetSize>(false)
        .Method<&UIUtil::SetPivot>()
        .Method<&UIUtil::SetBoxColliderSize>()
        .Method<&UIUtil::IsBoxColliderSize>()
        .Method<&UIUtil::IsMirrored>()
        .Method<&UIUtil::MirrorUI>(UIUtil::kItself, false)
        .Method<&UIUtil::SyncTransformPositionAndRotation>()
        .Method<&UIUtil::SyncTransformArrayPositionAndRotation>()
        .Method<&UIUtil::GetPositionByEulerAngle>()
        .Method<&UIUtil::GetRotationToTarget>()
        .Method<&UIUtil::ConvertAnchorToLocalPosition>()
        .Method<&UIUtil::WorldToScreenPoint>()
        .Method<&UIUtil::IsUIElementInCameraView>();
}  // namespace

}  // namespace Common_Util
