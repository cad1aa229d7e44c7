#pragma once

#include "engine/draw/camera.h"
#include "engine/ui/graphics/image.h"

namespace global {

// Gives the raw image on its object a still, tinted picture of what is behind a window, each time
// it is enabled. The picture is its own, and ends with the next one or with itself.
class LoadBlackBlurBg : public scenix::Component {
 public:
  void OnRenderingBlackBlurBgByCPU();             // what the camera sees, now
  scenix::Routine OnRenderingBlackBlurBgByGPU();  // the same without holding the frame up
  scenix::Routine OnRenderingBlackBlurBg();       // the whole screen, at the end of the frame

  // The caller ends it.
  static scenix::Ref<scenix::Texture> ScaleTexture(const scenix::Ref<scenix::Texture>& source,
                                                   float targetWidth, float targetHeight);

  void Awake() override;
  void OnEnable() override;
  void OnDestroy() override;

  scenix::Ref<scenix::Camera> uiCamera;  // absent: the one at "UIRoot/UICamera"
  scenix::Ref<scenix::UIRawImage> image;
  scenix::Color color;

 private:
  void FindCamera();
  void Show(const scenix::Ref<scenix::Texture>& picture);

  scenix::Ref<scenix::Texture> picture_;
};

}  // namespace global
