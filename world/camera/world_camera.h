#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/draw/camera.h"
#include "engine/math/curve.h"
#include "engine/object/method_shape.h"
#include "engine/scene/scene_object.h"
#include "world/camera/camera_maths.h"
#include "world/input/listeners.h"

namespace scenix {
class UIEventSystem;
}

namespace Druv::Script {

class IInputManager;

// Drives the camera of its object over the world map, the plane y = 0: by the player's drags and
// pinches, and by the scripts' requests. The view is its centre on the ground and one zoom, "dxf",
// the camera's distance times its field of view; presets tell how a zoom divides into the two.
//
// Points of the map are (x, z), here also called X and Y. Times are real milliseconds, and screen
// points pixels. Scripts set the fields, then call OnInit and OnInitAfter.
class WorldCamera : public scenix::Component {
 public:
  // Stands for "none": as a duration, for "at once"; as a point, in all its coordinates.
  static constexpr float INVALID_FLOAT_VALUE = -999;

  struct cameraInfoItem {
    std::string Id;
    float dist = 0;
    float fov = 0;
    float dxf = 0;               // dist * fov
    scenix::Vector3 forward{0};  // for the scripts
  };
  // By ascending zoom. "limit_min" and "limit_max" are its ends; from below "min" it springs back.
  // What needs one that is missing throws NullReference.
  using Presets = std::vector<scenix::SharedRef<cameraInfoItem>>;

  using ViewCallback = scenix::Delegate<void(float x, float y, float dxf)>;
  using ClickCallback = scenix::Delegate<void(float x, float y)>;
  using Callback = scenix::Delegate<void()>;
  using Easing = std::vector<float>;  // samples at equal steps; fewer than two: an even pace

  double worldMinX = 0, worldMaxX = 0, worldMinY = 0, worldMaxY = 0;  // of the view's centre
  double worldCenterX = 0, worldCenterY = 0, boundOffX = 1.6, boundOffY = 1;  // for the scripts
  float additionBorder = 0;                    // inside the bounds, at the zoom `customMinDxf`
  float customMinDxf = -1, customMaxDxf = -1;  // count when above 0
  Presets cameraInfoList;
  bool useCameraAngleZoom = false;
  scenix::Curve m_angle_curve;  // the pitch over the zoom
  // A drag is reported a fifth of this ahead, so that scripts can load what comes.
  scenix::Vector2 gridSize{0};

  bool enableReboundXY = false;                                     // the bounds are elastic
  float reboundBaseOffX = 1 / 225.f, reboundBaseOffY = 1 / 337.5f;  // how far, for a unit of zoom
  float reboundTime = 150;
  float slowDragRate = 0.5f, slowDragPowValue = 2;

  bool stopUITouchWhenAutoMoving = true;
  bool AllowTouchWhenMovingOrZooming = false;
  scenix::Ref<scenix::SceneObject> eventSystemObj;

  WorldCamera();

  void OnEnable() override;
  void Update() override;
  void OnDisable() override;  // an animation rests, and the UI has its events back meanwhile
  void OnDestroy() override;

  // Setting up.
  void OnInit();       // listens to one finger, if the input module is there
  void OnInitAfter();  // and to two; adds the three usual presets
  void ResetCamera(Presets cameras);
  void RemoveInputEvent();
  void InitViewCenter(scenix::Ref<scenix::Camera> camera1);  // from where the camera looks now

  // Every placement is told to the native listeners and then to the scripts' function; the former
  // also hear of the view in the three frames after it, and once it has settled. A listener's error
  // reaches whoever asked for the placement.
  void AddViewChange(ViewCallback callback);
  void RemoveViewChange(ViewCallback callback);
  void ClearViewChange();
  void SetLuaViewChange(ViewCallback callback);
  void RemoveLuaViewChange(ViewCallback callback);  // whichever it is
  void AddMapClickListner(ClickCallback callback);
  void RemoveMapClickListner(ClickCallback callback);
  void SetMapClickListener(ClickCallback callback);
  void RemoveMapClickListener(ClickCallback callback);  // whichever it is

