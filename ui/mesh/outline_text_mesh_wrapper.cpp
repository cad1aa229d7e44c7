/*
 * Keeps a text and its outline copies in step through one list, m_AllTextMesh, whose front is the
 * text itself. Awake fills an empty list from the object's children by way of ReaddMesh. Writing
 * the text reaches the whole list, while the colour is read and written at the front alone, and
 * OnValidate colours and places what follows it. Static handles, where set, come between callers
 * and the text.
 */
#include "ui/mesh/outline_text_mesh_wrapper.h"

#include <utility>

#include "core/util/thai_font_utility.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Render {

using Wrapper = OutlineTextMeshWrapper;
using scenix::TextMesh;

// Throws on an empty list, so the getters and SetColor need ReaddMesh or Awake to have run;
// SetText and OnValidate simply find nothing to do.
TextMesh& Wrapper::First() const {
  if (m_AllTextMesh.empty())
    throw scenix::NullReference("\"" + GetName() + "\" has no text to outline");
  return *m_AllTextMesh.front();
}

std::string Wrapper::GetText() const {
  const std::string text = First().text;
  return outlineTextMeshWrapperGetHandle ? outlineTextMeshWrapperGetHandle(this, text) : text;
}

void Wrapper::SetText(const std::string& text) {
  // The handle gets the text as given, before the Thai adjustment, and no mesh is touched here
  // afterwards.
  if (outlineTextMeshWrapperSetHandle) return outlineTextMeshWrapperSetHandle(this, text);
  const std::string adjusted = Common::ThaiFontUtility::Adjust(text).value_or("");
  for (const auto& mesh : m_AllTextMesh) mesh->text = adjusted;
}

scenix::Color Wrapper::GetColor() const {
  return First().color;
}

void Wrapper::SetColor(const scenix::Color& color) {
  First().color = color;
}

void Wrapper::SetOutlineColor(const scenix::Color& color) {
  m_OutlineColor = color;
  OnValidate();
}

void Wrapper::OnValidate() {
  // Starts at 1 to leave the text itself alone; i - 1 then counts the copies from 0, as
  // SetTransformOffset expects.
  for (size_t i = 1; i < m_AllTextMesh.size(); ++i) {
    const auto text = m_AllTextMesh[i];
    text->color = m_OutlineColor;
    SetTransformOffset(text->GetTransform(), static_cast<int32_t>(i - 1));
  }
}

void Wrapper::SetTransformOffset(scenix::Ref<scenix::Transform> transform, int32_t index) const {
  constexpr float kBehind = 0.001f;
  // Bit 1 of the index picks the side in x and bit 2 that in y. Index 2 gives (-0.01, 0.01) with
  // the default offset, the upper left.
  const auto side = [&](int bit) { return (index & bit) != 0 ? m_ChildOffset : -m_ChildOffset; };
  transform->SetLocalPosition({side(1), side(2), kBehind});
}

void Wrapper::ReaddMesh(const Meshes& meshSet) {
  const auto own = GetSceneObject()->GetComponent<TextMesh>();
  // Gathered in a local list and moved over last, so that meshSet may be m_AllTextMesh itself.
  Meshes all = {own};
  for (const auto& mesh : meshSet) {
    if (mesh->GetName().starts_with(PREFIX)) all.push_back(mesh);
  }
  for (size_t i = 1; i < meshSet.size(); ++i) meshSet[i]->sortingOrder = own->sortingOrder - 1;
  m_AllTextMesh = std::move(all);
}

void Wrapper::Awake() {
  if (m_AllTextMesh.empty()) ReaddMesh(GetSceneObject()->GetComponentsInChildren<TextMesh>());
}

namespace {
const auto kWrapper =
    scenix::Register<Wrapper, scenix::Component>()
        .Constant<&Wrapper::TIMES>()
        .Constant<&Wrapper::PREFIX>()
        .Constant<&Wrapper::FMT>()
        .Field<&Wrapper::outlineTextMeshWrapperGetHandle>()
        .Field<&Wrapper::outlineTextMeshWrapperSetHandle>()
        .Field<&Wrapper::m_OutlineColor>()
        .Field<&Wrapper::m_ChildOffset>()
        .Field<&Wrapper::m_AllTextMesh>()
        .Property<&Wrapper::GetText, &Wrapper::SetText>("text")
        .Property<&Wrapper::GetColor, &Wrapper::SetColor>("color")
        .Property<&Wrapper::GetOutlineColor, &Wrapper::SetOutlineColor>("outlineColor")
        .Method<&Wrapper::OnValidate>()
        .Method<&Wrapper::SetTransformOffset>()
        .Method<&Wrapper::ReaddMesh>();
}

}  // namespace Druv::Render
