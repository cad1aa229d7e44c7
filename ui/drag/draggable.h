#pragma once

#include "engine/lua/lua_env.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/events/pointer_event.h"

namespace scenix {
class UICanvasGroup;
}

namespace Druv::UI {

// An element that the player picks up and drops on another one. When that accepts it the two swap
// places; else it goes back, and ends when its place has ended meanwhile. One is dragged at a time.
class Draggable : public scenix::Component,
                  public scenix::BeginDragHandler,
                  public scenix::DragHandler,
                  public scenix::DropHandler,
                  public scenix::EndDragHandler {
 public:
  using UserData = scenix::LuaReference;  // the very value that the script gave
  using Accept = scenix::Delegate<bool(UserData userData)>;

  static inline scenix::Ref<Draggable> curDraggable;

  // Puts the dragged element back, if it is `draggable` or that is absent.
  static void CancelDragging(const scenix::Ref<Draggable>& draggable);
  // The one that the event drags; absent when that is none.
  static scenix::Ref<Draggable> Of(const scenix::PointerData& eventData);
  bool IsDragEnable() const;  // its last drag was allowed
  bool IsAcceptedBy(const Accept& accept) const;

  void OnBeginDrag(const scenix::PointerData& eventData) override;
  void OnDrag(const scenix::PointerData& eventData) override;
  void OnDrop(const scenix::PointerData& eventData) override;  // of another on this one
  void OnEndDrag(const scenix::PointerData& eventData) override;

  // What is seen of an allowed drag.
  virtual void AfterBeginDrag(const scenix::PointerData& eventData);
  virtual void AfterDrag(const scenix::PointerData& eventData);
  virtual void AfterEndDrag(const scenix::PointerData& eventData);
  virtual void AfterDrop(const scenix::Ref<Draggable>& dropObj,
                         const scenix::PointerData& eventData);
  void _CancelDragging();

  void Awake() override;
  void OnDisable() override;  // cancels its drag, of whose end nobody would tell it
  void OnDestroy() override;

  // Where it goes at the end of its drag.
  scenix::Ref<scenix::Transform> parentToReturnTo;
  int siblingIndex = 0;
  Accept onAccept;
  scenix::Delegate<void()> onBeginDrag;
  scenix::Delegate<void()> onEndDrag;
  scenix::Delegate<bool()> getDragEnable;
  scenix::Delegate<UserData()> getUserData;
  bool m_bDragEnable = false;
  scenix::Ref<scenix::UICanvasGroup> m_CanvasGroup;

 private:
  bool HasLostItsPlace() const;  // a place to return to that has ended
  void SetHittable(bool hittable);
};

// Stays where it is, and drags a copy of its image.
class DraggableImage : public Draggable {
 public:
  void AfterBeginDrag(const scenix::PointerData& eventData) override;
  void AfterDrag(const scenix::PointerData& eventData) override;
  void AfterEndDrag(const scenix::PointerData& eventData) override;
  void AfterDrop(const scenix::Ref<Draggable>& dropObj,
                 const scenix::PointerData& eventData) override;
  void OnDisable() override;
  void OnDestroy() override;

  scenix::Ref<scenix::SceneObject> m_goReplace;
};

// Takes a dropped element that it accepts as its first child.
class DropZone : public scenix::Component,
                 public scenix::DropHandler,
                 public scenix::EnterHandler,
                 public scenix::ExitHandler {
 public:
  void OnDrop(const scenix::PointerData& eventData) override;
  void OnPointerEnter(const scenix::PointerData& eventData) override;  // these two do nothing
  void OnPointerExit(const scenix::PointerData& eventData) override;
  void OnDestroy() override;

  Draggable::Accept onAccept;
};

}  // namespace Druv::UI
