/*
 * Works out how far the user interface keeps a pointer from the map, and lists the scene objects
 * under it. FindUIBlocking goes by the selected object's canvas, name and parents, and without a
 * selection by the graphics under the pointer. UIUnderPointer casts afresh at each call and keeps
 * nothing, so an answer holds only for the pointer's position at that moment.
 */
#include "world/input/ui_blocking.h"

#include <algorithm>

#include "engine/device/input.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"
#include "engine/ui/events/event_system.h"
#include "engine/ui/graphics/graphic.h"
#include "world/input/input_handler.h"

namespace Druv::Script {

using scenix::Ref;
using scenix::SceneObject;
using scenix::UIEventSystem;

namespace {

constexpr std::string_view kBlocker = "BLOCK_UI_ONLY";
constexpr std::string_view kBlockerWithoutCollect = "BLOCK_UI_ONLY_WITHOUT_COLLECT";

// The background is told by its name, which is that of InputHandler's instance; without an
// instance no hit counts as background.
bool IsGraphicUnderPointer() {
  return std::ranges::any_of(UIUnderPointer(), [](const Ref<SceneObject>& hit) {
    const bool isBackground =
        InputHandler::Instance && hit->GetName() == InputHandler::Instance->GetName();
    return !isBackground && hit->GetComponent<scenix::UIGraphic>();
  });
}

// With a single hit, a plain blocker also passes where the hit is the "without collect" kind,
// whose name begins with its own. The reverse fails: that kind needs the longer name.
bool LetsThrough(const SceneObject& blocker) {
  const std::vector<Ref<SceneObject>> hits = UIUnderPointer();
  const bool isWithoutCollect = blocker.GetName() == kBlockerWithoutCollect;
  if (hits.size() == 1) {
    return hits[0]->GetName().starts_with(isWithoutCollect ? kBlockerWithoutCollect : kBlocker);
  }
  // The tutorial's button over one of the two pop-ups of the map.
  return isWithoutCollect && hits.size() == 3 && hits[0]->GetName() == "FTEButton" &&
         hits[1]->GetName() == kBlockerWithoutCollect &&
         (hits[2]->GetName() == "Cavox_PopUp_Res" || hits[2]->GetName() == "Cavox_PopUp_CDPopUp2");
}

// Climbs from the object itself to the root, so a panel's name covers whatever lies below it.
bool IsInside(Ref<SceneObject> object, const std::vector<std::string>& panels) {
  for (; object; object = object->GetParent()) {
    if (std::ranges::find(panels, object->GetName()) != panels.end()) return true;
  }
  return false;
}

}  // namespace

UIBlocking FindUIBlocking(const std::vector<std::string>& ignoredPanels) {
  const Ref<UIEventSystem> events = UIEventSystem::GetCurrent();
  if (!events) return {};
  const Ref<SceneObject> selected = events->GetSelected();
  if (!selected) {
    const bool isCovered = IsGraphicUnderPointer();
    return {.blocksMap = isCovered, .spoilsTap = isCovered};
  }
  if (!selected->GetComponentInParent<scenix::UICanvas>()) return {};
  // Comes before the ignored panels, so a blocker inside one of them is still judged by
  // LetsThrough. The prefix takes in both kinds.
  if (selected->GetName().starts_with(kBlocker)) return {.blocksMap = !LetsThrough(*selected)};
  const bool isIgnored = IsInside(selected, ignoredPanels);
  return {.blocksMap = !isIgnored, .spoilsTap = isIgnored};
}

std::vector<Ref<SceneObject>> UIUnderPointer() {
  std::vector<Ref<SceneObject>> objects;
  for (const auto& hit : UIEventSystem::RaycastAt(scenix::Input::GetPointerPosition())) {
    if (hit.sceneObject) objects.push_back(hit.sceneObject);
  }
  return objects;
}

bool EventListenerHepler::IsRayCastUI() {
  if (!UIEventSystem::IsPointerOverUI()) return false;
  // One hit without "InputBg" in its name is enough, even if it lies behind the background.
  return std::ranges::any_of(UIUnderPointer(), [](const Ref<SceneObject>& hit) {
    return hit->GetName().find("InputBg") == std::string::npos;
  });
}

namespace {
const auto kHelper =
    scenix::Register<EventListenerHepler>().Method<&EventListenerHepler::IsRayCastUI>();
}

}  // namespace Druv::Script
