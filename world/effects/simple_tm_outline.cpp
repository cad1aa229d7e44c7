/*
 * Fakes a text outline by drawing four recoloured copies of the text, each shifted towards another
 * corner. CreateOutline builds the copies and RefreshOutline gives them place, colour, sorting and
 * text; afterwards the copies follow the text only when ManualUpdateOutline is called. Awake has
 * to run first, since the other steps read the text mesh and sorting group that it looks up.
 * Entries of the copy list may be null, and the loops over it skip them.
 */
#include "world/effects/simple_tm_outline.h"

#include <utility>

#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace TextMeshUtil {

using scenix::Ref;
using scenix::SortingGroup;
using scenix::TextMesh;

namespace {
constexpr int kCloneCount = 4;
constexpr float kCloneDepth = 0.001f;
constexpr scenix::Vector3 kOutOfSight(-5000, 0, 0);
}  // namespace

void SimpleTMOutline::Awake() {
  textMesh_ = GetSceneObject()->GetComponent<TextMesh>();
  sortGroup_ = GetSceneObject()->GetComponent<SortingGroup>();
}

void SimpleTMOutline::OnEnable() {
  PlaceClones();
}

// The copies are objects of their own, so they are moved far away rather than switched off;
// OnEnable puts them back through PlaceClones.
void SimpleTMOutline::OnDisable() {
  for (const auto& clone : m_outlineClone) {
    if (clone) clone->GetTransform()->SetLocalPosition(kOutOfSight);
  }
}

// Compares with the text handed out last, so calling this often costs one string comparison while
// nothing changes.
void SimpleTMOutline::ManualUpdateOutline() {
  if (textMesh_->text == text_) return;
  text_ = textMesh_->text;
  for (const auto& clone : m_outlineClone) {
    if (clone) clone->text = text_;
  }
}

// Existing copies are kept, so a repeated call does not stack four more. To build them anew, call
// DestroyOutline first.
void SimpleTMOutline::CreateOutline() {
  if (!m_outlineClone.empty()) return;
  for (int i = 0; i < kCloneCount; ++i) m_outlineClone.push_back(CreateClone(i));
  RefreshOutline();
}

Ref<TextMesh> SimpleTMOutline::CreateClone(int index) const {
  const auto object = scenix::SceneObject::Create("outline_" + std::to_string(index));
  object->SetLayer(GetSceneObject()->GetLayer());
  object->GetTransform()->SetParent(GetTransform(), false);
  // The copy gets a sorting group only if the text has one; SortClones later relies on the same
  // distinction.
  if (sortGroup_) object->AddComponent<SortingGroup>()->sortingLayer = sortGroup_->sortingLayer;
  const auto clone = object->AddComponent<TextMesh>();
  // The cast assigns just the settings part of the text mesh, leaving the rest of the new
  // component as its own. RefreshOutline must come later, because it sets the outline's colour
  // over whatever the copy has.
  static_cast<scenix::TextMeshSettings&>(*clone) = *textMesh_;
  clone->sharedMaterials = textMesh_->sharedMaterials;
  return clone;
}

void SimpleTMOutline::RefreshOutline() {
  PlaceClones();
  SortClones();
  ManualUpdateOutline();
}

void SimpleTMOutline::DestroyOutline() {
  // Empties the list before the objects go, so no entry is left pointing at a destroyed copy and
  // CreateOutline can run again.
  for (const auto& clone : std::exchange(m_outlineClone, {})) {
    if (clone) DestroyImmediate(clone->GetSceneObject());
  }
}

void SimpleTMOutline::PlaceClones() {
  // Bit 0 of the index picks the side in x and bit 1 that in y. With a thickness of 0.01, index 0
  // lands at (-0.01, -0.01), 1 at (0.01, -0.01), 2 at (-0.01, 0.01) and 3 at (0.01, 0.01).
  const auto side = [&](size_t bit) { return bit != 0 ? m_outlineThickness : -m_outlineThickness; };
  for (size_t i = 0; i < m_outlineClone.size(); ++i) {
    const Ref<TextMesh> clone = m_outlineClone[i];
    if (!clone) continue;
    clone->GetTransform()->SetLocalPosition({side(i & 1), side(i & 2), kCloneDepth});
    clone->color = m_outlineColor;
  }
}

void SimpleTMOutline::SortClones() {
  for (const auto& clone : m_outlineClone) {
    if (!clone) continue;
    if (!sortGroup_) {
      // Without a group the copies sort one below the text itself: a text of order 5 has its
      // copies at 4.
      clone->sortingOrder = textMesh_->sortingOrder - 1;
    } else if (const auto group = clone->GetSceneObject()->GetComponent<SortingGroup>()) {
      group->sortingOrder = -1;  // inside the text's group
    }
  }
}

namespace {
const auto kOutline = scenix::Register<SimpleTMOutline, scenix::Component>()
                          .Field<&SimpleTMOutline::m_outlineClone>()
                          .Field<&SimpleTMOutline::m_outlineColor>()
                          .Field<&SimpleTMOutline::m_outlineThickness>()
                          .Method<&SimpleTMOutline::ManualUpdateOutline>()
                          .Method<&SimpleTMOutline::CreateOutline>()
                          .Method<&SimpleTMOutline::RefreshOutline>()
                          .Method<&SimpleTMOutline::DestroyOutline>();
}

}  // namespace TextMeshUtil
