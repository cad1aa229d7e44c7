#pragma once

#include <string>

#include "engine/ui/immediate.h"

namespace scenix {

// A label of Immediate that can be tapped. Its owner keeps it from pass to pass.
class ImmediateButton {
 public:
  // In each pass. True in the frame in which a finger that came down on it is lifted there.
  bool Show(const Rect& place, std::string text, const ImmediateStyle& style = {});

 private:
  bool pressed_ = false;
};

}  // namespace scenix
