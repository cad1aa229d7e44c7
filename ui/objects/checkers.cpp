/*
 * Watches the scene every frame and switches cameras when a condition changes. One component
 * counts active children and raises an event as the count crosses its limit; a small handler turns
 * that event into a camera object's active state. Another waits for a scene that replaces the
 * others, then keeps a substitute camera active for as long as no active main camera is found.
 */
#include "ui/objects/checkers.h"

#include "engine/draw/render_pipeline.h"
#include "engine/object/register.h"

namespace Druv::UI {

using namespace scenix;

void ChildCountChecker::Start() {
  m_PreChildCount = static_cast<int>(GetTransform()->GetChildCount());
}

void ChildCountChecker::LateUpdate() {
  const Transform& own = *GetTransform();
  int count = 0;
  // Counting ends one past the limit, since only the crossing matters: with a limit of 1 and five
  // active children it stops at 2.
  for (size_t i = 0; i < own.GetChildCount() && count <= m_ChildCheckCount; ++i) {
    if (own.GetChild(i)->GetSceneObject()->IsActiveSelf()) ++count;
  }
  const bool hasExtra = count > m_ChildCheckCount;
  // Both sides of the limit are compared, not the counts. With a limit of 1, one active and one
  // inactive child, Start stored 2 and the count is 1, so the first frame already reports false.
  if (hasExtra == (m_PreChildCount > m_ChildCheckCount)) return;
  m_PreChildCount = count;
  Raise(m_OnHasExtraChild, hasExtra);
}

void CanvasWithMeshChecker::OnHasExtraChild(bool hasChild) {
  m_UICameraGameObject->SetActive(hasChild);
}

void BackGroundCameraChecker::Start() {
  m_SolidCameraAcitve = true;
  m_bURP = RenderPipeline::isActive;
  // The main camera goes by its tag, so the substitute loses its own and can't be found as the
  // main one.
  if (m_bURP)
    m_SolidCamera->GetSceneObject()->SetActive(false);
  else
    m_SolidCamera->GetSceneObject()->SetTag("Untagged");
  // The delegate is kept because the same one is needed to remove the listener.
  m_activeChanged =
      Bind<&BackGroundCameraChecker::OnSceneLoaded>(Ref<BackGroundCameraChecker>(this));
  Scenes::SceneLoaded().Add(m_activeChanged);
}

void BackGroundCameraChecker::OnSceneLoaded(const std::string&, SceneMode mode) {
  // A scene that is added to the others doesn't count; the listener goes on waiting.
  if (mode != SceneMode::Single) return;
  m_bStart = true;
  Scenes::SceneLoaded().Remove(m_activeChanged);
}

void BackGroundCameraChecker::Update() {
  if (m_bURP || !m_bStart) return;
  if (!m_MainCamera) m_MainCamera = Camera::GetMain();
  const bool isNeeded = !m_MainCamera || !m_MainCamera->GetSceneObject()->IsActiveInHierarchy();
  if (std::exchange(m_SolidCameraAcitve, isNeeded) != isNeeded) {
    m_SolidCamera->GetSceneObject()->SetActive(isNeeded);
  }
}

void BackGroundCameraChecker::OnDestroy() {
  Scenes::SceneLoaded().Remove(m_activeChanged);
}

namespace {
const auto kChildCountChecker = Register<ChildCountChecker, Component>()
                                    .Field<&ChildCountChecker::m_OnHasExtraChild>()
                                    .Stored()
                                    .Field<&ChildCountChecker::m_PreChildCount>()
                                    .Field<&ChildCountChecker::m_ChildCheckCount>();
const auto kCanvasWithMeshChecker = Register<CanvasWithMeshChecker, Component>()
                                        .Field<&CanvasWithMeshChecker::m_UICameraGameObject>()
                                        .Method<&CanvasWithMeshChecker::OnHasExtraChild>();
const auto kBackGroundCameraChecker = Register<BackGroundCameraChecker, Component>()
                                          .Field<&BackGroundCameraChecker::m_SolidCamera>()
                                          .Field<&BackGroundCameraChecker::m_MainCamera>()
                                          .Field<&BackGroundCameraChecker::m_SolidCameraAcitve>()
                                          .NotStored()
                                          .Field<&BackGroundCameraChecker::m_bStart>()
                                          .NotStored()
                                          .Field<&BackGroundCameraChecker::m_bURP>()
                                          .NotStored();
}  // namespace

}  // namespace Druv::UI
