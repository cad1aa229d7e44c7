#pragma once

#include <span>
#include <string>

#include "engine/base/event.h"
#include "engine/math/shapes.h"

namespace scenix {

struct ImmediateStyle {
  int fontSize = 14;
  Color color = {};
  Color background = {0, 0, 0, 0};
};

struct ImmediateLabel {
  Rect place;  // in pixels, from the upper left corner of the screen
  std::string text;
  ImmediateStyle style;
};

// Texts for developers over everything else, given anew in each frame. They are written down, and
// in no picture. Main thread.
class Immediate {
 public:
  // Raised once in a frame, when it is drawn. Its listeners give their texts.
  static Event<>& Pass();
  static void Label(const Rect& place, std::string text, const ImmediateStyle& style = {});

  static std::span<const ImmediateLabel> GetLabels() noexcept;  // of the last pass
};

}  // namespace scenix
