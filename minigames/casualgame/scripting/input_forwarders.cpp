// Forwarders of what the player does.
#include <array>

#include "engine/object/register.h"
#include "engine/physics/collider_pointer.h"
#include "engine/ui/events/pointer_event.h"
#include "minigames/casualgame/scripting/lua_behv_event.h"

namespace CasualGame::lib_Pelvar::BehvFunc {

using namespace scenix;

// Its messages have no switches: all three functions are looked up at every binding.
class LuaBehvEvent_Application : public LuaBehvEvent {
 public:
  SCENIX_REPLACEABLE void OnApplicationFocus(bool focused) override { Call(focus_, focused); }
  SCENIX_REPLACEABLE void OnApplicationPause(bool paused) override { Call(pause_, paused); }
  SCENIX_REPLACEABLE void OnApplicationQuit() override { Call(quit_); }

 private:
  // The functions are looked up once and kept. If the script puts another function under one of
  // these names later, the old one goes on being called until the next binding.
  void OnBound() override {
    focus_ = Find("OnApplicationFocus");
    pause_ = Find("OnApplicationPause");
    quit_ = Find("OnApplicationQuit");
  }

  LuaFunction focus_, pause_, quit_;
};

// Unlike its siblings it gets its events through one method, with the kind of event as the
// argument.
class LuaBehvEvent_Mouse : public LuaBehvEvent, public ColliderPointerReceiver {
 public:
  // The event's number is the index into functions_, which must have been filled in the same order
  // by OnBound.
  void OnColliderPointer(ColliderPointer event) override {
    Call(functions_[static_cast<size_t>(event)]);
  }

 private:
  // Walks through the enumerators by number and asks for the callback name of each, so no list of
  // names has to be kept in step here.
  void OnBound() override {
    for (size_t i = 0; i < functions_.size(); ++i) {
      functions_[i] = Find(GetCallbackName(static_cast<ColliderPointer>(i)));
    }
  }

  // Sized by the last enumerator, which has to be Over, with the values running from 0 without a
  // gap. An enumerator added behind Over would make OnColliderPointer index past the end.
  std::array<LuaFunction, static_cast<size_t>(ColliderPointer::Over) + 1> functions_;
};

// Of the next three, only the messages whose switch is on at the binding are handed on.

class LuaBehvEvent_PointerClick : public LuaBehvEvent,
                                  public DownHandler,
                                  public UpHandler,
                                  public ClickHandler {
 public:
  // Read only in OnBound, so a switch has to be set before the binding; a later change has no
  // effect until the next one.
  bool hasOnPointerDown = false;
  bool hasOnPointerUp = false;
  bool hasOnPointerClick = false;

  SCENIX_REPLACEABLE void OnPointerDown(const PointerData& event) override { Call(down_, event); }
  SCENIX_REPLACEABLE void OnPointerUp(const PointerData& event) override { Call(up_, event); }
  SCENIX_REPLACEABLE void OnPointerClick(const PointerData& event) override { Call(click_, event); }

 private:
  // The component is a handler of all three messages whatever the switches say. They act here
  // alone, on the look-up, and the message methods do not test them again.
  void OnBound() override {
    down_ = Find("OnPointerDown", hasOnPointerDown);
    up_ = Find("OnPointerUp", hasOnPointerUp);
    click_ = Find("OnPointerClick", hasOnPointerClick);
  }

  LuaFunction down_, up_, click_;
};

// The three switches are independent: a script may ask for OnDrag without the begin or the end.
class LuaBehvEvent_PointerDrag : public LuaBehvEvent,
                                 public BeginDragHandler,
                                 public EndDragHandler,
                                 public DragHandler {
 public:
  bool hasOnBeginDrag = false;
  bool hasOnEndDrag = false;
  bool hasOnDrag = false;

  SCENIX_REPLACEABLE void OnBeginDrag(const PointerData& event) override { Call(begin_, event); }
  SCENIX_REPLACEABLE void OnEndDrag(const PointerData& event) override { Call(end_, event); }
  SCENIX_REPLACEABLE void OnDrag(const PointerData& event) override { Call(drag_, event); }

 private:
  // Each switch must stay paired with the function of its own name; a mix-up would compile and
  // hand on the wrong message.
  void OnBound() override {
    begin_ = Find("OnBeginDrag", hasOnBeginDrag);
    end_ = Find("OnEndDrag", hasOnEndDrag);
    drag_ = Find("OnDrag", hasOnDrag);
  }

  LuaFunction begin_, end_, drag_;
};

// Tells of entering and leaving only, not of movement in between.
class LuaBehvEvent_PointerMove : public LuaBehvEvent, public EnterHandler, public ExitHandler {
 public:
  bool hasOnPointerEnter = false;
  bool hasOnPointerExit = false;

  SCENIX_REPLACEABLE void OnPointerEnter(const PointerData& event) override { Call(enter_, event); }
  SCENIX_REPLACEABLE void OnPointerExit(const PointerData& event) override { Call(exit_, event); }

 private:
  void OnBound() override {
    enter_ = Find("OnPointerEnter", hasOnPointerEnter);
    exit_ = Find("OnPointerExit", hasOnPointerExit);
  }

  // Not registered as fields, since they come from the binding and are looked up again each time.
  LuaFunction enter_, exit_;
};

namespace {

const auto kApplication = Register<LuaBehvEvent_Application, LuaBehvEvent>();
const auto kMouse = Register<LuaBehvEvent_Mouse, LuaBehvEvent>();
// The switches are registered here and in the next two classes so that they can be set from
// outside the code. A new switch needs its own line.
const auto kClick = Register<LuaBehvEvent_PointerClick, LuaBehvEvent>()
                        .Field<&LuaBehvEvent_PointerClick::hasOnPointerDown>()
                        .Field<&LuaBehvEvent_PointerClick::hasOnPointerUp>()
                        .Field<&LuaBehvEvent_PointerClick::hasOnPointerClick>();
const auto kDrag = Register<LuaBehvEvent_PointerDrag, LuaBehvEvent>()
                       .Field<&LuaBehvEvent_PointerDrag::hasOnBeginDrag>()
                       .Field<&LuaBehvEvent_PointerDrag::hasOnEndDrag>()
                       .Field<&LuaBehvEvent_PointerDrag::hasOnDrag>();
const auto kMove = Register<LuaBehvEvent_PointerMove, LuaBehvEvent>()
                       .Field<&LuaBehvEvent_PointerMove::hasOnPointerEnter>()
                       .Field<&LuaBehvEvent_PointerMove::hasOnPointerExit>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar::BehvFunc
