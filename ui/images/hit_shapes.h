#pragma once

#include <vector>

#include "engine/ui/graphics/image.h"
#include "engine/ui/graphics/mask.h"

namespace scenix {
class PolygonCollider2D;
}

// Elements that can be hit in another shape than their rectangle.
namespace Druv::UI {

// An image that is hit inside the polygon collider of its object only. The polygon is placed as if
// the image hung directly under "UIRoot/Canvas"; the camera doesn't count.
class IrregularImage : public scenix::UIImage, public scenix::RaycastFilter {
 public:
  bool IsRaycastLocationValid(const scenix::Vector2& screenPoint,
                              const scenix::Ref<scenix::Camera>& eventCamera) override;
  bool IsPointInPolygon(const scenix::Vector2& pt, const std::vector<scenix::Vector2>& pts) const;

  void Start() override;

  scenix::Ref<scenix::PolygonCollider2D> polygon;
  float invScale = 1;

 private:
  scenix::Vector2 referenceRes{0};
};

// Dims its rectangle but for a hole over another element, through which touches pass. That element
// has to be placed in the same coordinates as this one's content.
class UIMakeHole : public scenix::UIGraphic, public scenix::RaycastFilter {
 public:
  void SetArrow(const scenix::Ref<scenix::UIRectangle>& rt);
  void RemoveArrow();
  void DoUpdate();

  bool IsRaycastLocationValid(const scenix::Vector2& sp,
                              const scenix::Ref<scenix::Camera>& eventCamera) override;
  void OnPopulateMesh(const scenix::SharedMesh& vh) override;
  void Update() override;

  scenix::Ref<scenix::UIRectangle> arrow;
  scenix::Vector2 center{0};
  scenix::Vector2 size{0};
};

}  // namespace Druv::UI

namespace global {

// A mask inside of which nothing on or below it can be hit.
class HoleMask : public scenix::UIMask {
 public:
  bool IsRaycastLocationValid(const scenix::Vector2& sp,
                              const scenix::Ref<scenix::Camera>& eventCamera) override;
};

}  // namespace global
