#pragma once

#include <cstddef>

#include "engine/scene/component.h"

namespace scenix {

// A component that moves on by itself in each frame while it is enabled, between Update and
// LateUpdate. An error that leaves Advance is logged.
class Animated : public Component {
 public:
  void OnEnable() override;
  void OnDisable() override;

 protected:
  // In this order: what a timeline tells an animator or an effect counts in the same frame.
  enum class Stage { Directors, Animators, Effects, Count };

  explicit Animated(Stage stage) noexcept : stage_(stage) {}

  virtual void Advance() = 0;

 private:
  static void AdvanceAll();
  static const bool kEntered;

  Stage stage_;
  size_t turn_ = 0;  // its place among those of the stage
};

}  // namespace scenix
