/*
 * Answers whether the user interface lies under a pointer, either by asking the event system about
 * a finger or by casting a ray at a point, on the whole interface or on one canvas. IsOverUI and
 * IsOverUICanvas share one helper that chooses between the two ways. Point queries leave their
 * hits in results, where the next one replaces them. The two shared instances each have a list of
 * their own.
 */
#include "ui/pointer/over_ui.h"

#include "engine/base/log.h"
#include "engine/device/input.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"
#include "engine/ui/events/event_system.h"
#include "engine/ui/events/raycaster.h"

using namespace scenix;

namespace Druv::UI {

namespace {

// The test passed in runs only for a first touch in its Began phase. Otherwise, as with a mouse or
// a finger that has moved on, the answer covers the whole interface even when one canvas was asked
// about, and results keeps the hits of an earlier query.
template <class Test>
bool TestCurrentPointer(const Test& isOver) {
  const std::vector<Touch>& touches = Input::GetTouches();
  if (touches.empty() || touches.front().phase != TouchPhase::Began) {
    return UIEventSystem::IsPointerOverUI();
  }
  const bool answer = isOver(touches.front().position);
  Log::Error("SCENIX_ANDROID{0}", answer);
  return answer;
}

}  // namespace

bool OverUITests::IsPointerOverUIObject(int fingerID) {
  return UIEventSystem::IsPointerOverUI(fingerID);
}

bool OverUITests::IsPointerOverUIObject(const Vector2& screenPosition) {
  results = UIEventSystem::RaycastAt(screenPosition);
  return !results.empty();
}

bool OverUITests::IsPointerOverUIObject(const Canvas& canvas, const Vector2& screenPosition) {
  // The raycaster appends, and a canvas without one adds nothing, so old hits left here would turn
  // the answer into true.
  results.clear();
  if (const auto raycaster = canvas->GetSceneObject()->GetComponent<UIRaycaster>()) {
    const auto event = std::make_shared<PointerEvent>();
    event->position = screenPosition;
    raycaster->Raycast(event, results);
  }
  return !results.empty();
}

bool OverUITests::IsOverUI() {
  return TestCurrentPointer([&](const Vector2& point) { return IsPointerOverUIObject(point); });
}

bool OverUITests::IsOverUICanvas(const Canvas& canvas) {
  return TestCurrentPointer(
      [&](const Vector2& point) { return IsPointerOverUIObject(canvas, point); });
}

const SharedRef<ClickIsOverUI> ClickIsOverUI::Instance = std::make_shared<ClickIsOverUI>();

namespace {
using OnCanvas = bool(const OverUITests::Canvas&, const Vector2&);
const auto kOverUITests =
    Register<OverUITests>()
        .Field<&OverUITests::results>()
        .Method<Overload<bool(int)>(&OverUITests::IsPointerOverUIObject)>()
        .Method<Overload<bool(const Vector2&)>(&OverUITests::IsPointerOverUIObject)>()
        .Method<Overload<OnCanvas>(&OverUITests::IsPointerOverUIObject)>()
        .Method<&OverUITests::IsOverUI>()
        .Method<&OverUITests::IsOverUICanvas>();
const auto kClickIsOverUI =
    Register<ClickIsOverUI, OverUITests>().Field<&ClickIsOverUI::Instance>();
}  // namespace

}  // namespace Druv::UI

namespace global {

const SharedRef<PointIsOverUI> PointIsOverUI::Instance = std::make_shared<PointIsOverUI>();

namespace {
const auto kPointIsOverUI =
    Register<PointIsOverUI, Druv::UI::OverUITests>().Field<&PointIsOverUI::Instance>();
}  // namespace

}  // namespace global
