#pragma once

#include <string_view>
#include <vector>

#include "engine/math/math.h"

namespace scenix {

enum class TouchPhase { Began, Moved, Stationary, Ended };

struct Touch {
  int finger = 0;
  Vector2 position{};  // pixels of the screen, from its lower left corner
  Vector2 delta{};     // since the last frame
  TouchPhase phase = TouchPhase::Began;
};

// The player's fingers and keys, the same all through a frame. Main thread.
class Input {
 public:
  // In the order in which they began. A touch is still there in the frame in which it ended.
  static const std::vector<Touch>& GetTouches() noexcept;

  // The finger that came down when no other was, until it is lifted; the position stays then.
  static Vector2 GetPointerPosition() noexcept;
  static Vector2 GetPointerDelta() noexcept;  // its way since the last frame
  static int GetPointerFinger() noexcept;     // -1 when there is none
  static bool WasPointerPressed() noexcept;   // in this frame, as for all that follow "Was"
  static bool IsPointerHeld() noexcept;
  static bool WasPointerReleased() noexcept;

  // The phone's back key.
  static constexpr std::string_view kBackKey = "escape";
  static bool WasKeyPressed(std::string_view key) noexcept;
  static bool IsKeyHeld(std::string_view key) noexcept;

  static bool WasAnythingPressed() noexcept;

  // Notches that the wheel of a mouse was turned since the last frame.
  static Vector2 GetWheelDelta() noexcept;

  // How fast the phone turns about its axes, in radians a second. Zero while the gyroscope is off.
  static Vector3 GetRotationRate() noexcept;
  static bool IsGyroscopeEnabled() noexcept;
  static void SetGyroscopeEnabled(bool enabled) noexcept;

  // What the player does; the game sees it from the next frame on. A press and a release that come
  // at once are seen in two frames; of several moves only the last is, so a drag takes some frames.
  static void PressTouch(int finger, Vector2 position);
  static void MoveTouch(int finger, Vector2 position);
  static void ReleaseTouch(int finger);
  static void PressKey(std::string_view key);
  static void ReleaseKey(std::string_view key);
  static void TurnWheel(Vector2 notches);
  static void TurnPhone(Vector3 radiansPerSecond);  // at once, and until the next call
};

}  // namespace scenix
