#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/base/event.h"
#include "engine/draw/render_target.h"
#include "engine/math/shapes.h"
#include "engine/scene/component.h"

namespace scenix {

struct Draw;

enum class CameraClear { Sky, Color, Depth, Nothing };
enum class CameraKind { Game = 1, Preview = 4, Reflection = 16 };

// How a camera looks at the world. Angles are degrees.
struct CameraSettings {
  static constexpr uint32_t kDepthTexture = 1;
  static constexpr uint32_t kNormalsTexture = 2;

  bool orthographic = false;
  float fieldOfView = 60;      // from bottom to top
  float orthographicSize = 5;  // half of the height that it sees
  float nearClip = 0.3f;
  float farClip = 1000;
  Rect viewport{0, 0, 1, 1};  // its part of the target
  float depth = 0;            // cameras draw from the lowest to the highest
  int32_t cullingMask = -1;   // a bit for each layer
  CameraClear clear = CameraClear::Sky;
  Color backgroundColor = kBlack;
  Ref<RenderTarget> target;  // absent: the screen
  CameraKind kind = CameraKind::Game;
  bool allowHdr = true;
  bool forwardOnly = false;
  bool beforeOpaque = false;  // drawn ahead of all other cameras, whatever its depth
  uint32_t extraTextures = 0;
};

// Looks along its object's z. While it is enabled it draws in every frame. Main thread.
//
// Screen points are pixels of its target and viewport points go from 0 to 1, both from the lower
// left; their z is the distance ahead of the camera.
class Camera final : public Component, public CameraSettings {
 public:
  // The first enabled one whose object has the tag "MainCamera"; absent when there is none.
  static Ref<Camera> GetMain();
  static std::vector<Ref<Camera>> GetEnabled();  // in the order of drawing

  Rect GetPixelRect() const noexcept;
  int GetPixelWidth() const noexcept;
  int GetPixelHeight() const noexcept;
  float GetAspect() const noexcept;
  void SetAspect(float aspect) noexcept { aspect_ = aspect; }  // 0: that of its pixels

  Matrix4 GetWorldToCamera() const noexcept;  // z ahead; the object's scale doesn't count
  Matrix4 GetProjection() const noexcept;     // to -1 ... 1 on all three axes
  Frustum GetFrustum() const noexcept;
  bool SeesLayer(int layer) const noexcept { return (cullingMask >> (layer & 31) & 1) != 0; }

  Vector3 WorldToViewport(const Vector3& point) const noexcept;
  Vector3 ViewportToWorld(const Vector3& point) const noexcept;
  Vector3 ScreenToViewport(const Vector3& point) const noexcept;
  Vector3 ViewportToScreen(const Vector3& point) const noexcept;
  Vector3 WorldToScreen(const Vector3& point) const noexcept;
  Vector3 ScreenToWorld(const Vector3& point) const noexcept;
  // From the near plane on. The direction is as exact far from the origin as at it.
  Ray ViewportToRay(const Vector2& point) const noexcept;
  Ray ScreenToRay(const Vector2& point) const noexcept;

  void CopyFrom(Ref<Camera> other);  // its settings and its place

  // Draws now, also when disabled and from inside the hooks of another camera. Not from inside its
  // own: that throws Error.
  void Render();
  static Event<Ref<Camera>>& BeforeRender();
  static Event<Ref<Camera>>& AfterRender();  // before its last image effects

  void OnEnable() override;
  void OnDisable() override;

  // Drawn after the scene and before the image effects. Their owners fill and empty them.
  std::vector<SharedRef<std::vector<Draw>>> drawLists;

 private:
  // Half of the width and height that it sees at this distance.
  Vector2 HalfView(float distance) const noexcept;

  float aspect_ = 0;
  bool rendering_ = false;
};

// A component derives from this too, to take part in drawing while it is enabled. An error is
// logged and ends that call only.
class RenderHooks {
 public:
  // On the object of a camera.
  virtual void OnPreRender();
  virtual void OnPostRender();
  // Image effects, in the order of their components, each from the picture of the one before. A
  // destination that isn't written gets the source.
  enum class ImageStep { None, AfterOpaque, Last };
  virtual ImageStep GetImageStep() const { return ImageStep::None; }
  virtual void OnRenderImage(Ref<RenderTarget> source, Ref<RenderTarget> destination);

  // On the object of a renderer.
  virtual void OnWillRenderObject(Ref<Camera>);
  virtual void OnRenderObject(Ref<Camera>);  // after the camera has drawn it
  virtual void OnBecameVisible();
  virtual void OnBecameInvisible();

  static bool AnyExists() noexcept { return count_ > 0; }

 protected:
  RenderHooks() noexcept { ++count_; }
  ~RenderHooks() { --count_; }

 private:
  static inline int count_ = 0;
};

}  // namespace scenix
