/*
 * Keeps interface labels at the screen places of scene objects. The free function SyncPosUI places
 * one label once; the component stores such calls under ids and repeats them in LateUpdate. The
 * function's result steers the list: false drops the follower, true keeps it even if the label
 * wasn't moved.
 */
#include "ui/motion/pos_a_syn.h"

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "platform/utility/utility.h"

namespace Druv::Script {

using scenix::Camera;
using scenix::Ref;
using scenix::Transform;
using scenix::UICanvas;
using scenix::UIRectangle;
using scenix::Vector2;

bool SyncPosUI(Ref<Transform> go, Ref<Camera> goCam, Ref<UICanvas> cv, Ref<UIRectangle> tT,
               const Vector2& offset) {
  if (!go || !goCam || !tT) return false;
  // An inactive object may come back, so its follower is kept and the label stays where it was.
  if (!go->GetSceneObject()->IsActiveInHierarchy()) return true;
  const Ref<UIRectangle> parent = tT->GetParent();
  if (!parent) return true;
  const Vector2 seen = goCam->WorldToScreen(go->GetPosition());
  if (const auto local = parent->ScreenToLocal(seen, cv ? cv->GetCamera() : nullptr)) {
    tT->SetAnchoredPosition(*local + offset);
  }
  return true;
}

int32_t PosASyn::SyncPosUI(Ref<Transform> go, Ref<Camera> goCam, Ref<UICanvas> cv,
                           Ref<UIRectangle> tT, const Vector2& offset) {
  // The closure copies its arguments, `offset` too, as it outlives this call. The namespace is
  // needed because the method hides the function of the same name.
  updates.push_back({++lastId_, [=] { return Script::SyncPosUI(go, goCam, cv, tT, offset); }});
  return lastId_;
}

void PosASyn::RemoveId(int32_t id) {
  std::erase_if(updates, [id](const Follower& follower) { return follower.id == id; });
}

// A further component only logs the warning; its own followers still run.
void PosASyn::Awake() {
  if (instance)
    scenix::Log::Warning("More than one PosAsyn:{0}:{1}", GetName(), instance->GetName());
  else
    instance = this;
}

void PosASyn::LateUpdate() {
  // Goes backwards, so that removing the current follower doesn't shift those still to come.
  for (size_t i = updates.size(); i-- > 0;) {
    if (i >= updates.size()) continue;  // a script that stands in for SyncPosUI has removed some
    // Taken before the call, which may change the list, so the removal goes by id and not by
    // index.
    const int32_t id = updates[i].id;
    if (!updates[i].follow()) RemoveId(id);
  }
}

namespace {
const auto kPosASyn = scenix::Register<PosASyn, scenix::Component>()
                          .Field<&PosASyn::instance>()
                          .Method<&PosASyn::SyncPosUI>(Vector2(0))
                          .Method<&PosASyn::RemoveId>();
// Makes the function callable and replaceable for scripts under `Utility`.
const auto kUtility = scenix::Extend<Utility>().Method<&SyncPosUI>();
}  // namespace

}  // namespace Druv::Script
