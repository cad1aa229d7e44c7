/*
 * Turns marked-up text into plain rich text plus vertex numbers, and those into places on the
 * screen. Marking the mesh dirty runs UpdateQuadImage, which lists links and quads by counting the
 * vertices of the visible characters before them. OnPopulateMesh later looks these numbers up in
 * the laid-out text, which gives links their boxes and images their positions, and a click is
 * tested against the boxes. All of it rests on the count agreeing with the mesh, so whatever
 * changes the visible text must change the count too.
 */
#include "ui/richtext/links/linked_text.h"

#include <algorithm>

#include "core/util/thai_font_utility.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "ui/richtext/link_parts.h"
#include "ui/richtext/links/link_markup.h"

namespace Druv::UI {

using namespace scenix;

std::string LinkedText::GetText() const {
  const GetHook& hook = GetHooks().get;
  return hook ? hook(this, text_) : text_;
}

void LinkedText::SetText(const std::string& text) {
  // The hook takes over entirely: nothing is stored here unless it does so.
  if (const SetHook& hook = GetHooks().set) return hook(this, text);
  SetShownText(Common::ThaiFontUtility::Adjust(text).value_or(""));
}

void LinkedText::SetVerticesDirty() {
  scenix::UIText::SetVerticesDirty();
  if (IsActiveAndEnabled() && !GetHooks().set) UpdateQuadImage();
}

std::string LinkedText::GetOutputText(const std::string& text) {
  // The boxes go with the links, so no link can be clicked until the next mesh has given the new
  // ones theirs.
  m_HrefInfos.clear();
  std::string output;
  size_t taken = 0;
  int vertex = 0;
  while (const auto link = LinkTag::Find(text, taken)) {
    const std::string_view before = std::string_view(text).substr(taken, link->begin - taken);
    // In "go <a href=x>on</a>" two letters come before the link, as blanks have no vertices: first
    // is 8, vertex becomes 16, and the link has vertices 8 to 15.
    const int first = vertex + CountVertices(before);
    vertex = first + CountVertices(link->shown);
    m_HrefInfos.push_back({first, vertex - 1, std::string(link->href), {}});
    output += Format("{0}<color={1}>{2}</color>", before, GetLinkColor(), link->shown);
    taken = link->end;
  }
  // Adds what follows the last link, or the whole text if there was none.
  return output.append(text, taken);
}

std::string LinkedText::ReplaceRichText(const std::string& str) const {
  return GetVisibleText(str, Markup::Basic);
}

// Counts UTF-16 units, so a character beyond the first 65536 counts as two and takes eight
// vertices.
int LinkedText::CountVertices(std::string_view text) const {
  return kVerticesPerCharacter * static_cast<int>(Utf16Length(ReplaceRichText(std::string(text))));
}

std::vector<LinkedText::Quad> LinkedText::ListQuads() const {
  std::vector<Quad> quads;
  const std::string output = m_OutputText;  // a script may set another meanwhile
  const std::string_view text = output;
  size_t counted = 0;
  int vertex = 0;
  for (auto quad = QuadTag::Find(text, 0); quad; quad = QuadTag::Find(text, quad->end)) {
    vertex += CountVertices(text.substr(counted, quad->begin - counted));
    // Goes on from the start of the quad, not its end, so that the next count includes it as one
    // character. In "a", quad, " b", quad the first ends at vertex 4 + 3 = 7, the second at 4 + 8
    // + 3 = 15.
    counted = quad->begin;
    quads.push_back({std::string(quad->name), quad->size, vertex + kVerticesPerCharacter - 1});
  }
  return quads;
}

// A link added this way has no boxes, and so can't be clicked, until the next mesh is built.
void LinkedText::AddLink(const std::string& name, int startIndex, int endIndex) {
  m_HrefInfos.push_back({startIndex, endIndex, name, {}});
}

void LinkedText::ClearLink() {
  m_HrefInfos.clear();
}

// Hands out the list itself, so its holder sees later updates.
SharedRef<std::vector<int>> LinkedText::GetImageVertex() const {
  return m_ImagesVertexIndex;
}

void LinkedText::UpdateImageVertex(const std::vector<int>& list) {
  *m_ImagesVertexIndex = list;
}

void LinkedText::Adopt(const UIImage& image) const {
  image.GetSceneObject()->SetLayer(GetSceneObject()->GetLayer());
  Transform& place = *image.GetTransform();
  place.SetParent(GetTransform(), false);
  place.SetLocalPosition(Vector3(0));
  place.SetLocalRotation({1, 0, 0, 0});
  place.SetLocalScale(Vector3(1));
}

const std::string& LinkedText::GetLaidOutText() {
  if (GetHooks().set) return text_;
  // SetVerticesDirty skips the update for an inactive text, so it is made up for here; otherwise
  // an earlier text would be measured.
  if (!IsActiveAndEnabled()) UpdateQuadImage();
  return m_OutputText;
}

void LinkedText::OnPopulateMesh(const SharedMesh& toFill) {
  // Must run first, as the boxes and the corners of the quads come from this layout. The script's
  // hook runs last and gets the finished mesh.
  scenix::UIText::OnPopulateMesh(toFill);
  for (HrefInfo& link : m_HrefInfos) {
    link.boxes = GetGenerator().FindBoxes(link.startIndex, link.endIndex);
  }
  CoverQuads(*toFill);
  FinishMesh(toFill);
  if (const PopulateHook& hook = GetHooks().populate) hook(this, text_, toFill);
}

void LinkedText::CoverQuads(UIMesh& mesh) const {
  // The lists can differ in length, since scripts may change either one.
  for (size_t i = 0; i < m_ImagesVertexIndex->size() && i < m_ImagesPool.size(); ++i) {
    const int last = (*m_ImagesVertexIndex)[i];
    const Ref<UIImage> image = m_ImagesPool[i];
    // A quad whose vertices are not in the mesh leaves its image where it was.
    if (!image || last < 3 || last >= mesh.GetVertexCount()) continue;
    const std::span<UIVertex> corners = mesh.GetVertices().subspan(last - 3, 4);
    const Vector2 size = image->GetRectangle()->GetSizeDelta();
    image->GetSceneObject()->SetLayer(GetSceneObject()->GetLayer());
    // Half the image's size is added to the lower left corner, which puts its position at the
    // middle of the area.
    image->GetTransform()->SetLocalPosition(corners[3].position + Vector3(size / 2.0f, 0));
    // With all corners on one point the quad paints nothing, yet its vertices still count, so
    // later numbers hold.
    for (UIVertex& corner : corners) corner.position = corners[0].position;
  }
}

void LinkedText::OnPointerClick(const PointerData& eventData) {
  const auto link = std::ranges::find_if(
      m_HrefInfos, [&](const HrefInfo& each) { return IsClickIn(each.boxes, *this, *eventData); });
  if (link != m_HrefInfos.end()) Raise(m_OnHrefClick, link->name);
}

namespace {
const auto kLinkedText = Register<LinkedText, scenix::UIText>()
                             .Property<&LinkedText::GetText, &LinkedText::SetText>("text")
                             .Field<&LinkedText::_text>("rawText")
                             .Alias("_text")
                             .Field<&LinkedText::m_ImagesPool>()
                             .Field<&LinkedText::m_OnHrefClick>()
                             .Stored()
                             .Field<&LinkedText::m_OnHrefClick>("onHrefClick")
                             .Stored()
                             .Method<&LinkedText::SetVerticesDirty>()
                             .Method<&LinkedText::GetOutputText>()
                             .Method<&LinkedText::ReplaceRichText>()
                             .Method<&LinkedText::AddLink>()
                             .Method<&LinkedText::ClearLink>()
                             .Method<&LinkedText::GetImageVertex>()
                             .Method<&LinkedText::UpdateImageVertex>()
                             .Method<&LinkedText::OnPopulateMesh>()
                             .Method<&LinkedText::OnPointerClick>();
}  // namespace

}  // namespace Druv::UI
