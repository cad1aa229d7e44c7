/*
 * Recolours the vertices of a graphic by their height, from bottomColor at the lowest to topColor
 * at the highest. Alpha is blended as well, so the graphic's own transparency is replaced too.
 */
#include "ui/images/gradient.h"

#include <algorithm>

#include "engine/math/scalar.h"
#include "engine/object/register.h"

namespace Druv::UI {

using namespace scenix;

Pixel Gradient::GetTopColor() const {
  return topColor;
}

Pixel Gradient::GetBottomColor() const {
  return bottomColor;
}

void Gradient::SetTopColor(const Pixel& color) {
  topColor = color;
}

void Gradient::SetBottomColor(const Pixel& color) {
  bottomColor = color;
}

void Gradient::ModifyMesh(const SharedMesh& vh) {
  const std::span<UIVertex> vertices = vh->GetVertices();
  if (!IsActiveAndEnabled() || vertices.empty()) return;
  // The span is taken over the whole mesh, so the quads of a text share one blend. The result
  // holds copies of both vertices, which the loop below can't change.
  const auto [lowest, highest] =
      std::ranges::minmax(vertices, {}, [](const UIVertex& vertex) { return vertex.position.y; });
  for (UIVertex& vertex : vertices) {
    const float t = InverseLerp(lowest.position.y, highest.position.y, vertex.position.y);
    const auto blend = [&](uint8_t Pixel::*channel) {
      // Fractions are cut off: halfway between 0 and 255 is 127.5 and gives 127.
      return static_cast<uint8_t>(
          TruncateToInt(Lerp<float>(bottomColor.*channel, topColor.*channel, t)));
    };
    vertex.color = {blend(&Pixel::r), blend(&Pixel::g), blend(&Pixel::b), blend(&Pixel::a)};
  }
}

namespace {
const auto kGradient =
    Register<Gradient, UIMeshEffect>()
        .Field<&Gradient::topColor>()
        .Field<&Gradient::bottomColor>()
        .Property<&Gradient::GetTopColor, &Gradient::SetTopColor>("TopColor")
        .Property<&Gradient::GetBottomColor, &Gradient::SetBottomColor>("BottomColor")
        .Method<&Gradient::ModifyMesh>();
}  // namespace

}  // namespace Druv::UI
