#pragma once

#include <string>
#include <vector>

#include "engine/ui/element.h"

namespace scenix {

class UIGraphic;

enum class CanvasMode {
  Overlay,  // over everything; a unit of the world is a pixel of the screen
  Camera,   // fills the view of its camera; without one it is an overlay
  World     // stands where it is put
};

// Draws the graphics below it, in the order of the hierarchy. A canvas below another one takes mode
// and camera from its root, and its sorting too unless it overrides that.
//
// In each frame, after the late updates: root canvases are fitted to the screen, layouts are
// rebuilt, graphics get their depths, and the dirty ones their meshes.
class UICanvas final : public UIElement {
 public:
  // The nearest active and enabled one on the component's object or above it.
  static Ref<UICanvas> Above(const Ref<Component>& component);
  // The active and enabled ones.
  static const std::vector<Ref<UICanvas>>& GetAll() noexcept;
  // Does now what the frame does for all canvases.
  static void UpdateAll();

  Ref<UICanvas> GetRoot() const;

  CanvasMode GetMode() const { return GetRoot()->mode_; }
  Ref<Camera> GetCamera() const { return GetRoot()->camera_; }
  void SetMode(CanvasMode mode);
  void SetCamera(const Ref<Camera>& camera);
  bool IsOverlay() const;
  // The camera that it is seen through: none for an overlay, else its own or the main one.
  Ref<Camera> GetEventCamera() const;

  // The canvas whose sorting layer and order count for this one.
  Ref<UICanvas> GetSortingCanvas() const;
  // Its place among all canvases in the last drawing.
  int GetRenderOrder() const noexcept { return renderOrder_; }
  // Pixels for a unit.
  float GetScaleFactor() const { return GetRoot()->scaleFactor_; }
  // What it drew in the last frame, back to front, without the graphics of canvases below it.
  const std::vector<Ref<UIGraphic>>& GetGraphics() const noexcept { return graphics_; }

  // Gives a root canvas the place and size of the screen.
  void FitToScreen();

  void OnEnable() override;
  void OnDisable() override;

  float planeDistance = 100;  // from the camera
  bool overrideSorting = false;
  std::string sortingLayerName = "Default";
  int sortingOrder = 0;
  bool overridePixelPerfect = false;
  bool pixelPerfect = false;
  int targetDisplay = 0;
  int additionalShaderChannels = 0;  // bits

 private:
  friend class CanvasPass;

  CanvasMode mode_ = CanvasMode::Overlay;
  Ref<Camera> camera_;
  float scaleFactor_ = 1;
  int renderOrder_ = 0;
  std::vector<Ref<UIGraphic>> graphics_;
};

// How a screen of another shape than the reference is met.
enum class ScreenMatch {
  WidthOrHeight,  // by `matchWidthOrHeight`
  Expand,         // the canvas is nowhere smaller than the reference
  Shrink          // nowhere larger
};

// Scales the root canvas on its object with the screen. Changes show at the end of the frame.
class UICanvasScaler final : public Component {
 public:
  float GetScaleFor(const Vector2& screen) const noexcept;
  void OnEnable() override;

  Vector2 referenceResolution{800, 600};
  ScreenMatch screenMatch = ScreenMatch::WidthOrHeight;
  float matchWidthOrHeight = 0;  // 0: the width, 1: the height
  float referencePixelsPerUnit = 100;
};

// Fades and locks everything on its object and below.
class UICanvasGroup final : public Component {
 public:
  // What all groups above an object come to.
  struct Sum {
    float alpha = 1;
    bool interactable = true;
    bool blocksRaycasts = true;
  };
  static Sum SumAbove(Ref<SceneObject> object);

  float alpha = 1;
  bool interactable = true;
  bool blocksRaycasts = true;
  bool ignoreParentGroups = false;
};

}  // namespace scenix
