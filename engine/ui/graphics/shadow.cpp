/*
 * Puts coloured copies of a mesh's triangles before the originals, so that they are drawn first
 * and lie behind. The effects run on the mesh each time it is rebuilt, and their setters ask the
 * graphic for a new build.
 */
#include "engine/ui/graphics/shadow.h"

#include "engine/object/register.h"

namespace scenix {

void AddShadows(UIMesh& mesh, const Color& color, std::span<const Vector2> offsets) {
  // Taken before Clear, which would leave nothing to copy.
  const std::vector<UIVertex> original = mesh.GetStream();
  const Pixel shade = ToPixel(color);
  mesh.Clear();
  for (const Vector2& offset : offsets) {
    std::vector<UIVertex> copy = original;
    for (UIVertex& vertex : copy) {
      vertex.position += Vector3(offset, 0);
      // Multiplies the two alphas in a range of 0 to 255: 128 and 128 give 64, so a shadow fades
      // along with its graphic.
      const auto alpha = static_cast<uint8_t>(shade.a * vertex.color.a / 255);
      vertex.color = {shade.r, shade.g, shade.b, alpha};
    }
    mesh.AddStream(copy);
  }
  mesh.AddStream(original);
}

void AddOutline(UIMesh& mesh, const Color& color, const Vector2& distance) {
  // The distance mirrored top to bottom: (1, -1) gives (1, 1), and with both negatives the copies
  // go to all four corners.
  const Vector2 across(distance.x, -distance.y);
  AddShadows(mesh, color, std::array{distance, across, -across, -distance});
}

void UIShadow::SetEffectColor(const Color& color) {
  color_ = color;
  SetGraphicDirty();
}

void UIShadow::SetEffectDistance(const Vector2& distance) {
  distance_ = distance;
  SetGraphicDirty();
}

void UIShadow::ModifyMesh(const SharedMesh& mesh) {
  AddShadows(*mesh, color_, {&distance_, 1});
}

void UIOutline::ModifyMesh(const SharedMesh& mesh) {
  AddOutline(*mesh, GetEffectColor(), GetEffectDistance());
}

namespace {
const auto kShadow =
    Register<UIShadow, UIMeshEffect>()
        .Property<&UIShadow::GetEffectColor, &UIShadow::SetEffectColor>("effectColor")
        .Stored()
        .Property<&UIShadow::GetEffectDistance, &UIShadow::SetEffectDistance>("effectDistance")
        .Stored();
const auto kOutline = Register<UIOutline, UIShadow>();
}  // namespace

}  // namespace scenix
