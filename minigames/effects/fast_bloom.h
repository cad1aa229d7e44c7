#pragma once

#include "minigames/effects/image_effect.h"

namespace CasualGame::lib_Pelvar::ImageEffects {

// Lets what is bright glow: the picture is halved level by level, and added up again on the way
// back.
class FastBloom : public ImageEffect {
 public:
  bool SetBloomIterations = false;  // else the screen's size decides the number of levels
  int32_t BloomIterations = 5;
  float BloomDiffusion = 1;
  scenix::Color BloomColor;
  float BloomAmount = 1;
  float BloomThreshold = 1;
  float BloomSoftness = 0;

  void OnRenderImage(Target source, Target destination) override;

 protected:
  void Draw(Target source, Target destination) override;

 private:
  void SetProperties() const;
  int CountLevels() const;
};

class FastBloom_Opaque : public FastBloom {};

}  // namespace CasualGame::lib_Pelvar::ImageEffects
