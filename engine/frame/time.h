#pragma once

#include <cstdint>
#include <string>

namespace scenix {

// The client's clocks. They differ on purpose and are not interchangeable:
//   Now, Delta, UnscaledDelta   the frame's values, the same all through a frame; main thread
//   SinceStartup                real seconds since the process began, read at the call; any thread
//   UtcTicks, LocalTimeText     the wall clock; any thread
// Tests set a clock by hand: with SetManual the real-time clocks stand still until Advance.
class Time {
 public:
  static float Now() noexcept;          // scaled seconds since start
  static float Delta() noexcept;        // scaled length of this frame
  static float UnscaledNow() noexcept;  // real time since start-up at the beginning of this frame
  static float UnscaledDelta() noexcept;
  static float FixedDelta() noexcept;  // length of a physics step, 0.02 s at start
  static int FrameCount() noexcept;

  static float GetScale() noexcept;
  static void SetScale(float scale) noexcept;

  static double SinceStartup() noexcept;
  static uint64_t SteadyMilliseconds() noexcept;

  // 100 ns since the beginning of year 1, UTC.
  static int64_t UtcTicks() noexcept;
  static int64_t UnixSeconds() noexcept;

  // The wall clock in local time by a picture: "yyyy-MM-dd.HH-mm-ss-ff".
  static std::string LocalTimeText(const char* picture);

  static void SetManual(bool manual);
  static void Advance(double seconds);

 private:
  friend class FrameLoop;
};

}  // namespace scenix
