/*
 * Decides for three kinds of elements whether a point on the screen hits them, by a polygon, by
 * everything but a hole, or by the outside of a mask. Returning false lets the touch go on to what
 * lies behind. The polygon test relies on what Start looked up, while the hole is read anew from
 * its arrow in each Update.
 */
#include "ui/images/hit_shapes.h"

#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/physics/colliders.h"
#include "engine/ui/canvas.h"

using namespace scenix;

namespace Druv::UI {

void IrregularImage::Start() {
  polygon = GetSceneObject()->GetComponent<PolygonCollider2D>();
  const Ref<SceneObject> canvas = SceneObject::Find("UIRoot/Canvas");
  const auto scaler = canvas ? canvas->GetComponent<UICanvasScaler>() : nullptr;
  // Without a scaler, canvas units are taken to be screen pixels, and invScale keeps the value it
  // was given.
  referenceRes = scaler ? scaler->referenceResolution : Screen::GetSize();
  if (scaler) invScale = 1 / scaler->referencePixelsPerUnit;
}

bool IrregularImage::IsRaycastLocationValid(const Vector2& screenPoint, const Ref<Camera>&) {
  if (!polygon) return false;
  const UIRectangle& rectangle = *GetRectangle();
  // On a screen of 2000x1000 with a reference of 1000x500, the point (1200, 500) becomes (600,
  // 250). A pivot of 0.5 and an anchored position of (60, 0) leave (40, 0). The pivot also serves
  // as the anchor here, so the two have to match.
  const Vector2 local = referenceRes * screenPoint / Screen::GetSize() -
                        referenceRes * rectangle.GetPivot() - rectangle.GetAnchoredPosition();
  return IsPointInPolygon(invScale * local, polygon->points);
}

// Counts the edges to the right of the point; an odd number means inside. No points give false.
bool IrregularImage::IsPointInPolygon(const Vector2& pt, const std::vector<Vector2>& pts) const {
  bool inside = false;
  for (size_t i = 0; i < pts.size(); ++i) {
    const Vector2 &from = pts[i], &to = pts[(i + 1) % pts.size()];
    // The upper end is left out, so a corner shared by two edges counts once. Level edges are
    // always skipped, which keeps the division below from being by zero.
    if (pt.y < std::min(from.y, to.y) || pt.y >= std::max(from.y, to.y)) continue;
    if (pt.x < from.x + (pt.y - from.y) * (to.x - from.x) / (to.y - from.y)) inside = !inside;
  }
  return inside;
}

void UIMakeHole::SetArrow(const Ref<UIRectangle>& rt) {
  arrow = rt;
}

void UIMakeHole::RemoveArrow() {
  arrow = nullptr;
}

// The hole follows its arrow every frame, so the mesh is marked for rebuilding each time. The
// anchored position is taken as the hole's middle.
void UIMakeHole::DoUpdate() {
  center = arrow ? arrow->GetAnchoredPosition() : Vector2(0);
  size = arrow ? arrow->GetSizeDelta() : Vector2(0);
  SetAllDirty();
}

bool UIMakeHole::IsRaycastLocationValid(const Vector2& sp, const Ref<Camera>& eventCamera) {
  return !arrow || !arrow->ContainsScreenPoint(sp, eventCamera);
}

void UIMakeHole::OnPopulateMesh(const SharedMesh& vh) {
  const Rect rect = GetRectangle()->GetRect();
  const Vector2 min = rect.Min(), max = rect.Max();
  const Vector2 holeMin = center - size / 2.0f, holeMax = center + size / 2.0f;
  vh->Clear();
  // Left and right bands have the full height, and the ones above and below the hole fill in
  // between. They don't overlap, so a translucent colour isn't laid on twice. Without an arrow the
  // middle bands have no width, and the outer two meet at x 0.
  for (const Rect& band : {Rect::Between(min, {holeMin.x, max.y}),
                           Rect::Between({holeMin.x, holeMax.y}, {holeMax.x, max.y}),
                           Rect::Between({holeMax.x, min.y}, max),
                           Rect::Between({holeMin.x, min.y}, {holeMax.x, holeMin.y})}) {
    vh->AddRect(band, ToPixel(GetColor()), {});
  }
}

void UIMakeHole::Update() {
  DoUpdate();
}

namespace {
const auto kIrregular = Register<IrregularImage, UIImage>()
                            .Field<&IrregularImage::polygon>()
                            .Field<&IrregularImage::invScale>()
                            .Method<&IrregularImage::IsRaycastLocationValid>()
                            .Method<&IrregularImage::IsPointInPolygon>();
const auto kHole = Register<UIMakeHole, UIGraphic>()
                       .Field<&UIMakeHole::arrow>()
                       .Field<&UIMakeHole::center>()
                       .Field<&UIMakeHole::size>()
                       .Method<&UIMakeHole::SetArrow>()
                       .Method<&UIMakeHole::RemoveArrow>()
                       .Method<&UIMakeHole::DoUpdate>()
                       .Method<&UIMakeHole::IsRaycastLocationValid>()
                       .Method<&UIMakeHole::OnPopulateMesh>();
}  // namespace

}  // namespace Druv::UI

namespace global {

// While disabled it filters nothing.
bool HoleMask::IsRaycastLocationValid(const Vector2& sp, const Ref<Camera>& eventCamera) {
  return !IsActiveAndEnabled() || !GetRectangle()->ContainsScreenPoint(sp, eventCamera);
}

namespace {
const auto kMask = Register<HoleMask, UIMask>().Method<&HoleMask::IsRaycastLocationValid>();
}  // namespace

}  // namespace global
