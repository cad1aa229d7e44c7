#pragma once

#include <map>
#include <string_view>
#include <vector>

#include "engine/scene/scene_object.h"
#include "engine/ui/events/pointer_event.h"

namespace scenix {

struct Touch;

// Turns the player's touches and keys into calls of its handlers (pointer_event.h), before the
// updates of other components. Without an enabled one the user interface hears nothing; of several,
// the one enabled first works. Switching it off ends the presses and drags that are under way.
class UIEventSystem final : public Component {
 public:
  static constexpr float kDoubleClickSeconds = 0.3f;
  static constexpr std::string_view kSubmitKey = "return";

  static Ref<UIEventSystem> GetCurrent();

  // Whether that finger is on the user interface, also in the frame of its release. The default
  // pointer is the one that Input follows. False without an event system.
  static bool IsPointerOverUI(int pointerId = PointerEvent::kDefaultPointer);
  // What lies under a point of the screen, front-most first.
  static std::vector<RaycastResult> RaycastAt(const Vector2& point);

  // A press selects the nearest object that has a SelectHandler, or none.
  Ref<SceneObject> GetSelected() const noexcept { return selected_; }
  void SetSelected(const Ref<SceneObject>& object);

  void OnEnable() override;
  void OnDisable() override;
  void Update() override;

  float dragThreshold = 10;  // pixels

 private:
  struct Finger {
    PointerData event = std::make_shared<PointerEvent>();
    std::vector<Ref<SceneObject>> entered;  // the object under it and all above that
    Ref<SceneObject> clickTarget;
  };

  void Follow(const Touch& touch);
  void Aim(const PointerData& event);
  void Press(Finger& finger);
  void Drag(Finger& finger);
  void Release(Finger& finger);
  static void Hover(Finger& finger, const Ref<SceneObject>& under);
  void Scroll();

  std::map<int, SharedRef<Finger>> fingers_;  // those that are down
  std::vector<int> fingersOverUI_;            // in this frame
  std::vector<RaycastResult> hits_;
  Ref<SceneObject> selected_;
  Ref<SceneObject> lastPressed_;
  double lastPressTime_ = 0;
  int lastClickCount_ = 0;
};

}  // namespace scenix
