/*
 * Gives an element sorting, raycasting, layout and scrolling settings for its canvas. The
 * path-taking functions first resolve the element and path to one place, then work on the
 * components of the scene object there. Two of them add what is missing, while the enabling one
 * changes only what is present. The last two take the component itself instead of a path. The
 * static registration at the end runs at load time and offers the functions to scripts.
 */
#include <algorithm>

#include "engine/base/log.h"
#include "engine/draw/sorting.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"
#include "engine/ui/layout/layout_group.h"
#include "engine/ui/widgets/scroll_view.h"
#include "ui/pointer/g_raycaster.h"
#include "ui/util/ui_util.h"

namespace Common_Util {

using namespace scenix;

namespace {

template <class T>
T& GetOrAdd(const Transform& place) {
  const Ref<T> present = place.GetSceneObject()->GetComponent<T>();
  return present ? *present : *place.GetSceneObject()->AddComponent<T>();
}

}  // namespace

void UIUtil::SetCanvasLayerAndSortGroup(Element obj, int canvasOrder, int groupOrder, Path path) {
  const Place place = ResolveBoth(obj, path, "SetCanvasLayerAndSortGroup obj null",
                                  "SetCanvasLayerAndSortGroup Get tf null");
  if (!place) return;
  // Both components end up on the same scene object, so a bare element gains a canvas and a
  // sorting group from this call.
  UICanvas& canvas = GetOrAdd<UICanvas>(*place);
  canvas.overrideSorting = true;
  canvas.sortingOrder = canvasOrder;
  GetOrAdd<SortingGroup>(*place).sortingOrder = groupOrder;
}

void UIUtil::GetOrAddDruvGraphicRaycaster(Element obj, Path path) {
  const Place place = ResolveBoth(obj, path, "GetOrAddDruvGraphicRaycaster obj null",
                                  "GetOrAddDruvGraphicRaycaster Get tf null");
  if (!place) return;
  // The canvas has to exist before the raycaster, which keeps a pointer to it.
  const UICanvas& canvas = GetOrAdd<UICanvas>(*place);
  GetOrAdd<Druv::UI::GRaycaster>(*place).m_Canvas = &canvas;
}

void UIUtil::SetEnableCanvasAndSortingGroup(Element obj, bool enabled, Path path) {
  const Place place = ResolveBoth(obj, path, "SetEnableCanvasAndSortingGroup obj null",
                                  "SetEnableCanvasAndSortingGroup Get tf null");
  // No early return is needed, as ComponentAt gives null for an absent place. A missing canvas or
  // group is skipped without a report.
  if (const auto canvas = ComponentAt<UICanvas>(place)) canvas->SetEnabled(enabled);
  if (const auto group = ComponentAt<SortingGroup>(place)) group->SetEnabled(enabled);
}

void UIUtil::SetHorizontalLayoutToLeft(const Ref<UILayoutGroup>& hLayoutGroup) {
  if (!hLayoutGroup) return Log::Error("SetHorizontalLayoutToLeft hLayoutGroup null");
  const auto view = hLayoutGroup->GetSceneObject()->GetComponentInParent<UIScrollView>();
  if (!view) return Log::Error("SetHorizontalLayoutToLeft view null");
  const Ref<UIRectangle> row = hLayoutGroup->GetRectangle();
  UILayout::RebuildNow(row);
  // Half of what the row has over the view. A row of 500 in a view of 300 is placed at x = 100;
  // one of 200 would give -50 and is held at 0. The rebuild comes first so that the width read
  // here is up to date.
  const float overhang = (row->GetSizeDelta().x - view->GetRectangle()->GetSizeDelta().x) * 0.5f;
  row->SetAnchoredPosition({std::max(overhang, 0.0f), row->GetAnchoredPosition().y});
}

void UIUtil::SetScrollRectVelocity(Element scrollRect, float x, float y) {
  if (!Check(scrollRect, "SetScrollRectVelocity scrollRect null")) return;
  // Only the scroll view component itself passes this cast; its scene object is reported by name.
  auto* view = dynamic_cast<UIScrollView*>(scrollRect.Get());
  if (Check(view, "SetScrollRectVelocity scroll null", scrollRect->GetName()))
    view->velocity = {x, y};
}

namespace {
const auto kUIUtilCanvas = Extend<UIUtil>()
                               .Method<&UIUtil::SetCanvasLayerAndSortGroup>(UIUtil::kItself)
                               .Method<&UIUtil::GetOrAddDruvGraphicRaycaster>(UIUtil::kItself)
                               .Method<&UIUtil::SetEnableCanvasAndSortingGroup>(UIUtil::kItself)
                               .Method<&UIUtil::SetHorizontalLayoutToLeft>()
                               .Method<&UIUtil::SetScrollRectVelocity>();
}  // namespace

}  // namespace Common_Util
