#pragma once

#include "engine/base/event.h"

namespace scenix {

struct Vibration {
  enum class Pattern { Emphasis, Constant, Preset };

  Pattern pattern;
  float amplitude = 0;
  float frequency = 0;
  float duration = 0;  // seconds, of a constant one
  int preset = -1;     // the phone's number of a ready-made one; -1 is none
  friend bool operator==(const Vibration&, const Vibration&) = default;
};

// The phone's motor. Main thread.
class Haptics {
 public:
  static void PlayEmphasis(float amplitude, float frequency) {
    Played()({Vibration::Pattern::Emphasis, amplitude, frequency});
  }
  static void PlayConstant(float amplitude, float frequency, float duration) {
    Played()({Vibration::Pattern::Constant, amplitude, frequency, duration});
  }
  static void PlayPreset(int preset) {
    Played()({.pattern = Vibration::Pattern::Preset, .preset = preset});
  }

  // What stands for the motor listens here.
  static Event<const Vibration&>& Played() {
    static Event<const Vibration&> event;
    return event;
  }
};

}  // namespace scenix
