/*
 * Keeps the list of enabled cameras and does the geometry of a view: matrices, conversions of
 * points between world, viewport and screen, and rays. The conversions rest on two helpers,
 * HalfView for the extent of the view at a distance and GetPixelRect for the camera's part of its
 * target. Enabling adds a camera to the list, which GetEnabled sorts for drawing, while Render
 * hands a single camera to a CameraPass. The registrations at the end name the settings,
 * properties and methods for the object system.
 */
#include "engine/draw/camera.h"

#include <algorithm>
#include <glm/ext/matrix_clip_space.hpp>
#include <utility>

#include "engine/device/screen.h"
#include "engine/draw/camera_pass.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace scenix {

namespace {
// In the order of enabling, which decides between several main cameras and between equal depths.
std::vector<Ref<Camera>> enabledCameras;
}

Ref<Camera> Camera::GetMain() {
  for (const Ref<Camera>& camera : enabledCameras) {
    if (camera->GetSceneObject()->GetTag() == "MainCamera") return camera;
  }
  return nullptr;
}

std::vector<Ref<Camera>> Camera::GetEnabled() {
  std::vector<Ref<Camera>> cameras = enabledCameras;
  // False sorts before true, so a beforeOpaque camera of depth 5, (false, 5), comes ahead of an
  // ordinary one of depth -1, (true, -1). The sort must be stable to keep equal cameras in their
  // order of enabling.
  std::ranges::stable_sort(cameras, {}, [](const Ref<Camera>& camera) {
    return std::pair(!camera->beforeOpaque, camera->depth);
  });
  return cameras;
}

Rect Camera::GetPixelRect() const noexcept {
  const Vector2 size =
      target ? Vector2(target->GetWidth(), target->GetHeight()) : Screen::GetSize();
  return Rect::Between(viewport.Min() * size, viewport.Max() * size);
}

int Camera::GetPixelWidth() const noexcept {
  return RoundToInt(GetPixelRect().width);
}

int Camera::GetPixelHeight() const noexcept {
  return RoundToInt(GetPixelRect().height);
}

// A set aspect that is zero or negative counts as unset. A target without height gives 1 instead
// of a division by zero.
float Camera::GetAspect() const noexcept {
  if (aspect_ > 0) return aspect_;
  const Rect pixels = GetPixelRect();
  return pixels.height > 0 ? pixels.width / pixels.height : 1;
}

// With 60 degrees and a distance of 10, half the height is 10 * tan(30°), about 5.77. An
// orthographic view has the same size at every distance.
Vector2 Camera::HalfView(float distance) const noexcept {
  const float height =
      orthographic ? orthographicSize : distance * std::tan(fieldOfView * kRadiansPerDegree / 2);
  return {height * GetAspect(), height};
}

Matrix4 Camera::GetWorldToCamera() const noexcept {
  // The conjugate of a unit quaternion is its inverse. The position is negated and turned as well,
  // because the translation applies after the rotation.
  const Quaternion back = glm::conjugate(GetTransform()->GetRotation());
  return Compose(back * -GetTransform()->GetPosition(), back, Vector3(1));
}

Matrix4 Camera::GetProjection() const noexcept {
  const Vector2 half = HalfView(1);
  if (orthographic) return glm::orthoLH_NO(-half.x, half.x, -half.y, half.y, nearClip, farClip);
  Matrix4 projection(0);
  projection[0][0] = 1 / half.x;
  projection[1][1] = 1 / half.y;
  // Puts the near plane at -1 and the far plane at 1 after the division by w, which the next line
  // makes equal to z. With near 1 and far 3 these entries are 2 and -3: z = 1 gives (2 - 3) / 1 =
  // -1, z = 3 gives (6 - 3) / 3 = 1.
  projection[2][2] = (farClip + nearClip) / (farClip - nearClip);
  projection[2][3] = 1;
  projection[3][2] = -2 * farClip * nearClip / (farClip - nearClip);
  return projection;
}

Frustum Camera::GetFrustum() const noexcept {
  return Frustum::Of(GetProjection() * GetWorldToCamera());
}

Vector3 Camera::WorldToViewport(const Vector3& point) const noexcept {
  const Transform& place = *GetTransform();
  const Vector3 local = glm::conjugate(place.GetRotation()) * (point - place.GetPosition());
  const Vector2 half = HalfView(local.z);
  // In perspective the view has no extent at distance 0, so a point level with the camera would
  // divide by zero. Behind the camera the extent is negative, which mirrors x and y; callers tell
  // by the negative z.
  if (half.y == 0) return Vector3(0);
  return {Vector2(local) / half / 2.0f + 0.5f, local.z};
}

Vector3 Camera::ViewportToWorld(const Vector3& point) const noexcept {
  // Undoes WorldToViewport: 0.75 becomes 0.5, half way from the middle to the edge of the view at
  // that distance.
  const Vector3 local((Vector2(point) * 2.0f - 1.0f) * HalfView(point.z), point.z);
  return GetTransform()->GetPosition() + GetTransform()->GetRotation() * local;
}

Vector3 Camera::ScreenToViewport(const Vector3& point) const noexcept {
  const Rect pixels = GetPixelRect();
  return {(Vector2(point) - pixels.Min()) / pixels.Size(), point.z};
}

Vector3 Camera::ViewportToScreen(const Vector3& point) const noexcept {
  const Rect pixels = GetPixelRect();
  return {pixels.Min() + Vector2(point) * pixels.Size(), point.z};
}

