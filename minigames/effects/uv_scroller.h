#pragma once

#include <optional>

#include "engine/draw/material.h"
#include "engine/scene/component.h"

namespace CasualGame::lib_Pelvar::Morvex {

// Moves the main texture of a material, for all that use it, and puts it back when it is disabled.
class UvScroller : public scenix::Component {
 public:
  scenix::Ref<scenix::Material> targetMaterial;
  float speedX = 0, speedY = 0;  // textures a second

  void Start() override;
  void Update() override;
  void OnDisable() override;

 private:
  scenix::Vector2 offset{0};
  std::optional<scenix::Vector2> initOffset;
};

}  // namespace CasualGame::lib_Pelvar::Morvex
