#pragma once

namespace scenix {

// For a component that has to know when a clip has written one of its fields.
class AnimationAppliedHandler {
 public:
  virtual void OnDidApplyAnimationProperties() = 0;

 protected:
  ~AnimationAppliedHandler() = default;
};

}  // namespace scenix