  // The view.
  scenix::Ref<scenix::Camera> GetCamera();
  scenix::Vector2 GetViewCenter();
  scenix::Plane GetTerrainPlane();
  scenix::Vector3 GetTouchTerrainPos(scenix::Ref<scenix::Camera> camera, float x, float y);
  bool CheckCanDragout(float x, float y);  // whether the point is within the bounds
  void SetCameraPosByViewPos(scenix::Ref<scenix::Camera> camera, const scenix::Vector3& pos,
                             bool isPredict);
  void HideByCullMask();
  void ShowByCullMask();

  // The zoom.
  float getCurrentCameraDxf();
  float getCurrentCameraFov();
  float getCurrentCameraDist();
  float getCameraDxf(const std::string& Id);
  float GetCameraShowMinDxf();
  bool GetDistFovByDxf(float dxf, float& dist, float& fov);  // within the limits
  bool GetDistFovWithTwoCameraInfo(double dist_min, double fov_min, double dist_max, double fov_max,
                                   double dxf, double& dist, double& fov);
  // Adds to the zoom of "min". The next placement moves the camera out to it.
  void setAdditionHeightForMinDxf(float value);
  void UpdateChangeMinCameraDxf(int dt);
  void SetZoomLevel(int level);  // only kept
  int GetZoomLevel();

  // Gestures. They are ignored during an animated move or zoom.
  bool CanClick();
  bool CanDrag();
  bool CanZoom();
  void SetCanClick(bool isEnable);
  void SetCanDrag(bool isEnable);
  void SetCanZoom(bool isEnable);
  void OnTouchBegan(int x, int y);
  void OnTouchMoved(int x, int y);
  void OnTouchEnded(int x, int y);
  void OnTouchZoomedBegin(int centerX, int centerY);
  void OnTouchZoomed(int centerX, int centerY, float scrollRate);
  scenix::Vector2 GetTouchMovePos();  // of the last release, if it could have been a tap

  // Animated moves. One asked for during another jumps to its goal; the first is never called back.
  void ViewTerrainPos(float terrainX, float terrainY, float interpolateTime, Callback callback);
  void ViewTerrainPosCurve(float terrainX, float terrainY, float interpolateTime, Easing curve,
                           Callback callback);
  // Animated zooms. One asked for during another is ignored, and never called back.
  void SetCameraDxf(float dxf, float interpolateTime, Callback callback);
  void SetCameraDxfCurve(float dxf, float interpolateTime, Easing curve, Callback callback);
  void SetCameraDxfAtScreenPos(float dxf, float interpolateTime, const scenix::Vector2& screenPos,
                               Callback callback);
  void SetCameraDxfCurveAtScreenPos(float dxf, float interpolateTime,
                                    const scenix::Vector2& screenPos, Easing curve,
                                    Callback callback);
  bool IsMovingToPos();
  void SetMovingToPos(bool isMoving);
  bool IsAutoMoving();
  bool IsSlipping();  // dragged, gliding, or placed within the last three frames

  // The steps of Update.
  scenix::Vector3 UpdateInertial(scenix::Ref<scenix::Camera> camera, int dt);  // gives its move
  void UpdateZooming(scenix::Ref<scenix::Camera> camera, const scenix::Vector3& moveDistVec,
                     int dt);
  void UpdateMoveToPos();

 private:
  static const bool kSteps;

  static constexpr scenix::Vector2 kNoPoint2{INVALID_FLOAT_VALUE};
  static constexpr scenix::Vector3 kNoPoint3{INVALID_FLOAT_VALUE};

  struct Touch {
    struct Step {
      double time;
      float length;
    };
    bool isDown = false;
    bool isDragging = false;
    glm::ivec2 start{0};
    scenix::Vector2 grabbed{0};    // the point of the ground that stays under the finger
    scenix::Vector2 direction{0};  // of the last step
    std::vector<Step> steps;       // the recent ones
  };
  struct Glide {
    scenix::Vector2 velocity{0};  // at the release, in units a millisecond
    int64_t releaseTime = 0;      // 0: none
  };
  template <class T>
  struct Animation {
    bool isRunning = false;
    int64_t startTime = 0;
    int64_t endTime = 0;
    T from{INVALID_FLOAT_VALUE};
    T to{INVALID_FLOAT_VALUE};
    Easing easing;
    Callback callback;
  };
  // Between these two the zoom is soft.
  struct LowerLimits {
    float rest;
    float bottom;
  };

