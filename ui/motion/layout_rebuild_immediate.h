#pragma once

#include "engine/ui/element.h"

namespace global::UI {

// Lays its own rectangle out anew in every frame's update, without waiting for the drawing.
class LayoutRebuildImmediate : public scenix::UIElement {
 public:
  // Does the same for `rect`, until that has a width at the end of a frame.
  scenix::Routine UpdateLayout(scenix::Ref<scenix::UIRectangle> rect);

  void Update() override;

  bool bNeedsUpdate = true;  // set at the end of UpdateLayout, for scripts
};

}  // namespace global::UI
