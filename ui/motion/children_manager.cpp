/*
 * Keeps a list of child objects beside the scene's own hierarchy, and switches a frame and pages
 * by it. Add, Remove and Clear change the list first and then call Show or Hide, which read its
 * new size. ShowPage works from the order of adding and isn't repeated by later changes.
 */
#include "ui/motion/children_manager.h"

#include <algorithm>

#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Script {

void ChildrenManager::Add(scenix::Ref<scenix::Transform> child) {
  child->SetParent(GetTransform(), false);
  m_ChildrenList.push_back(child);
  Show();
}

void ChildrenManager::Remove(scenix::Ref<scenix::Transform> child) {
  child->SetParent(nullptr);
  // An object that isn't listed is still detached; the check is needed because erasing end() is
  // undefined.
  const auto entry = std::ranges::find(m_ChildrenList, child);
  if (entry != m_ChildrenList.end()) m_ChildrenList.erase(entry);
  Hide();
}

void ChildrenManager::Clear() {
  m_ChildrenList.clear();
  Hide();
}

void ChildrenManager::Show() {
  // Show and Hide each test the size themselves, so a call at the wrong size changes nothing.
  if (parentTrans && autoHide && m_ChildrenList.size() > 1)
    parentTrans->GetSceneObject()->SetActive(true);
}

void ChildrenManager::Hide() {
  if (parentTrans && autoHide && m_ChildrenList.size() < 2)
    parentTrans->GetSceneObject()->SetActive(false);
}

void ChildrenManager::ShowPage(int32_t page) {
  for (int32_t i = 0; i < std::ssize(m_ChildrenList); ++i) {
    // With 9 to a page, indexes 0 to 8 are on page 1 and 9 begins page 2. A page past the last one
    // hides all.
    const int32_t itsPage = PageItemCount == 0 ? 1 : i / PageItemCount + 1;
    m_ChildrenList[static_cast<size_t>(i)]->GetSceneObject()->SetActive(itsPage == page);
  }
}

void ChildrenManager::Awake() {
  Hide();
}

namespace {
using Self = ChildrenManager;
const auto kManager = scenix::Register<Self, scenix::Component>()
                          .Field<&Self::parentTrans>()
                          .Field<&Self::autoHide>()
                          .Field<&Self::PageItemCount>()
                          .Method<&Self::Add>()
                          .Method<&Self::Remove>()
                          .Method<&Self::Clear>()
                          .Method<&Self::Show>()
                          .Method<&Self::Hide>()
                          .Method<&Self::ShowPage>();
}  // namespace

}  // namespace Druv::Script