  static double NowMilliseconds();

  void InitParam();
  scenix::SharedRef<cameraInfoItem> FindPreset(const std::string& id);
  void CheckStopTouchWhenAutoMoving();
  void GiveEventsBack();
  std::array<Range, 2> GetBounds() const noexcept;
  scenix::Vector2 ClampToBounds(const scenix::Vector2& point) const noexcept;
  std::optional<scenix::Vector2> GroundUnder(const scenix::Vector2& screenPoint);
  void Place(const scenix::Vector2& center, bool isPredict = false);
  void PutCameraOver(const scenix::Vector2& center, const scenix::Vector3& forward);

  float MinDxf() const;
  float LimitMinDxf() const;
  LowerLimits GetLowerLimits() const;
  std::optional<Lens> LensAmongPresets(float dxf);
  bool SetZoom(float dxf);  // without placing the camera
  void TellZoom();

  void StopGestures();
  void Drag(const scenix::Vector2& ground);
  bool IsTap(int x, int y);
  void ReportTap(int x, int y);
  void StartGlide();
  void ForgetOldSteps();
  scenix::Vector2 DampBeyondBounds(const scenix::Vector2& step);
  float CalcSlowDrag(float value, float viewPos, double minValue, double maxValue,
                     float offset) const;
  float ResistPinch(float scrollRate);

  std::optional<scenix::Vector2> NextGlideStep(int dt);
  std::optional<scenix::Vector2> NextReboundStep(int dt);
  // Takes a value outside the range back towards it, in about `time` and never slower than
  // `curSpeed`. False, and no speed, for one inside.
  bool CalcRebound(scenix::InOut<float> value, scenix::InOut<float> curSpeed, double minValue,
                   double maxValue, float time, float dt) const;
  void BrakeBeyondBounds(int dt);
  void ReboundZoom(int dt);
  float getValueFromCurve(const Easing& curve, float input) const;
  template <class T>
  std::optional<float> ProgressOf(const Animation<T>& animation) const;
  void SetZoomingToDxf(bool isZooming);
  bool ZoomAround(std::optional<scenix::Vector2> anchor, float dxf);
  void FinishZoom(float dxf);
  void FinishMove(const scenix::Vector2& goal);
  void ReportMotion();

  scenix::Ref<scenix::Camera> camera_;
  std::weak_ptr<IInputManager> input_;             // that it listens to
  scenix::Ref<scenix::UIEventSystem> heldEvents_;  // that it has switched off
  scenix::Vector2 viewCenter_ = kNoPoint2;
  float viewDistance_ = 0;
  scenix::SharedRef<cameraInfoItem> limitMin_, min_, limitMax_;
  float extraMinDxf_ = 0;
  bool isExtraMinRaised_ = false;  // and the camera not yet moved out
  int zoomLevel_ = 0;
  int32_t hiddenMask_ = -1;
  Listeners<float, float, float> viewChange_;
  Listeners<float, float> mapClick_;

  bool canClick_ = true, canDrag_ = true, canZoom_ = true;
  Touch touch_;
  Glide glide_;
  scenix::Vector2 lastTap_ = kNoPoint2;
  bool isPinching_ = false;        // in this frame
  scenix::Vector2 zoomCenter_{0};  // on the screen
  scenix::Vector2 reboundSpeed_{0};
  float zoomReboundSpeed_ = 0;

  Animation<scenix::Vector2> move_;
  Animation<double> zoom_;                     // `from` is also the zoom at which a pinch began
  std::optional<scenix::Vector2> zoomAnchor_;  // on the screen
  int framesToReport_ = 0;
  int64_t stopSecond_ = 0;
  int64_t lastUpdateSecond_ = 0;
};

}  // namespace Druv::Script
