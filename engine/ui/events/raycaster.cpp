/*
 * Finds what lies under a point of the screen and orders it from front to back. Raycasters join a
 * shared list while enabled; RaycastAll walks it, lets them append their hits, drops those whose
 * object or module is gone, and sorts the rest by FrontOf. A graphic raycaster tests its canvas's
 * graphics against the point and turns those that pass into results with a distance and sorting
 * values. The registrations at the end cover the results, events, handlers and raycasters.
 */
#include "engine/ui/events/raycaster.h"

#include <algorithm>
#include <limits>
#include <tuple>

#include "engine/base/guard.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/draw/sorting.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphics/graphic.h"

namespace scenix {

namespace {

std::vector<Ref<UIRaycaster>> raycasters;

// The greater is in front.
auto FrontOf(const RaycastResult& hit) {
  // The module is read unchecked, so RaycastAll has to drop dead hits before it sorts.
  UIRaycaster& module = *hit.module;
  const Ref<Camera> camera = module.GetEventCamera();
  // The first value that differs decides. A hit without a camera takes infinity and so comes
  // before those with one. Distance and index are negated because the smaller wins: distances 3
  // and 5 become -3 and -5, and -3 is greater.
  return std::tuple(camera ? camera->depth : std::numeric_limits<float>::infinity(),
                    module.GetSortOrderPriority(), module.GetRenderOrderPriority(),
                    hit.sortingLayer, hit.sortingOrder, hit.depth, -hit.distance, -hit.index);
}

// The edges count as inside. Without a camera the whole screen is the range: on one of 200 by 100,
// the point (50, 150) becomes (0.25, 1.5) and is out.
bool IsInView(const Vector2& point, const Ref<Camera>& camera) {
  const Vector2 screen = Screen::GetSize();
  const Vector2 part = camera ? Vector2(camera->ScreenToViewport({point, 0})) : point / screen;
  return part.x >= 0 && part.x <= 1 && part.y >= 0 && part.y <= 1;
}

bool IsHit(const UIGraphic& graphic, const Vector2& point, const Ref<Camera>& camera) {
  if (graphic.GetDepth() == -1 || !graphic.raycastTarget) return false;
  if (!graphic.GetRectangle()->ContainsScreenPoint(point, camera, graphic.raycastPadding)) {
    return false;
  }
  // The graphic's own position stands for all of it, so a tilted one is judged by that point's
  // depth alone.
  if (camera && camera->WorldToScreen(graphic.GetTransform()->GetPosition()).z > camera->farClip) {
    return false;
  }
  return !graphic.IsCulled() && graphic.AcceptsHit(point, camera);
}

}  // namespace

void UIRaycaster::RaycastAll(const PointerData& event, std::vector<RaycastResult>& results) {
  results.clear();
  // An index stays usable when the list grows or shrinks during the loop, where an iterator would
  // not.
  for (size_t i = 0; i < raycasters.size(); ++i) {  // a filter may switch raycasters
    UIRaycaster& raycaster = *raycasters[i];
    // An error in one raycaster leaves the hits of the others.
    Guard([&] { raycaster.Raycast(event, results); }, &raycaster);
  }
  std::erase_if(results, [](const RaycastResult& hit) { return !hit.module || !hit.sceneObject; });
  // The sort may reorder equal items, so the index in FrontOf is what keeps ties in the order of
  // finding.
  std::ranges::sort(results, std::greater(), &FrontOf);
}

void UIRaycaster::OnEnable() {
  raycasters.emplace_back(this);
}

void UIRaycaster::OnDisable() {
  std::erase(raycasters, Ref<UIRaycaster>(this));
}

void UIGraphicRaycaster::FindHits(const Ref<Camera>& camera, const Vector2& point,
                                  const std::vector<Ref<UIGraphic>>& graphics,
                                  std::vector<Ref<UIGraphic>>& hits) {
  // Hits that the caller already had keep their place; only the new ones are sorted.
  const size_t first = hits.size();
  for (size_t i = 0; i < graphics.size(); ++i) {
    const Ref<UIGraphic> graphic = graphics[i];
    if (graphic && IsHit(*graphic, point, camera)) hits.push_back(graphic);
  }
  std::ranges::sort(hits.begin() + first, hits.end(), std::greater(),
                    [](const Ref<UIGraphic>& hit) { return hit->GetDepth(); });
}

void UIGraphicRaycaster::Raycast(const PointerData& event, std::vector<RaycastResult>& results) {
  const Ref<UICanvas> canvas = GetCanvas();
  if (!canvas || canvas->GetGraphics().empty()) return;
  const Ref<Camera> camera = GetEventCamera();
  const Vector2 point = event->position;
  // The pointer is on the phone's one display.
  if ((!camera && canvas->targetDisplay != 0) || !IsInView(point, camera)) return;

  // An overlay has no real ray: with origin and direction zero, its hits get distance 0 and a
  // world position of zero.
  const Ray ray = camera ? camera->ScreenToRay(point) : Ray{Vector3(0), Vector3(0)};
  const Vector3 view = camera ? camera->GetTransform()->GetForward() : Vector3(0, 0, 1);
  const UICanvas& sorting = *canvas->GetSortingCanvas();
  hits_.clear();
  FindHits(camera, point, canvas->GetGraphics(), hits_);
  for (const Ref<UIGraphic>& graphic : hits_) {
    const Transform& place = *graphic->GetTransform();
    const Vector3 forward = place.GetForward();
    // A graphic seen edge-on gives 0 and is dropped like one that faces away.
    if (ignoreReversedGraphics && !(glm::dot(view, forward) > 0)) continue;
    // How far along the ray the graphic's plane lies. From z -10 looking along +z at an unturned
    // graphic at z 5, it is 15 / 1, so the world position has z 5.
    const float distance = camera ? glm::dot(forward, place.GetPosition() - ray.origin) /
                                        glm::dot(forward, ray.direction)
                                  : 0;
    // A negative distance is behind the ray's start. A ray parallel to the plane divides by zero,
    // and the negated test also drops the NaN that 0 / 0 gives.
    if (!(distance >= 0 && distance < std::numeric_limits<float>::max())) continue;
    // The index counts on across raycasters, as they share the results: after two hits of one, the
    // next begins at 2.
    results.push_back({.sceneObject = graphic->GetSceneObject(),
                       .module = this,
                       .distance = distance,
                       .index = static_cast<int>(results.size()),
                       .depth = graphic->GetDepth(),
                       .sortingLayer = SortingLayers::IdOf(sorting.sortingLayerName),
                       .sortingOrder = sorting.sortingOrder,
                       .worldPosition = ray.origin + ray.direction * distance,
                       .worldNormal = -forward,
                       .screenPosition = point});
  }
}

Ref<UICanvas> UIGraphicRaycaster::GetCanvas() {
  return GetSceneObject()->GetComponent<UICanvas>();
}

Ref<Camera> UIGraphicRaycaster::GetEventCamera() {
  const Ref<UICanvas> canvas = GetCanvas();
  return canvas ? canvas->GetEventCamera() : nullptr;
}

// Only overlays rank by their order here. Other canvases share INT_MIN, which leaves them to the
// later values in FrontOf.
int UIGraphicRaycaster::GetSortOrderPriority() {
  const Ref<UICanvas> canvas = GetCanvas();
  return canvas && canvas->GetMode() == CanvasMode::Overlay
             ? canvas->GetSortingCanvas()->sortingOrder
             : UIRaycaster::GetSortOrderPriority();
}

// Overlay canvases under one root tie here, so sorting layer and order come next.
int UIGraphicRaycaster::GetRenderOrderPriority() {
  const Ref<UICanvas> canvas = GetCanvas();
  return canvas && canvas->GetMode() == CanvasMode::Overlay ? canvas->GetRoot()->GetRenderOrder()
                                                            : UIRaycaster::GetRenderOrderPriority();
}

// Stays with the canvas of the press while the finger moves elsewhere, whereas GetEnterCamera
// follows the current hit. Null when nothing was hit.
Ref<Camera> PointerEvent::GetPressCamera() const {
  return pressRaycast.module ? pressRaycast.module->GetEventCamera() : nullptr;
}

Ref<Camera> PointerEvent::GetEnterCamera() const {
  return currentRaycast.module ? currentRaycast.module->GetEventCamera() : nullptr;
}

namespace {

const auto kResult = Register<RaycastResult>()
                         .Field<&RaycastResult::sceneObject>()
                         .Field<&RaycastResult::module>()
                         .Field<&RaycastResult::distance>()
                         .Field<&RaycastResult::index>()
                         .Field<&RaycastResult::depth>()
                         .Field<&RaycastResult::sortingLayer>()
                         .Field<&RaycastResult::sortingOrder>()
                         .Field<&RaycastResult::worldPosition>()
                         .Field<&RaycastResult::worldNormal>()
                         .Field<&RaycastResult::screenPosition>()
                         .Field<&RaycastResult::displayIndex>();
const bool kButtons =
    RegisterEnum<PointerButton, PointerButton::Left, PointerButton::Right, PointerButton::Middle>();
const auto kEvent = Register<PointerEvent>()
                        .Field<&PointerEvent::pointerId>()
                        .Field<&PointerEvent::button>()
                        .Field<&PointerEvent::position>()
                        .Field<&PointerEvent::delta>()
                        .Field<&PointerEvent::pressPosition>()
                        .Field<&PointerEvent::scrollDelta>()
                        .Field<&PointerEvent::clickCount>()
                        .Field<&PointerEvent::dragging>()
                        .Field<&PointerEvent::currentRaycast>()
                        .Field<&PointerEvent::pressRaycast>()
                        .Field<&PointerEvent::pointerPress>()
                        .Field<&PointerEvent::pointerDrag>()
                        .Property<&PointerEvent::GetPressCamera>("pressCamera")
                        .Property<&PointerEvent::GetEnterCamera>("enterCamera");
// The array is there so that its initializers run, one for each handler class in pointer_event.h.
const bool kPointerHandlers[] = {
    Extend<EnterHandler>().Step<&EnterHandler::OnPointerEnter>(),
    Extend<ExitHandler>().Step<&ExitHandler::OnPointerExit>(),
    Extend<DownHandler>().Step<&DownHandler::OnPointerDown>(),
    Extend<UpHandler>().Step<&UpHandler::OnPointerUp>(),
    Extend<ClickHandler>().Step<&ClickHandler::OnPointerClick>(),
    Extend<PotentialDragHandler>().Step<&PotentialDragHandler::OnPotentialDrag>(),
    Extend<BeginDragHandler>().Step<&BeginDragHandler::OnBeginDrag>(),
    Extend<DragHandler>().Step<&DragHandler::OnDrag>(),
    Extend<EndDragHandler>().Step<&EndDragHandler::OnEndDrag>(),
    Extend<DropHandler>().Step<&DropHandler::OnDrop>(),
    Extend<ScrollHandler>().Step<&ScrollHandler::OnScroll>(),
    Extend<SelectHandler>().Step<&SelectHandler::OnSelect>(),
    Extend<DeselectHandler>().Step<&DeselectHandler::OnDeselect>(),
    Extend<UpdateSelectedHandler>().Step<&UpdateSelectedHandler::OnUpdateSelected>(),
    Extend<SubmitHandler>().Step<&SubmitHandler::OnSubmit>()};
// A pointer to a virtual method calls the override, so these entries serve derived raycasters too.
const auto kRaycaster = Register<UIRaycaster, Component>()
                            .Property<&UIRaycaster::GetEventCamera>("eventCamera")
                            .Property<&UIRaycaster::GetSortOrderPriority>("sortOrderPriority")
                            .Property<&UIRaycaster::GetRenderOrderPriority>("renderOrderPriority")
                            .Method<&UIRaycaster::RaycastAll>()
                            .Method<&UIRaycaster::Raycast>();
const auto kGraphicRaycaster = Register<UIGraphicRaycaster, UIRaycaster>()
                                   .Property<&UIGraphicRaycaster::GetCanvas>("canvas")
                                   .Field<&UIGraphicRaycaster::ignoreReversedGraphics>();

}  // namespace

}  // namespace scenix
