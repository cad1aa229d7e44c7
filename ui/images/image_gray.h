#pragma once

#include <vector>

#include "engine/draw/renderer.h"
#include "engine/ui/graphics/graphic.h"

namespace Druv::UI {

// Switches what is drawn of its object between a grey and a normal material.
class ImageGray : public scenix::Component {
 public:
  // The image or, without one, the raw image and the text.
  void SetEnable(bool enable);

  // False when the object has no such renderer.
  bool SetMeshGrayEnable(bool enable);
  bool SetSkinnedMeshGrayEnable(bool enable);
  bool SetRendererGrayEnable(bool enable);
  bool SetSpriteRendererGrayEnable(bool enable);
  bool SetSpriteGrayEnable(bool enable);  // any renderer

  scenix::Ref<scenix::Material> grayMaterial;
  scenix::Ref<scenix::Material> normalMaterial;

 private:
  template <class T>
  bool Switch(scenix::Ref<scenix::Renderer>& kept, bool enable);

  scenix::Ref<scenix::Renderer> meshRenderer;
  scenix::Ref<scenix::Renderer> skinnedMeshRenderer;
  scenix::Ref<scenix::Renderer> renderer;
  scenix::Ref<scenix::Renderer> spriteRenderer;
};

// The same for a group of graphics: those it is given or, at its first use, the active ones on and
// below its object.
class PanelkitGray : public scenix::Component {
 public:
  void SetEnable(bool enable);
  void AddUIGrayGroup(const scenix::Ref<scenix::Transform>& trans);
  void Init();

  std::vector<scenix::Ref<scenix::UIGraphic>> UIGrayGroup;
  scenix::Ref<scenix::Material> GrayMaterial;
  scenix::Ref<scenix::Material> NormalMaterial;
  bool IsInit = false;
};

}  // namespace Druv::UI
