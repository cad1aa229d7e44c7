/*
 * Stores the callbacks that InputManager raises while it polls, and registers the class for
 * scripts. Native callers add and remove touch listeners, while scripts have a single slot per
 * event that a later call overwrites. One-finger events exist twice, in raw_ for touches wherever
 * they land and in map_ for touches of the background; pinches and touches of objects have
 * listeners of their own.
 */
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "world/input/input_manager.h"

namespace Druv::Script {

void InputManager::TouchListeners::Add(const TouchCallback& begin, const TouchCallback& move,
                                       const TouchCallback& end) {
  began.native.Add(begin);
  moved.native.Add(move);
  ended.native.Add(end);
}

// Each callback is looked for in the list of its own event, so the three have to come in the same
// order as they did in Add.
void InputManager::TouchListeners::Remove(const TouchCallback& begin, const TouchCallback& move,
                                          const TouchCallback& end) {
  began.native.Remove(begin);
  moved.native.Remove(move);
  ended.native.Remove(end);
}

// Assigns all three slots at once: an empty callback doesn't keep what was there but replaces it.
// Setting just a move function thus drops an earlier begin and end.
void InputManager::TouchListeners::SetScripts(const TouchCallback& begin, const TouchCallback& move,
                                              const TouchCallback& end) {
  began.script = begin;
  moved.script = move;
  ended.script = end;
}

// PollPointer raises these itself, after the map's listeners have had their turn.
void InputManager::AddTouchEvent(TouchCallback begin, TouchCallback move, TouchCallback end) {
  raw_.Add(begin, move, end);
}

void InputManager::RemoveTouchEvent(TouchCallback begin, TouchCallback move, TouchCallback end) {
  raw_.Remove(begin, move, end);
}

void InputManager::AddLuaTouchEvent(TouchCallback begin, TouchCallback move, TouchCallback end) {
  raw_.SetScripts(begin, move, end);
}

void InputManager::RemoveLuaTouchEvent() {
  raw_.SetScripts({}, {}, {});
}

// These are raised by OnTouchBegan, OnTouchMoved and OnTouchEnded; the first needs the
// background's flag and the second a touch that began with it.
void InputManager::AddTouch2DEvent(TouchCallback begin, TouchCallback move, TouchCallback end) {
  map_.Add(begin, move, end);
}

void InputManager::RemoveTouch2DEvent(TouchCallback begin, TouchCallback move, TouchCallback end) {
  map_.Remove(begin, move, end);
}

void InputManager::AddLuaTouch2DEvent(TouchCallback begin, TouchCallback move, TouchCallback end) {
  map_.SetScripts(begin, move, end);
}

void InputManager::RemoveLuaTouch2DEvent() {
  map_.SetScripts({}, {}, {});
}

void InputManager::SetTouchZoomEvent(TouchCallback begin, ZoomCallback zoomed) {
  zoomBegan_.SetOnlyNative(begin);
  zoomed_.SetOnlyNative(zoomed);
}

void InputManager::SetLuaTouchZoomEvent(TouchCallback begin, ZoomCallback zoomed) {
  zoomBegan_.script = begin;
  zoomed_.script = zoomed;
}

// Goes through the setter, so both slots are emptied together and no script is left with half of a
// pinch.
void InputManager::RemoveLuaTouchZoomEvent() {
  SetLuaTouchZoomEvent({}, {});
}

// The first callback follows a press. On a release, hit or releaseOutside comes before end, and
// end is raised even when the press touched no object.
void InputManager::SetTouch3DEvent(Touch3DCallback begin, Touch3DCallback hit, Touch3DCallback end,
                                   Touch3DCallback releaseOutside) {
  began3D_.SetOnlyNative(begin);
  hit3D_.SetOnlyNative(hit);
  ended3D_.SetOnlyNative(end);
  releasedOutside3D_.SetOnlyNative(releaseOutside);
}

void InputManager::SetLuaTouch3DEvent(Touch3DCallback begin, Touch3DCallback hit,
                                      Touch3DCallback end, Touch3DCallback releaseOutside) {
  began3D_.script = begin;
  hit3D_.script = hit;
  ended3D_.script = end;
  releasedOutside3D_.script = releaseOutside;
}

void InputManager::RemoveLuaTouch3DEvent() {
  SetLuaTouch3DEvent({}, {}, {}, {});
}

namespace {

// Dynamic initialization runs in order of definition within a source file, so the interface is
// registered before kManager names it as its base.
const auto kInterface = scenix::Register<IInputManager, Module>();

const auto kManager = scenix::Register<InputManager, IInputManager>()
                          .Field<&InputManager::IsBgActived>()
                          .Constant<&InputManager::MIN_MOVE_START_DIST>()
                          .Method<&InputManager::Init>()
                          .Method<&InputManager::Update>()
                          .Method<&InputManager::IsTouchedUI>()
                          .Method<&InputManager::IsTouchUIGiven>()
                          .Method<&InputManager::SetIgnoreUITouchPanels>()
                          .Method<&InputManager::GetTouchCount>()
                          .Method<&InputManager::RayCashHit3D>()
                          .Method<&InputManager::AddTouchEvent>()
                          .Method<&InputManager::RemoveTouchEvent>()
                          .Method<&InputManager::AddTouch2DEvent>()
                          .Method<&InputManager::RemoveTouch2DEvent>()
                          .Method<&InputManager::SetTouchZoomEvent>()
                          .Method<&InputManager::SetTouch3DEvent>()
                          .Method<&InputManager::AddLuaTouchEvent>()
                          .Method<&InputManager::RemoveLuaTouchEvent>()
                          .Method<&InputManager::AddLuaTouch2DEvent>()
                          .Method<&InputManager::RemoveLuaTouch2DEvent>()
                          .Method<&InputManager::SetLuaTouchZoomEvent>()
                          .Method<&InputManager::RemoveLuaTouchZoomEvent>()
                          .Method<&InputManager::SetLuaTouch3DEvent>()
                          .Method<&InputManager::RemoveLuaTouch3DEvent>();

}  // namespace

// A static member's initializer may name the class's private methods, which a constant in the
// namespace above couldn't. It also stands after kManager, so the class is registered before it is
// extended.
const bool InputManager::kSteps = scenix::Extend<InputManager>()
                                      .Step<&InputManager::OnTouchBegan>()
                                      .Step<&InputManager::OnTouchMoved>()
                                      .Step<&InputManager::OnTouchEnded>()
                                      .Step<&InputManager::TouchBegan3DCheck>()
                                      .Step<&InputManager::TouchEnded3DCheck>();

}  // namespace Druv::Script
