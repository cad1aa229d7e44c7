#pragma once

#include <array>
#include <string>
#include <vector>

#include "engine/physics/physics.h"
#include "world/input/listeners.h"
#include "world/shell/module.h"

namespace Druv::Script {

// Points are whole pixels of the screen, from its lower left corner.
using TouchCallback = scenix::Delegate<void(int x, int y)>;
// `ratio`: the fingers' distance when the pinch began, over that at the step before this one.
using ZoomCallback = scenix::Delegate<void(int x, int y, float ratio)>;
using Touch3DCallback =
    scenix::Delegate<void(int x, int y, const std::string& names, const std::string& name)>;

// Turns the player's touches into events of the map. Main thread.
class IInputManager : public Module {
 public:
  // Whether the pointer is on a part of the user interface that keeps it from the map.
  virtual bool IsTouchedUI() = 0;
  virtual bool IsTouchUIGiven(const std::vector<scenix::Ref<scenix::SceneObject>>& objects) = 0;
  // What is selected inside panels of these names doesn't keep the pointer from the map.
  virtual void SetIgnoreUITouchPanels(std::vector<std::string> panelNames) = 0;
  virtual int GetTouchCount() = 0;

  // One finger, wherever it lands; its end only after a touch of the map.
  virtual void AddTouchEvent(TouchCallback eventOnToucheBegin, TouchCallback eventOnToucheMove,
                             TouchCallback eventOnToucheEnd) = 0;
  virtual void RemoveTouchEvent(TouchCallback eventOnToucheBegin, TouchCallback eventOnToucheMove,
                                TouchCallback eventOnToucheEnd) = 0;
  // One finger that landed on the input background. A second one ends the touch without a word.
  virtual void AddTouch2DEvent(TouchCallback eventOnToucheBegin, TouchCallback eventOnToucheMove,
                               TouchCallback eventOnToucheEnd) = 0;
  virtual void RemoveTouch2DEvent(TouchCallback eventOnToucheBegin, TouchCallback eventOnToucheMove,
                                  TouchCallback eventOnToucheEnd) = 0;
  // Two fingers. The beginning is told at (-1, -1).
  virtual void SetTouchZoomEvent(TouchCallback eventOnToucheZoomBegin,
                                 ZoomCallback eventOnToucheZoomed) = 0;
  // Objects on the layer "Snapshot" that have a parent. With the point come:
  //   begin            the name of the touched object's parent, and its own
  //   hit, end         the names of all objects under the release joined by "#", and that of the
  //                    touched one if it is among them
  //   release outside  the name of the touched object's parent, and nothing
  virtual void SetTouch3DEvent(Touch3DCallback eventOnTouche3DBegin,
                               Touch3DCallback eventOnTouche3D, Touch3DCallback eventOnTouche3DEnd,
                               Touch3DCallback eventOnTouche3DReleaseOutside) = 0;
  // All objects of that layer under a point. `nIndex`: of the one that stands highest, from 0; -1
  // without any. Throws NullReference without a main camera.
  virtual std::vector<scenix::RayHit> RayCashHit3D(int x, int y, int& nIndex) = 0;
};

// Polls the touches in each frame of the shell. Scripts have one function for each event, called
// after the native listeners. An error of either ends the frame's poll.
class InputManager : public IInputManager {
 public:
  static constexpr int MIN_MOVE_START_DIST = 10;  // a touch moves once it is further along an axis

  // Set by the input background when a press or a release reaches it, until the end of the poll.
  static inline bool IsBgActived = false;

  void Init() override;
  void Update() override;

  bool IsTouchedUI() override;
  bool IsTouchUIGiven(const std::vector<scenix::Ref<scenix::SceneObject>>& objects) override;
  void SetIgnoreUITouchPanels(std::vector<std::string> panelNames) override;
  int GetTouchCount() override;
  void AddTouchEvent(TouchCallback begin, TouchCallback move, TouchCallback end) override;
  void RemoveTouchEvent(TouchCallback begin, TouchCallback move, TouchCallback end) override;
  void AddTouch2DEvent(TouchCallback begin, TouchCallback move, TouchCallback end) override;
  void RemoveTouch2DEvent(TouchCallback begin, TouchCallback move, TouchCallback end) override;
  void SetTouchZoomEvent(TouchCallback begin, ZoomCallback zoomed) override;
  void SetTouch3DEvent(Touch3DCallback begin, Touch3DCallback hit, Touch3DCallback end,
                       Touch3DCallback releaseOutside) override;
  std::vector<scenix::RayHit> RayCashHit3D(int x, int y, int& nIndex) override;

  void AddLuaTouchEvent(TouchCallback begin, TouchCallback move, TouchCallback end);
  void RemoveLuaTouchEvent();
  void AddLuaTouch2DEvent(TouchCallback begin, TouchCallback move, TouchCallback end);
  void RemoveLuaTouch2DEvent();
  void SetLuaTouchZoomEvent(TouchCallback begin, ZoomCallback zoomed);
  void RemoveLuaTouchZoomEvent();
  void SetLuaTouch3DEvent(Touch3DCallback begin, Touch3DCallback hit, Touch3DCallback end,
                          Touch3DCallback releaseOutside);
  void RemoveLuaTouch3DEvent();

 private:
  static const bool kSteps;

  struct TouchListeners {
    void Add(const TouchCallback& begin, const TouchCallback& move, const TouchCallback& end);
    void Remove(const TouchCallback& begin, const TouchCallback& move, const TouchCallback& end);
    void SetScripts(const TouchCallback& begin, const TouchCallback& move,
                    const TouchCallback& end);

    Listeners<int, int> began, moved, ended;
  };
  using Listeners3D = Listeners<int, int, const std::string&, const std::string&>;

  void PollPointer();
  void PollPinch();
  void OnTouchBegan(int x, int y);
  void OnTouchMoved(int x, int y);
  void OnTouchEnded(int x, int y);
  bool TouchBegan3DCheck(int x, int y);
  bool TouchEnded3DCheck(int x, int y);

  std::array<int, 3> touchCounts_{};  // of the last polls, the newest first
  bool isTouching_ = false;           // the map
  bool isMoving_ = false;
  glm::ivec2 lastTouch_{0};

  bool isPinching_ = false;
  float firstPinchDistance_ = 0;
  float lastPinchDistance_ = 0;

  scenix::Ref<scenix::SceneObject> touchedObject_;
  std::string touchedParentName_;

  std::vector<std::string> ignoredPanels_;
  bool wasOnIgnoredUI_ = false;  // at the last IsTouchedUI: a release there is no tap

  TouchListeners raw_, map_;
  Listeners<int, int> zoomBegan_;
  Listeners<int, int, float> zoomed_;
  Listeners3D began3D_, hit3D_, ended3D_, releasedOutside3D_;
};

}  // namespace Druv::Script
