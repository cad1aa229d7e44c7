/*
 * Draws a window onto a sprite that repeats sideways: m_Offset is the middle of the window and
 * m_Range its width, both as shares of the sprite's width. Setting either marks the vertices
 * dirty, so that OnPopulateMesh builds the mesh anew. A window that runs over the sprite's edge
 * becomes two quads, which lets it wrap inside the sprite's own part of the texture.
 */
#include "ui/images/compass_image.h"

#include <cmath>

#include "engine/draw/sprite.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "ui/util/item_at.h"

namespace Druv::UI {

using namespace scenix;

namespace {

// The corners of the upright strip of `whole` between two shares of its width.
std::vector<Vector3> StripOf(const Rect& whole, float from, float to) {
  const float left = whole.x + whole.width * from, right = whole.x + whole.width * to;
  const float top = whole.Max().y;
  return {{left, whole.y, 0}, {left, top, 0}, {right, top, 0}, {right, whole.y, 0}};
}

}  // namespace

float CompassImage::GetOffset() const {
  return m_Offset;
}

float CompassImage::GetRange() const {
  return m_Range;
}

void CompassImage::SetOffset(float offset) {
  m_Offset = offset;
  SetVerticesDirty();
}

void CompassImage::SetRange(float range) {
  m_Range = range;
  SetVerticesDirty();
}

void CompassImage::OnPopulateMesh(const SharedMesh& toFill) {
  GenerateFilledSprite(toFill, true);
}

void CompassImage::GenerateFilledSprite(const SharedMesh& toFill, bool /*preserveAspect*/) {
  toFill->Clear();
  const Vector4 edges = GetDrawingDimensions(false);
  const Rect area{edges.x, edges.y, edges.z - edges.x, edges.w - edges.y};
  const Ref<Sprite> sprite = GetOverrideSprite();
  const Rect uv = sprite ? sprite->GetOuterUv() : Rect();
  // fract wraps negative values too: offset 0 and range 0.5 give a start of 0.75 and an end of
  // 0.25.
  const float start = glm::fract(m_Offset - m_Range / 2), end = glm::fract(m_Offset + m_Range / 2);
  const Pixel white = ToPixel(kWhite);
  // A range of 1 makes start and end meet though the whole sprite is shown, so it goes on below. A
  // range of 0 stays here and never becomes a divisor.
  if (start <= end && m_Range < 1) {
    return AddQuad(toFill, StripOf(area, 0, 1), white, StripOf(uv, start, end));
  }
  // The share of the area filled before the sprite's edge: (1 - 0.75) / 0.5 = 0.5, so the left
  // half shows 0.75 to 1 and the right half 0 to 0.25.
  const float seam = Clamp01((1 - start) / m_Range);
  AddQuad(toFill, StripOf(area, 0, seam), white, StripOf(uv, start, 1));
  AddQuad(toFill, StripOf(area, seam, 1), white, StripOf(uv, 0, end));
}

Vector4 CompassImage::GetDrawingDimensions(bool shouldPreserveAspect) const {
  const Rect area = GetDrawnArea(shouldPreserveAspect);
  return {area.Min(), area.Max()};
}

void CompassImage::AddQuad(const SharedMesh& vertexHelper,
                           const std::vector<Vector3>& quadPositions, const Pixel& color,
                           const std::vector<Vector3>& quadUVs) {
  UIMesh& mesh = *vertexHelper;
  // Indices count on from the vertices already there, so a second quad doesn't reuse the first
  // one's.
  const int first = mesh.GetVertexCount();
  for (int i = 0; i < 4; ++i) {
    mesh.AddVertex(ItemAt(quadPositions, i, *this), color, ItemAt(quadUVs, i, *this));
  }
  // Both triangles turn the same way for corners in StripOf's order.
  mesh.AddTriangle(first, first + 3, first + 2);
  mesh.AddTriangle(first + 2, first + 1, first);
}

namespace {
const auto kCompass = Register<CompassImage, UIImage>()
                          .Field<&CompassImage::m_Offset>()
                          .Field<&CompassImage::m_Range>()
                          .Property<&CompassImage::GetOffset, &CompassImage::SetOffset>("offset")
                          .Property<&CompassImage::GetRange, &CompassImage::SetRange>("range")
                          .Method<&CompassImage::GenerateFilledSprite>()
                          .Method<&CompassImage::AddQuad>();
}  // namespace

const bool CompassImage::kSteps =
    Extend<CompassImage>().Step<&CompassImage::GetDrawingDimensions>();

}  // namespace Druv::UI
