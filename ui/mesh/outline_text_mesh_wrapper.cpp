#include "ui/mesh/outline_text_mesh_wrapper.h"

#include <utility>

#include "core/util/thai_font_utility.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Render {

using Self = OutlineTextMeshWrapper;
using scenix::TextMesh;

TextMesh& Self::First() const {
  if (m_AllTextMesh.empty())
    throw scenix::NullReference("\"" + GetName() + "\" has no text to outline");
  return *m_AllTextMesh.front();
}

std::string Self::GetText() const {
  const std::string text = First().text;
  return outlineTextMeshWrapperGetHandle ? outlineTextMeshWrapperGetHandle(this, text) : text;
}

void Self::SetText(const std::string& text) {
  if (outlineTextMeshWrapperSetHandle) return outlineTextMeshWrapperSetHandle(this, text);
  const std::string adjusted = Common::ThaiFontUtility::Adjust(text);
  for (const auto& mesh : m_AllTextMesh) mesh->text = adjusted;
}

scenix::Color Self::GetColor() const {
  return First().color;
}

void Self::SetColor(const scenix::Color& color) {
  First().color = color;
}

void Self::SetOutlineColor(const scenix::Color& color) {
  m_OutlineColor = color;
  OnValidate();
}

void Self::OnValidate() {
  for (size_t i = 1; i < m_AllTextMesh.size(); ++i) {
    SetTransformOffset(m_AllTextMesh[i]->GetTransform(), static_cast<int32_t>(i - 1));
    m_AllTextMesh[i]->color = m_OutlineColor;
  }
}

void Self::SetTransformOffset(scenix::Ref<scenix::Transform> transform, int32_t index) const {
  constexpr float kBehind = 0.001f;
  const auto side = [&](int bit) { return (index & bit) != 0 ? m_ChildOffset : -m_ChildOffset; };
  transform->SetLocalPosition({side(1), side(2), kBehind});
}

void Self::ReaddMesh(const Meshes& meshSet) {
  const auto own = GetSceneObject()->GetComponent<TextMesh>();
  Meshes all = {own};
  for (const auto& mesh : meshSet) {
    if (mesh->GetName().starts_with(PREFIX)) all.push_back(mesh);
  }
  for (size_t i = 1; i < meshSet.size(); ++i) meshSet[i]->sortingOrder = own->sortingOrder - 1;
  m_AllTextMesh = std::move(all);
}

void Self::Awake() {
  if (m_AllTextMesh.empty()) ReaddMesh(GetSceneObject()->GetComponentsInChildren<TextMesh>());
}

namespace {
const auto kWrapper = scenix::Register<Self, scenix::Component>()
                          .Constant<&Self::TIMES>()
                          .Constant<&Self::PREFIX>()
                          .Constant<&Self::FMT>()
                          .Field<&Self::outlineTextMeshWrapperGetHandle>()
                          .Field<&Self::outlineTextMeshWrapperSetHandle>()
                          .Field<&Self::m_OutlineColor>()
                          .Field<&Self::m_ChildOffset>()
                          .Field<&Self::m_AllTextMesh>()
                          .Property<&Self::GetText, &Self::SetText>("text")
                          .Property<&Self::GetColor, &Self::SetColor>("color")
                          .Property<&Self::GetOutlineColor, &Self::SetOutlineColor>("outlineColor")
                          .Method<&Self::OnValidate>()
                          .Method<&Self::SetTransformOffset>()
                          .Method<&Self::ReaddMesh>();
}

}  // namespace Druv::Render
