/*
 * Tests whether a click falls in the boxes of a link, and makes the quads for underlines: one is
 * copied from a generated glyph, the other is laid around a rectangle.
 */
#include "ui/richtext/link_parts.h"

#include <algorithm>

#include "engine/draw/camera.h"

namespace Druv::UI {

using namespace scenix;

bool IsClickIn(const std::vector<Rect>& boxes, const UIGraphic& text, const PointerEvent& click) {
  const auto point = text.GetRectangle()->ScreenToLocal(click.position, click.GetPressCamera());
  return point && std::ranges::any_of(boxes, [&](const Rect& box) { return box.Contains(*point); });
}

UIQuad SetUnderscore(TextGenerator& generator, TextSettings settings) {
  // The copy below takes four vertices unchecked, so the size in the settings must not cut the
  // glyph off.
  settings.truncate = false;
  generator.Generate("_", settings);
  UIQuad glyph;
  std::ranges::copy_n(generator.GetVertices().begin(), glyph.size(), glyph.begin());
  return glyph;
}

void PlaceQuad(UIQuad& quad, const Rect& area) {
  quad[0].position = {area.x, area.Max().y, 0};
  quad[1].position = {area.Max(), 0};
  quad[2].position = {area.Max().x, area.y, 0};
  quad[3].position = {area.Min(), 0};
}

}  // namespace Druv::UI
