#pragma once

#include <string_view>

#include "engine/draw/camera.h"

namespace global {

// Warns of each event in the life of its object, with the time that it stayed enabled.
class GameObjectLifeTest : public scenix::Component, public scenix::RenderHooks {
 public:
  void Awake() override;
  void Start() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnBecameVisible() override;
  void OnBecameInvisible() override;
  void OnDestroy() override;

 private:
  void Tell(std::string_view event) const;

  double startTime = 0;
};

}  // namespace global
