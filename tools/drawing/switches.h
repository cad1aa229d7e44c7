#pragma once

#include "engine/draw/camera.h"
#include "engine/ui/text/label.h"

namespace global {

// Has a camera that makes no extra texture make one of depth.
class EnableDepthBuffer : public scenix::Component {
 public:
  void Start() override;

  scenix::Ref<scenix::Camera> m_camera;  // absent: that of its object
};

// Gives a label a blue outline of the full width.
class TestTmpOutline : public scenix::Component {
 public:
  void Start() override;

  scenix::Ref<scenix::UILabel> tmptext;
};

}  // namespace global
