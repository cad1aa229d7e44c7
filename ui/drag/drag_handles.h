#pragma once

#include "engine/ui/canvas.h"
#include "engine/ui/events/pointer_event.h"
#include "engine/ui/events/ui_event.h"
#include "engine/ui/graphics/image.h"

namespace Druv::UI {

// A handle that follows one finger within a circle and reports its steps, in widths of the screen.
class DragOnScreen : public scenix::Component,
                     public scenix::BeginDragHandler,
                     public scenix::DragHandler,
                     public scenix::UpHandler,
                     public scenix::EndDragHandler,
                     public scenix::ExitHandler {
 public:
  static constexpr int kNoPointer = -1;

  void ReturnOrignalPos();

  void OnBeginDrag(const scenix::PointerData& eventData) override;
  void OnDrag(const scenix::PointerData& eventData) override;
  void OnEndDrag(const scenix::PointerData& eventData) override;
  void OnPointerUp(const scenix::PointerData& eventData) override;  // these two do nothing
  void OnPointerExit(const scenix::PointerData& eventData) override;
  void Awake() override;
  void OnDisable() override;  // ends a drag, also when there is none

  scenix::WidgetEvent<scenix::Vector2> m_OnDrag = scenix::MakeEvent<scenix::Vector2>();
  scenix::WidgetEvent<> m_OnBeginDrag = scenix::MakeEvent<>();
  scenix::WidgetEvent<> m_OnEndDrag = scenix::MakeEvent<>();
  scenix::Ref<scenix::Transform> parentToReturnTo;
  bool hideParentImage = false;  // between drags
  scenix::Ref<scenix::UIImage> parentImage;
  float radius = 0.5f;
  float sensitive = 1;
  scenix::Ref<scenix::UICanvasGroup> m_CanvasGroup;
  int m_PointerID = kNoPointer;
  scenix::Ref<scenix::UIRectangle> rectTransform;

 private:
  scenix::Vector2 originalPos{0};
};

}  // namespace Druv::UI

namespace global {

// A handle by which a panel is moved about in its parent. Any press brings the panel to the front;
// only one on the handle's own object moves it.
class DragUIController : public scenix::Component,
                         public scenix::DownHandler,
                         public scenix::DragHandler,
                         public scenix::UpHandler {
 public:
  void OnPointerDown(const scenix::PointerData& data) override;
  void OnDrag(const scenix::PointerData& data) override;
  void OnPointerUp(const scenix::PointerData& data) override;
  void Start() override;
  void OnDisable() override;  // counts as the release

  scenix::Ref<scenix::UIRectangle> targetObject;  // the panel; absent: its own rectangle
  scenix::Ref<scenix::UIRectangle> parentRectTransform;
  scenix::Ref<scenix::UIRectangle> targetRectTransform;
  bool isEnter = false;

 private:
  std::optional<scenix::Vector2> PlaceInParent(const scenix::PointerEvent& event) const;

  // At the press.
  scenix::Vector2 Local_Pointer_Position{0};
  scenix::Vector3 Panel_Local_Position{0};
};

}  // namespace global
