/*
 * Turns a sprite or a texture into rectangles or a fan of triangles, and tells the layout how
 * large the sprite would like to be. Changes go through SetShown, which marks the mesh only when a
 * value differs; a change of sprite marks the layout too, as the wished size comes from it. When
 * the mesh is rebuilt, OnPopulateMesh picks the nine-part, the partly filled or the plain form.
 * Shapes are worked out in shares from 0 to 1, so that one share cuts both the area and its
 * texture coordinates.
 */
#include "engine/ui/graphics/image.h"

#include <cmath>

#include "engine/draw/sprite.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"

namespace scenix {

namespace {

// Used when there is no canvas above, or when its root has no scaler.
constexpr float kReferencePixelsPerUnit = 100;

// The part of `whole` between two corners that are given in shares of it.
Rect PartOf(const Rect& whole, const Vector2& from, const Vector2& to) {
  return Rect::Between(whole.Min() + whole.Size() * from, whole.Min() + whole.Size() * to);
}

// Where a hand that has turned clockwise from the bottom meets the edge of the unit square.
Vector2 OnEdge(float turns) {
  // Clockwise from the bottom goes to the left first: 0 turns give (0.5, 0), 0.125 the corner (0,
  // 0) and 0.25 the middle of the left edge, (0, 0.5). Negative turns go the other way.
  const float angle = turns * 360 * kRadiansPerDegree;
  const Vector2 hand(-std::sin(angle), -std::cos(angle));
  // Dividing by the longer side stretches the hand from the circle to the square. One of the two
  // is always at least about 0.7, so this can't divide by zero.
  return 0.5f + hand * 0.5f / std::max(std::abs(hand.x), std::abs(hand.y));
}

}  // namespace

Ref<UIImage> UIImage::CreateDefault() {
  return SceneObject::Create("Image")->AddComponent<UIImage>();
}

void UIImage::SetSprite(const Ref<Sprite>& sprite) {
  if (SetShown(sprite_, sprite)) SetLayoutDirty();
}

Ref<Sprite> UIImage::GetOverrideSprite() const noexcept {
  return overrideSprite_ ? overrideSprite_ : sprite_;
}

// Marks the layout as well, since the override also replaces the sprite in the wished size.
void UIImage::SetOverrideSprite(const Ref<Sprite>& sprite) {
  if (SetShown(overrideSprite_, sprite)) SetLayoutDirty();
}

void UIImage::SetFillAmount(float amount) {
  // NaN counts as 0. It never equals itself, so if it were kept, each later call would look like a
  // change.
  SetShown(fillAmount_, std::isnan(amount) ? 0 : Clamp01(amount));
}

// Needs a sprite, so callers check for one first. A sprite with 50 pixels per unit under a
// reference of 100 gives 2 units for each pixel; one whose own value isn't above 0 gives 1.
float UIImage::GetUnitsPerPixel() const {
  const Ref<UICanvas> canvas = GetCanvas();
  const auto scaler =
      canvas ? canvas->GetRoot()->GetSceneObject()->GetComponent<UICanvasScaler>() : nullptr;
  const float own = GetOverrideSprite()->pixelsPerUnit;
  return own > 0 ? (scaler ? scaler->referencePixelsPerUnit : kReferencePixelsPerUnit) / own : 1;
}

void UIImage::SetNativeSize() {
  const Ref<Sprite> sprite = GetOverrideSprite();
  if (!sprite) return;
  UIRectangle& rectangle = *GetRectangle();
  // The anchors have to meet first: the size delta is then the whole size, and not a difference to
  // the distance between them.
  rectangle.SetAnchorMax(rectangle.GetAnchorMin());
  rectangle.SetSizeDelta(sprite->rect.Size() * GetUnitsPerPixel());
}

Rect UIImage::GetDrawnArea(bool preserveAspect) const {
  Rect area = GetRectangle()->GetRect();
  const Ref<Sprite> sprite = GetOverrideSprite();
  if (!sprite) return area;
  const Vector2 pixels = glm::roundEven(sprite->rect.Size());
  // Written as a negation so that NaN fails it too. The divisions below rely on both sides being
  // above 0.
  if (!(pixels.x > 0 && pixels.y > 0)) return area;
  if (preserveAspect) {
    // The smaller scale makes the whole sprite fit: 100 by 50 pixels in a square of 200 become 200
    // by 100. The corner is laid out from the pivot, the origin of this space, so a pivot in the
    // middle leaves even gaps.
    const Vector2 size = pixels * std::min(area.width / pixels.x, area.height / pixels.y);
    const Vector2 corner = -size * GetRectangle()->GetPivot();
    area = Rect::Between(corner, corner + size);
  }
  const Vector4& padding = sprite->padding;
  // Padding is in pixels: left and bottom in x and y, right and top in z and w. With 10 of 100
  // pixels on the left, drawing starts at a share of 0.1.
  return PartOf(area, Vector2(padding.x, padding.y) / pixels,
                1.0f - Vector2(padding.z, padding.w) / pixels);
}

Ref<Texture> UIImage::GetMainTexture() const {
  const Ref<Sprite> sprite = GetOverrideSprite();
  return sprite ? sprite->texture : nullptr;
}

LayoutWish UIImage::GetLayoutWish(Axis axis) {
  const Ref<Sprite> sprite = GetOverrideSprite();
  if (!sprite) return {};
  const Vector4& border = sprite->border;
  // A sliced sprite can shrink until only its borders are left, so it asks for no more than those.
  const Vector2 pixels = type_ == ImageType::Sliced
                             ? Vector2(border.x + border.z, border.y + border.w)
                             : sprite->rect.Size();
  return {.preferred = pixels[static_cast<int>(axis)] * GetUnitsPerPixel()};
}

void UIImage::OnPopulateMesh(const SharedMesh& mesh) {
  const Ref<Sprite> sprite = GetOverrideSprite();
  const Rect uv = sprite ? sprite->GetOuterUv() : Rect{0, 0, 1, 1};
  // A sliced sprite without borders is drawn as a plain one, and so is a filled one at 1. The
  // sliced form always takes the full rectangle: neither the aspect setting nor the sprite's
  // padding applies to it.
  if (type_ == ImageType::Sliced && sprite && sprite->border != Vector4(0))
    AddSlices(*mesh, *sprite);
  else if (type_ == ImageType::Filled && fillAmount_ < 1)
    AddFill(*mesh, GetDrawnArea(preserveAspect_), uv);
  else
    mesh->AddRect(GetDrawnArea(preserveAspect_), ToPixel(GetColor()), uv);
}

void UIImage::AddSlices(UIMesh& mesh, const Sprite& sprite) const {
  const Rect area = GetRectangle()->GetRect();
  const Vector4 border = sprite.border * GetUnitsPerPixel();
  const Vector2 low(border.x, border.y), high(border.z, border.w);
  // Borders shrink when the rectangle has no room for them.
  const Vector2 fit = glm::clamp(area.Size() / glm::max(low + high, 1e-6f), 0.0f, 1.0f);
  const Rect outer = sprite.GetOuterUv(), inner = sprite.GetInnerUv();
  // Four edges on each axis bound three columns and three rows. The texture edges are in the same
  // order, so each part takes its own piece of the sprite and only the inner ones stretch.
  const Vector2 edges[] = {area.Min(), area.Min() + low * fit, area.Max() - high * fit, area.Max()};
  const Vector2 uvs[] = {outer.Min(), inner.Min(), inner.Max(), outer.Max()};
  for (int x = 0; x < 3; ++x) {
    for (int y = 0; y < 3; ++y) {
      mesh.AddRect(Rect::Between({edges[x].x, edges[y].y}, {edges[x + 1].x, edges[y + 1].y}),
                   ToPixel(GetColor()),
                   Rect::Between({uvs[x].x, uvs[y].y}, {uvs[x + 1].x, uvs[y + 1].y}));
    }
  }
}

void UIImage::AddFill(UIMesh& mesh, const Rect& area, const Rect& uv) const {
  // Leaves the mesh empty. The fan would otherwise still get its middle and first edge point.
  if (fillAmount_ == 0) return;
  const Pixel color = ToPixel(GetColor());
  if (fillMethod_ != FillMethod::Radial360) {
    const int axis = fillMethod_ == FillMethod::Vertical ? 1 : 0;
    Vector2 from(0), to(1);
    // The same shares cut area and texture, so the sprite is uncovered and not squeezed. A fill of
    // 0.25 from the far side covers 0.75 to 1.
    if (fillOrigin_ == 1)
      from[axis] = 1 - fillAmount_;
    else
      to[axis] = fillAmount_;
    return mesh.AddRect(PartOf(area, from, to), color, PartOf(uv, from, to));
  }
  // A fan around the middle with a triangle for each eighth, as the corners lie at eighths.
  const auto add = [&](const Vector2& part) {
    mesh.AddVertex({area.Min() + area.Size() * part, 0}, color, uv.Min() + uv.Size() * part);
  };
  // Each origin is a quarter turn against the clock: 1 starts at -0.25, which OnEdge puts at the
  // middle of the right edge.
  const float start = fillOrigin_ * -0.25f;
  add({0.5f, 0.5f});
  add(OnEdge(start));
  // A fill of 0.3 runs for 1, 2 and 3, with points at 0.125, 0.25 and 0.3 turns. The indices count
  // on the mesh being empty at the start: the middle is 0, the first edge point 1. Each new point
  // goes in before its triangle, as AddTriangle refuses an index that doesn't exist yet.
  for (int eighth = 1; eighth < fillAmount_ * 8 + 1; ++eighth) {
    add(OnEdge(start + std::min(eighth / 8.0f, fillAmount_)));
    mesh.AddTriangle(0, eighth, eighth + 1);
  }
}

void UIRawImage::SetNativeSize() {
  if (!texture_) return;
  UIRectangle& rectangle = *GetRectangle();
  rectangle.SetAnchorMax(rectangle.GetAnchorMin());
  // Counts only the part that is shown: a texture 256 wide with a uv width of 0.5 gives 128.
  rectangle.SetSizeDelta(Vector2(texture_->GetWidth(), texture_->GetHeight()) * uv_.Size());
}

void UIRawImage::OnPopulateMesh(const SharedMesh& mesh) {
  mesh->AddRect(GetRectangle()->GetRect(), ToPixel(GetColor()), uv_);
}

namespace {
const bool kTypes =
    RegisterEnum<ImageType, ImageType::Simple, ImageType::Sliced, ImageType::Filled>();
const bool kMethods =
    RegisterEnum<FillMethod, FillMethod::Horizontal, FillMethod::Vertical, FillMethod::Radial360>();
const auto kImage =
    Register<UIImage, UIGraphic>()
        .Property<&UIImage::GetSprite, &UIImage::SetSprite>("sprite")
        .Stored()
        .Property<&UIImage::GetOverrideSprite, &UIImage::SetOverrideSprite>("overrideSprite")
        .Property<&UIImage::GetType, &UIImage::SetType>("type")
        .Stored()
        .Property<&UIImage::PreservesAspect, &UIImage::SetPreserveAspect>("preserveAspect")
        .Stored()
        .Property<&UIImage::GetFillAmount, &UIImage::SetFillAmount>("fillAmount")
        .Stored()
        .Property<&UIImage::GetFillMethod, &UIImage::SetFillMethod>("fillMethod")
        .Stored()
        .Property<&UIImage::GetFillOrigin, &UIImage::SetFillOrigin>("fillOrigin")
        .Stored()
        .Method<&UIImage::SetNativeSize>();
const auto kRawImage = Register<UIRawImage, UIGraphic>()
                           .Property<&UIRawImage::GetTexture, &UIRawImage::SetTexture>("texture")
                           .Stored()
                           .Property<&UIRawImage::GetUvRect, &UIRawImage::SetUvRect>("uvRect")
                           .Stored()
                           .Method<&UIRawImage::SetNativeSize>();
}  // namespace

}  // namespace scenix
