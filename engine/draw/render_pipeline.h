#pragma once

namespace scenix {

// Whether the game draws by a pipeline of its own, not by the engine's. The pictures here are the
// same either way; scripts and components ask in order to set their cameras up.
struct RenderPipeline {
  static inline bool isActive = false;
};

}  // namespace scenix