Vector3 Camera::WorldToScreen(const Vector3& point) const noexcept {
  return ViewportToScreen(WorldToViewport(point));
}

Vector3 Camera::ScreenToWorld(const Vector3& point) const noexcept {
  return ViewportToWorld(ScreenToViewport(point));
}

Ray Camera::ViewportToRay(const Vector2& point) const noexcept {
  // HalfView(1) gives the sideways offset for one unit ahead, hence the 1 as z below. Orthographic
  // rays all run parallel to the camera's z and differ only in origin. Subtracting two world
  // points instead would lose digits far from the origin.
  const Vector2 aside = orthographic ? Vector2(0) : (point * 2.0f - 1.0f) * HalfView(1);
  return {ViewportToWorld({point, nearClip}),
          GetTransform()->GetRotation() * glm::normalize(Vector3(aside, 1))};
}

Ray Camera::ScreenToRay(const Vector2& point) const noexcept {
  return ViewportToRay(ScreenToViewport({point, 0}));
}

void Camera::CopyFrom(Ref<Camera> other) {
  // Assigns the settings part only, so the object, drawLists and the rendering_ flag stay this
  // camera's own. The aspect lies outside CameraSettings and needs its own line.
  static_cast<CameraSettings&>(*this) = *other;
  aspect_ = other->aspect_;
  GetTransform()->SetPosition(other->GetTransform()->GetPosition());
  GetTransform()->SetRotation(other->GetTransform()->GetRotation());
}

void Camera::Render() {
  // The flag is per camera, so a hook can draw another camera while this one is still at work.
  if (rendering_)
    throw Error("camera \"" + GetName() + "\" can't draw from inside its own drawing");
  // Needed here as well as in OnEnable, since a camera that was never enabled can be drawn too.
  Drawing::Start();
  rendering_ = true;
  CameraPass(*this).Run();
  rendering_ = false;
}

Event<Ref<Camera>>& Camera::AfterRender() {
  // One event serves all cameras. As a local static it exists from the first call on, whatever the
  // order in which files are initialized.
  static Event<Ref<Camera>> event;
  return event;
}

Event<Ref<Camera>>& Camera::BeforeRender() {
  static Event<Ref<Camera>> event;
  return event;
}

void Camera::OnEnable() {
  Drawing::Start();
  enabledCameras.emplace_back(this);
}

void Camera::OnDisable() {
  std::erase(enabledCameras, Ref(this));
}

// Not in the header: the linker might keep a copy from the game's code, which would look like a
// slot.
void RenderHooks::OnPreRender() {}
void RenderHooks::OnPostRender() {}
void RenderHooks::OnRenderImage(Ref<RenderTarget>, Ref<RenderTarget>) {}
void RenderHooks::OnWillRenderObject(Ref<Camera>) {}
void RenderHooks::OnRenderObject(Ref<Camera>) {}
void RenderHooks::OnBecameVisible() {}
void RenderHooks::OnBecameInvisible() {}

namespace {

const bool kClears = RegisterEnum<CameraClear, CameraClear::Sky, CameraClear::Color,
                                  CameraClear::Depth, CameraClear::Nothing>();
const bool kKinds =
    RegisterEnum<CameraKind, CameraKind::Game, CameraKind::Preview, CameraKind::Reflection>();
// Properties given a getter alone have no setter. Reading "aspect" yields the ratio in effect,
// even when none is set, so writing that value back fixes it until 0 is set.
const auto kCamera = Register<Camera, Component>()
                         .Field<&Camera::orthographic>()
                         .Field<&Camera::fieldOfView>()
                         .Field<&Camera::orthographicSize>()
                         .Field<&Camera::nearClip>()
                         .Field<&Camera::farClip>()
                         .Field<&Camera::viewport>()
                         .Field<&Camera::depth>()
                         .Field<&Camera::cullingMask>()
                         .Field<&Camera::clear>()
                         .Field<&Camera::backgroundColor>()
                         .Field<&Camera::target>()
                         .Field<&Camera::kind>()
                         .Field<&Camera::allowHdr>()
                         .Field<&Camera::forwardOnly>()
                         .Field<&Camera::beforeOpaque>()
                         .Field<&Camera::extraTextures>()
                         .Property<&Camera::GetMain>("main")
                         .Property<&Camera::GetPixelWidth>("pixelWidth")
                         .Property<&Camera::GetPixelHeight>("pixelHeight")
                         .Property<&Camera::GetAspect, &Camera::SetAspect>("aspect")
                         .Method<&Camera::WorldToViewport>()
                         .Method<&Camera::ViewportToWorld>()
                         .Method<&Camera::ScreenToViewport>()
                         .Method<&Camera::ViewportToScreen>()
                         .Method<&Camera::WorldToScreen>()
                         .Method<&Camera::ScreenToWorld>()
                         .Method<&Camera::ViewportToRay>()
                         .Method<&Camera::ScreenToRay>()
                         .Method<&Camera::CopyFrom>()
                         .Method<&Camera::Render>();
const auto kRenderHooks = Extend<RenderHooks>()
                              .Step<&RenderHooks::OnPreRender>()
                              .Step<&RenderHooks::OnPostRender>()
                              .Step<&RenderHooks::OnRenderImage>()
                              .Step<&RenderHooks::OnWillRenderObject>()
                              .Step<&RenderHooks::OnRenderObject>()
                              .Step<&RenderHooks::OnBecameVisible>()
                              .Step<&RenderHooks::OnBecameInvisible>();

}  // namespace

}  // namespace scenix
