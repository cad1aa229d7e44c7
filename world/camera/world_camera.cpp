/*
 * Sets up the map camera, ties it to the input module and places it over the ground. OnInit has to
 * come first, since it finds the camera that the rest works with; OnInitAfter then adds presets
 * and has InitParam clear the state and read the view's centre from where the camera looks.
 * Placements go through SetCameraPosByViewPos, which clamps the centre, moves the camera and tells
 * the listeners. The state of the animations also decides what is reported and whether the UI's
 * event system is held switched off.
 */
#include "world/camera/world_camera.h"

#include <utility>

#include "engine/device/screen.h"
#include "engine/frame/time.h"
#include "engine/math/vectors.h"
#include "engine/ui/events/event_system.h"
#include "world/input/input_manager.h"
#include "world/shell/core_utils.h"

namespace Druv::Script {

using scenix::Bind;
using scenix::Camera;
using scenix::Ref;
using scenix::Vector2;
using scenix::Vector3;

namespace {

constexpr int kReportedFrames = 3;
constexpr float kBorderWidth = 0.6f;  // of the border along x, to the screen's shape
constexpr float kLookAhead = 0.2f;    // of the grid's size
constexpr float kShortestMove = 0.001f;

// Not from the camera's near plane, where its rays begin.
std::optional<Vector3> GroundAlong(const Camera& camera, const scenix::Ray& view) {
  const scenix::Ray ray{camera.GetTransform()->GetPosition(), view.direction};
  // A default plane is the ground, y = 0; a view that doesn't meet it gives no point.
  const std::optional<float> distance = scenix::Plane().Raycast(ray);
  return distance ? std::optional(ray.GetPoint(*distance)) : std::nullopt;
}

}  // namespace

WorldCamera::WorldCamera() {
  move_.isRunning = true;  // keeps touches away until it is set up
}

double WorldCamera::NowMilliseconds() {
  return scenix::Time::SinceStartup() * 1000;
}

void WorldCamera::OnInit() {
  camera_ = GetSceneObject()->GetComponent<Camera>();
  const auto input = CoreUtils::GetInputManager();
  if (!input) return;
  input->AddTouch2DEvent(Bind<&WorldCamera::OnTouchBegan>(Ref(this)),
                         Bind<&WorldCamera::OnTouchMoved>(Ref(this)),
                         Bind<&WorldCamera::OnTouchEnded>(Ref(this)));
  // Kept so that RemoveInputEvent goes to the very module that was listened to, and does nothing
  // once that is gone.
  input_ = input;
  if (!eventSystemObj) eventSystemObj = scenix::SceneObject::Find("EventSystem");
}

void WorldCamera::OnInitAfter() {
  if (const auto input = CoreUtils::GetInputManager()) {
    // These stay with the module after the camera's end.
    input->SetTouchZoomEvent(
        [self = Ref(this)](int x, int y) {
          if (self) self->OnTouchZoomedBegin(x, y);
        },
        [self = Ref(this)](int x, int y, float ratio) {
          if (self) self->OnTouchZoomed(x, y, ratio);
        });
  }
  constexpr float kFov = 5;
  // "limit_min" and "min" start out equal, at a zoom of 70 * 5 = 350; "limit_max" is at 7275 * 5 =
  // 36375. They go behind any presets already in the list.
  for (const auto& [id, dist] : {std::pair("limit_min", 70.f), {"min", 70}, {"limit_max", 7275}}) {
    cameraInfoList.push_back(std::make_shared<cameraInfoItem>(
        cameraInfoItem{id, dist, kFov, dist * kFov, {0, -0.64f, 0.76f}}));
  }
  InitParam();
}

void WorldCamera::ResetCamera(Presets cameras) {
  cameraInfoList = std::move(cameras);
  InitParam();
}

void WorldCamera::RemoveInputEvent() {
  const auto input = input_.lock();
  if (!input) return;
  // Removal relies on a newly bound method of the same object being equal to the one that was
  // added.
  input->RemoveTouch2DEvent(Bind<&WorldCamera::OnTouchBegan>(Ref(this)),
                            Bind<&WorldCamera::OnTouchMoved>(Ref(this)),
                            Bind<&WorldCamera::OnTouchEnded>(Ref(this)));
}

void WorldCamera::OnEnable() {
  // Until InitParam has found `min_`, `move_` is only marked as running, and that must not switch
  // the UI off.
  if (min_ && IsAutoMoving()) CheckStopTouchWhenAutoMoving();
}

void WorldCamera::OnDisable() {
  GiveEventsBack();
}

void WorldCamera::OnDestroy() {
  RemoveInputEvent();
}

void WorldCamera::InitParam() {
  StopGestures();
  zoomCenter_ = Vector2(0);
  framesToReport_ = 0;
  stopSecond_ = lastUpdateSecond_ = 0;
  // Drops a running move, and the constructor's mark, without calling anything back. This has to
  // precede the check at the end, which reads the state of the animations.
  move_ = {};
  zoom_ = {};
  zoomAnchor_.reset();
  canClick_ = canDrag_ = canZoom_ = true;
  InitViewCenter(camera_);
  limitMin_ = FindPreset("limit_min");
  min_ = FindPreset("min");
  limitMax_ = FindPreset("limit_max");
  CheckStopTouchWhenAutoMoving();
}

// Only reads: null stands for the camera's own, and a view that misses the ground leaves centre
// and distance as they were.
void WorldCamera::InitViewCenter(Ref<Camera> camera1) {
  const Camera& camera = camera1 ? *camera1 : *camera_;
  const std::optional<Vector3> center = GroundAlong(camera, camera.ViewportToRay({0.5f, 0.5f}));
  if (!center) return;
  // Measured along the view, so that PutCameraOver can step back by it. From (0, 60, 0) with
  // forward (0, -0.6, 0.8) the centre is (0, 80) at distance 100, which leads back to (0, 60, 0).
  viewDistance_ = glm::distance(camera.GetTransform()->GetPosition(), *center);
  viewCenter_ = {center->x, center->z};
}

void WorldCamera::CheckStopTouchWhenAutoMoving() {
  const Ref<scenix::UIEventSystem> events =
      stopUITouchWhenAutoMoving && eventSystemObj
          ? eventSystemObj->GetComponent<scenix::UIEventSystem>()
          : nullptr;
  // Covers a changed event system as well as `stopUITouchWhenAutoMoving` being turned off in
  // mid-animation: the one held so far is switched on again before it is forgotten.
  if (events != heldEvents_) GiveEventsBack();
  if (!events) return;
  const bool holds = IsAutoMoving() && !AllowTouchWhenMovingOrZooming && IsActiveAndEnabled();
  heldEvents_ = holds ? events : nullptr;
  events->SetEnabled(!holds);
}

void WorldCamera::GiveEventsBack() {
  if (const auto events = std::exchange(heldEvents_, nullptr)) events->SetEnabled(true);
}

Vector3 WorldCamera::GetTouchTerrainPos(Ref<Camera> camera, float x, float y) {
  return GroundAlong(*camera, camera->ScreenToRay({x, y})).value_or(kNoPoint3);
}

std::optional<Vector2> WorldCamera::GroundUnder(const Vector2& screenPoint) {
  const Vector3 point = GetTouchTerrainPos(camera_, screenPoint.x, screenPoint.y);
  // The marker can be compared exactly, as it is passed on unchanged and its y of -999 is never
  // that of a point on the ground.
  return point == kNoPoint3 ? std::nullopt : std::optional(Vector2(point.x, point.z));
}

std::array<Range, 2> WorldCamera::GetBounds() const noexcept {
  return {Range{worldMinX, worldMaxX}, Range{worldMinY, worldMaxY}};
}

Vector2 WorldCamera::ClampToBounds(const Vector2& point) const noexcept {
  return {GetBounds()[0].Clamp(point.x), GetBounds()[1].Clamp(point.y)};
}

bool WorldCamera::CheckCanDragout(float x, float y) {
  return worldMinX <= x && x <= worldMaxX && worldMinY <= y && y <= worldMaxY;
}

void WorldCamera::Place(const Vector2& center, bool isPredict) {
  SetCameraPosByViewPos(camera_, {center.x, 0, center.y}, isPredict);
}

void WorldCamera::SetCameraPosByViewPos(Ref<Camera> camera, const Vector3& pos, bool isPredict) {
  const float dxf = getCurrentCameraDxf();
  // The pitch comes first, because the forward direction used for the placement depends on it.
  if (useCameraAngleZoom) GetTransform()->SetLocalEulerAngles({m_angle_curve.Evaluate(dxf), 0, 0});

  // NaN would get through the clamping, so the view stays where it is instead.
  const Vector2 wanted = glm::any(glm::isnan(pos)) ? viewCenter_ : Vector2(pos.x, pos.z);
  // The border grows with the zoom: 10 at a `customMinDxf` of 350 becomes 20 at 700, and 20 * 1920
  // * 0.6 / 1080 = 21.3 along x.
  const double border = customMinDxf == 0 ? 0 : additionBorder * dxf / customMinDxf;
  const double borderX =
      border * scenix::Screen::GetWidth() * kBorderWidth / scenix::Screen::GetHeight();
  const Vector2 center(Range{worldMinX + borderX, worldMaxX - borderX}.Clamp(wanted.x),
                       Range{worldMinY + border, worldMaxY - border}.Clamp(wanted.y));
  PutCameraOver(center, camera->GetTransform()->GetForward());
  const Vector2 step = center - std::exchange(viewCenter_, center);

  Vector2 reported = center;
  // During a move the goal is reported rather than the point on the way. Otherwise a step of (3,
  // 4) with a grid of 100 by 100 reports (12, 16) ahead; the least length also keeps a zero step
  // from being normalized.
  if (move_.isRunning) {
    reported = move_.to;
  } else if (isPredict && glm::length(step) > kShortestMove) {
    reported += kLookAhead * gridSize * glm::normalize(step);
  }
  // Comes after the camera and `viewCenter_` have been set, so a listener that asks for the view
  // gets the new one.
  viewChange_.Raise(reported.x, reported.y, dxf);
  UpdateChangeMinCameraDxf(0);
  framesToReport_ = kReportedFrames;
}

void WorldCamera::PutCameraOver(const Vector2& center, const Vector3& forward) {
  camera_->GetTransform()->SetPosition(Vector3(center.x, 0, center.y) - forward * viewDistance_);
}

void WorldCamera::HideByCullMask() {
  // With an empty mask the camera draws no layer, yet it stays active and can still be moved.
  if (camera_) hiddenMask_ = std::exchange(camera_->cullingMask, 0);
}

void WorldCamera::ShowByCullMask() {
  // Without a hide before it this shows every layer, as the kept mask starts with all bits set.
  if (camera_) camera_->cullingMask = hiddenMask_;
}

Ref<Camera> WorldCamera::GetCamera() {
  return camera_;
}

Vector2 WorldCamera::GetViewCenter() {
  return viewCenter_;
}

scenix::Plane WorldCamera::GetTerrainPlane() {
  return {};
}

void WorldCamera::AddViewChange(ViewCallback callback) {
  viewChange_.native.Add(std::move(callback));
}

void WorldCamera::RemoveViewChange(ViewCallback callback) {
  viewChange_.native.Remove(callback);
}

void WorldCamera::ClearViewChange() {
  // The scripts' function is held apart from this list and stays.
  viewChange_.native.Clear();
}

void WorldCamera::SetLuaViewChange(ViewCallback callback) {
  viewChange_.script = std::move(callback);
}

void WorldCamera::RemoveLuaViewChange(ViewCallback) {
  viewChange_.script = nullptr;
}

void WorldCamera::AddMapClickListner(ClickCallback callback) {
  mapClick_.native.Add(std::move(callback));
}

void WorldCamera::RemoveMapClickListner(ClickCallback callback) {
  mapClick_.native.Remove(callback);
}

void WorldCamera::SetMapClickListener(ClickCallback callback) {
  // There is one place for the scripts' function, so a new one replaces the last, while native
  // listeners add up.
  mapClick_.script = std::move(callback);
}

void WorldCamera::RemoveMapClickListener(ClickCallback) {
  mapClick_.script = nullptr;
}

}  // namespace Druv::Script
