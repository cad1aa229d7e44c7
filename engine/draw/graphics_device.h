#pragma once

namespace scenix {

// What the phone's graphics processor can do. Set before anything is drawn.
struct GraphicsDevice {
  static inline bool hasHighRangeTargets = true;  // RenderFormat::HighRange
};

}  // namespace scenix
