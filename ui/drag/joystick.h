#pragma once

#include "engine/ui/events/pointer_event.h"
#include "engine/ui/events/ui_event.h"
#include "engine/ui/graphics/image.h"

namespace Druv::UI {

// The stick that moves a character. While a move lasts it reports a direction in each frame: as a
// walk while the thumb is inside the walk image, else as a run. A thumb that was held forward
// outside of it for `lockTime` stays there after the release, until the stick is tapped.
class Joystick : public scenix::Component,
                 public scenix::BeginDragHandler,
                 public scenix::DragHandler,
                 public scenix::EndDragHandler,
                 public scenix::UpHandler,
                 public scenix::DownHandler {
 public:
  void OnBeginDrag(const scenix::PointerData& eventData) override;
  void OnDrag(const scenix::PointerData& eventData) override;
  void OnEndDrag(const scenix::PointerData& eventData) override;
  void OnPointerUp(const scenix::PointerData& eventData) override;
  void OnPointerDown(const scenix::PointerData& eventData) override;

  // The steps behind these, in pixels of the screen.
  void OnBeginDragEvent();
  void OnDragEvent(const scenix::Vector2& delta, const scenix::Vector2& startPos,
                   const scenix::Vector2& nowPos);
  void OnEndDragEvent();

  void ForceEnd();           // raises the end even when there is no move
  void ForceEndDragEvent();  // ends a locked move only

  // A move without a finger. Each step replaces the thumb's offset; only a locked move is ended.
  void SimulateDragBegin();
  void SimulateDrag(float x, float y, float delta);
  void SimulateDragEnd();

  bool IsOverRectTransform(const scenix::Vector3& pos,
                           const scenix::Ref<scenix::UIRectangle>& rectTransform) const;

  void Start() override;
  void Update() override;
  void OnDisable() override;  // ends the move of a finger, whose release won't come here

  float sensitive = 0.15f;  // the steps that a direction is snapped to, and the dead zone
  scenix::WidgetEvent<> m_OnBeginMove = scenix::MakeEvent<>();
  scenix::WidgetEvent<scenix::Vector2> m_OnMove = scenix::MakeEvent<scenix::Vector2>();  // inches
  scenix::WidgetEvent<> m_OnEndMove = scenix::MakeEvent<>();
  scenix::WidgetEvent<scenix::Vector2> m_OnWalk = scenix::MakeEvent<scenix::Vector2>();
  scenix::WidgetEvent<scenix::Vector2> m_OnRun = scenix::MakeEvent<scenix::Vector2>();
  scenix::WidgetEvent<> m_onFire = scenix::MakeEvent<>();  // the scripts raise it
  scenix::Ref<scenix::UIImage> walkImage;
  scenix::Ref<scenix::UIImage> thumbImage;
  scenix::Ref<scenix::UIImage> progressImage;  // fills on the way to the lock
  float lockTime = 0;
  bool lockSupport = true;
  float m_LockedTime = 0;
  float angleToShowLock = 60;  // degrees to either side of forward
  scenix::Ref<scenix::UIRectangle> parentTransform;
  float speed = 5;           // of simulated moves
  float walkRadiusBase = 0;  // in widths of the walk image
  float m_WalkRadius = 10;
  float runRadiusBase = 0;
  float m_RunRadius = 20;
  float m_Radius = 0;
  scenix::Ref<scenix::UIRectangle> m_WalkTransform;
  scenix::Ref<scenix::UIRectangle> m_ThumbTransform;
  bool m_Lock = false;
  bool m_IsDrag = false;

 private:
  bool IsThumbInside() const;
  bool IsThumbForward() const;
  void Rest();

  bool isHeld_ = false;  // by a finger
  scenix::Vector3 m_OriginalPos{0};
  scenix::Vector2 m_DrageOffset{0};  // the direction: of length 1, or 0
};

}  // namespace Druv::UI
