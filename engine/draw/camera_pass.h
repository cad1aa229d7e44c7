#pragma once

#include <vector>

#include "engine/draw/drawing.h"

namespace scenix {

// One drawing of one camera, with all its hooks. These may end any object, the camera too.
class CameraPass {
 public:
  explicit CameraPass(Camera& camera) : camera_(&camera) {}
  void Run() noexcept;

  // After all cameras of a frame: renderers learn whether one of them saw it.
  static void SettleVisibility();

 private:
  std::vector<Ref<Renderer>> Cull() const;
  Pass Collect(const std::vector<Ref<Renderer>>& seen) const;
  void RunImageEffects(RenderHooks::ImageStep step) const;

  const Ref<Camera> camera_;
};

}  // namespace scenix
