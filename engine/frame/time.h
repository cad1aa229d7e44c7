#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace scenix {

// The client's clocks. They differ on purpose and are not interchangeable:
//   Now, Delta, UnscaledDelta   the frame's values, the same all through a frame; main thread
//   SinceStartup                real seconds since the process began, read at the call; any thread
//   UtcTicks, UtcTimeText ...   the wall clock; any thread
// A moment is a double: in a week a float loses the frames, and a sum of them its seconds.
// Tests set a clock by hand: with SetManual the real-time clocks and the wall clock stand still
// until Advance, and each FrameLoop::Step moves them by its seconds.
class Time {
 public:
  static double Now() noexcept;          // scaled seconds since start
  static float Delta() noexcept;         // scaled length of this frame
  static double UnscaledNow() noexcept;  // real time since start-up at the beginning of this frame
  static float UnscaledDelta() noexcept;
  static float FixedDelta() noexcept;  // length of a physics step, 0.02 s
  static int FrameCount() noexcept;

  static float GetScale() noexcept;
  static void SetScale(float scale) noexcept;  // below 0 counts as 0

  static double SinceStartup() noexcept;
  static uint64_t SteadyMilliseconds() noexcept;

  // 100 ns since the beginning of year 1, UTC.
  static int64_t UtcTicks() noexcept;
  static int64_t UnixSeconds() noexcept;

  // The wall clock in local time by a picture of yyyy, MM, dd, HH (hh: 1 to 12), mm, ss and f for
  // each digit of the second's fraction, up to seven: "yyyy-MM-dd.HH-mm-ss-ff".
  static std::string LocalTimeText(std::string_view picture);
  static std::string UtcTimeText(std::string_view picture);

  static void SetManual(bool manual);
  static void Advance(double seconds);

 private:
  friend class FrameLoop;
  static void BeginFrame(double seconds) noexcept;
  static void Reset() noexcept;
};

}  // namespace scenix
