#pragma once

#include <vector>

#include "engine/draw/drawing.h"

namespace CasualGame::lib_Pelvar::ImageEffects {

// The base of components that change the picture of the camera on their object by the passes of a
// material. Without one the picture stays as it is.
class ImageEffect : public scenix::Component, public scenix::RenderHooks {
 public:
  using Target = scenix::Ref<scenix::RenderTarget>;

  scenix::Ref<scenix::Material> material;

  ImageStep GetImageStep() const override;
  void OnRenderImage(Target source, Target destination) override;

 protected:
  // There is a material. By default all of its passes are drawn.
  virtual void Draw(Target source, Target destination);

  // Temporary targets that go back together.
  class Scratch {
   public:
    explicit Scratch(scenix::RenderFormat format) noexcept : format_(format) {}
    Scratch(const Scratch&) = delete;
    ~Scratch();

    Target Take(int width, int height);  // at least 1 by 1

   private:
    const scenix::RenderFormat format_;
    std::vector<Target> taken_;
  };
};

// Smooths edges.
class FXAA : public ImageEffect {
 public:
  float Sharpness = 4;
  float Threshold = 0.2f;

 protected:
  void Draw(Target source, Target destination) override;
};

// Darkens where surfaces meet: found at full size, and blurred at a half and a quarter of it.
class FastSSAO : public ImageEffect {
 public:
  float Intensity = 1, BlurAmount = 1, Radius = 1, Area = 1;
  bool FastMode = false;

 protected:
  void Draw(Target source, Target destination) override;
};

class FastSSAOO_Transparent : public FastSSAO {};

}  // namespace CasualGame::lib_Pelvar::ImageEffects

namespace zerk::MiniGameBase {
class FXAA : public CasualGame::lib_Pelvar::ImageEffects::FXAA {};
}  // namespace zerk::MiniGameBase
