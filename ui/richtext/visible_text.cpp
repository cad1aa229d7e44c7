/*
 * Helpers for text with markup and for the mesh drawn from it. One strips tags and blanks from a
 * string; the others turn a run of vertices into boxes, test a click against such boxes, and take
 * the quad of an underscore and stretch it over an area. They keep no state of their own.
 */
#include "ui/richtext/visible_text.h"

#include <algorithm>

#include "engine/base/text.h"
#include "engine/draw/camera.h"

namespace Druv::UI {

using namespace scenix;

// Cuts out the opening color tags in one pass, then the fixed tags and blanks by replacement:
// "<color=red>a b</color>" becomes "ab". Other tags stay, and so does a color tag that is never
// closed, with all that follows it.
std::string VisibleText(std::string_view text) {
  constexpr std::string_view kColor = "<color=";
  std::string rest;
  for (size_t at = text.find(kColor); at != text.npos; at = text.find(kColor)) {
    // The search starts one past the "=", so a value has at least one character and the ">" of
    // "<color=>" doesn't close it.
    const size_t end = text.find('>', at + kColor.size() + 1);
    if (end == text.npos) break;
    rest += text.substr(0, at);
    text.remove_prefix(end + 1);
  }
  rest += text;
  for (const char* hidden : {"</color>", "<b>", "</b>", "<i>", "</i>", "\n", "\t", "\r", " "}) {
    rest = Replace(rest, hidden, "");
  }
  return rest;
}

Rect Including(const Rect& box, const Vector2& point) {
  return Rect::Between(glm::min(box.Min(), point), glm::max(box.Max(), point));
}

// Makes one box for each line that the run from `first` up to but not including `last` covers. A
// vertex left of the present box starts a new one: x values 50, 60, 60, 50, 0, 10 give boxes from
// 50 to 60 and from 0 to 10. The vertex at `first` counts even when `last` is no greater; a
// negative `first` gives no boxes.
std::vector<Rect> FindBoxes(const UIMesh& mesh, int first, int last) {
  std::vector<Rect> boxes;
  if (first < 0) return boxes;
  for (int i = first; i < mesh.GetVertexCount() && (i < last || i == first); ++i) {
    const Vector2 point = mesh.GetVertex(i).position;
    if (boxes.empty() || point.x < boxes.back().x)
      boxes.push_back(Rect::Between(point, point));
    else
      boxes.back() = Including(boxes.back(), point);
  }
  return boxes;
}

// The boxes must be in the local space of `text`. A click that has no point there is in none of
// them.
bool IsClickIn(const std::vector<Rect>& boxes, const UIGraphic& text, const PointerEvent& click) {
  const auto point = text.GetRectangle()->ScreenToLocal(click.position, click.GetPressCamera());
  return point && std::ranges::any_of(boxes, [&](const Rect& box) { return box.Contains(*point); });
}

// `settings` is a copy, so the caller's truncation stays as it was, but the generator is left
// holding the underscore.
UIQuad SetUnderscore(TextGenerator& generator, TextSettings settings) {
  settings.truncate = false;
  generator.Generate("_", settings);
  UIQuad glyph;
  std::ranges::copy_n(generator.GetVertices().begin(), glyph.size(), glyph.begin());
  return glyph;
}

// Goes from the top left corner clockwise and changes positions only, so the glyph's other vertex
// data is stretched over the area.
void PlaceQuad(UIQuad& quad, const Rect& area) {
  quad[0].position = {area.x, area.Max().y, 0};
  quad[1].position = {area.Max(), 0};
  quad[2].position = {area.Max().x, area.y, 0};
  quad[3].position = {area.Min(), 0};
}

}  // namespace Druv::UI
