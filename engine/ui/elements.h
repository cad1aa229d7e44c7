#pragma once

#include <string>

#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace scenix {

// The area that an element of the user interface takes up, in units of its canvas.
class UIRectangle : public Component {
 public:
  Vector2 size{0};
};

class UIText : public Component {
 public:
  std::string text;
};

}  // namespace scenix
