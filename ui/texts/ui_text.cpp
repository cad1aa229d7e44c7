/*
 * Builds the text's mesh as the base class does and, with `ellipsis` on, puts three dots in place
 * of what reaches out of the rectangle. CountKept finds where to cut, a generator of its own lays
 * out the dots, and PopulateMesh adds them behind the kept characters.
 */
#include "ui/texts/ui_text.h"

#include "engine/object/register.h"

namespace Druv::UI {

using namespace scenix;

namespace {
constexpr size_t kVerticesInStream = 6;  // of a character: corners 0, 1, 2, 2, 3, 0
constexpr float kEdge = 0.01f;           // a corner on the rectangle's edge is inside
}  // namespace

void UIText::OnEnable() {
  scenix::UIText::OnEnable();
  RefreshUnderLineSetting();
}

void UIText::RefreshUnderLineSetting() {
  textSettings = GetSettings();
}

size_t UIText::CountKept(const std::vector<UIVertex>& stream) const {
  const Rect rect = GetRectangle()->GetRect();
  const Rect room = Rect::Between(rect.Min() - kEdge, rect.Max() + kEdge);
  const size_t count = stream.size() / kVerticesInStream;
  // Goes back from the end to the last character whose top left corner is inside. With `abcdefg`,
  // 10 wide each, in a width of 55, `f` begins inside but ends outside, so `e` goes as well and 4
  // stay.
  for (size_t q = count; q-- > 0;) {
    const auto isInside = [&](size_t corner) {
      return room.Contains(stream[q * kVerticesInStream + corner].position);
    };
    if (!isInside(5)) continue;
    // The last whole character makes room for the dots.
    if (isInside(4) && isInside(3)) return q + 1 == count ? count : q;
    return q == 0 ? 0 : q - 1;
  }
  return 0;
}

void UIText::OnPopulateMesh(const SharedMesh& toFill) {
  scenix::UIText::OnPopulateMesh(toFill);
  if (!ellipsis) return;
  std::vector<UIVertex> stream = toFill->GetStream();
  const size_t end = CountKept(stream) * kVerticesInStream;
  if (end == stream.size()) return;

  // The text's settings may have changed since it was enabled.
  RefreshUnderLineSetting();
  textGenerator.Generate("...", textSettings);
  std::vector<UIVertex> dots = textGenerator.GetVertices();
  // PopulateMesh leaves out the last four vertices; these blank ones spare the third dot.
  dots.resize(dots.size() + 4);
  // To where the first character that goes began, on its line.
  const int gone = static_cast<int>(end / kVerticesInStream * 4);
  const float rise = GetGenerator().GetBaseline(gone) - textGenerator.GetBaseline(0);
  const Vector3 offset =
      end == 0 ? Vector3(0) : Vector3(stream[end].position.x - dots[0].position.x, rise, 0);
  // `offset` reads the vertex at `end`, so the cut has to come after it.
  stream.resize(end);
  toFill->Clear();
  toFill->AddStream(stream);
  PopulateMesh(dots, toFill, offset);
}

void UIText::PopulateMesh(const std::vector<UIVertex>& vertices, const SharedMesh& toFill,
                          const Vector3& offset) {
  UIQuad quad;
  // Sixteen vertices give three quads. The sum on the left keeps the unsigned size of a short list
  // from wrapping below zero.
  for (size_t i = 0; i + 4 < vertices.size(); ++i) {
    quad[i % 4] = vertices[i];
    quad[i % 4].position += offset;
    if (i % 4 == 3) toFill->AddQuad(quad);
  }
}

namespace {
const auto kUIText = Register<UIText, scenix::UIText>()
                         .Field<&UIText::ellipsis>()
                         .Method<&UIText::RefreshUnderLineSetting>()
                         .Method<&UIText::PopulateMesh>()
                         .Method<&UIText::OnPopulateMesh>();
}  // namespace

}  // namespace Druv::UI
