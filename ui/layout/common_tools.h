#pragma once

#include <string>
#include <vector>

#include "engine/draw/sprite_renderer.h"
#include "engine/ui/canvas.h"

namespace CommonTools {

// Moves the sprites on and below its object to the left without end: one that has left joins the
// row again on the right.
class SpriteLooper : public scenix::Component {
 public:
  float GetFarRightPositionLocal() const;

  void Start() override;
  void LateUpdate() override;

  float speed = 1;  // units a second
  float overlapPixels = 1;
  float pixelsPerUnit = 100;  // the first sprite's, from its start on

 private:
  struct Piece {
    scenix::Ref<scenix::Transform> place;
    float width;
  };
  std::vector<Piece> pieces_;
};

// At its start, makes its rectangle as wide or as high as the gap between two others.
class UIRectTransformAdapt : public scenix::Component {
 public:
  enum class AdaptType { X, Y };

  void AdaptSizeX();
  void AdaptSizeY();
  // Where its origin is seen on the canvas; (0, 0) when nowhere.
  scenix::Vector2 GetCanvasPosition(const scenix::Ref<scenix::UIRectangle>& point) const;
  std::string GetPoint1LabelText() const;  // for the editor
  std::string GetPoint2LabelText() const;

  void Start() override;

  AdaptType type = AdaptType::X;
  scenix::Ref<scenix::UIRectangle> point1;  // the left or upper one
  scenix::Ref<scenix::UIRectangle> point2;

 private:
  scenix::Rect GetCanvasArea(const scenix::Ref<scenix::UIRectangle>& point) const;

  scenix::Ref<scenix::UIRectangle> _rectTransform;
  scenix::Ref<scenix::UICanvas> _canvas;
};

// At its start, stretches its object, a sprite mask, as much as a rectangle is stretched.
class UISpriteMaskAdapt : public scenix::Component {
 public:
  void Start() override;

  scenix::Vector2 defaultSize{0};  // of the rectangle when the mask was made
  scenix::Ref<scenix::UIRectangle> rect;
};

}  // namespace CommonTools
