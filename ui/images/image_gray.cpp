/*
 * Swaps materials to show an object, or a whole group of graphics, in grey and back. ImageGray
 * works on its own object and keeps the renderers it has found; PanelkitGray fills a list once and
 * then goes through it at each switch. Neither remembers which material is set, so a switch simply
 * writes it again.
 */
#include "ui/images/image_gray.h"

#include "engine/draw/sprite_renderer.h"
#include "engine/object/register.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/text.h"

namespace Druv::UI {

using namespace scenix;

void ImageGray::SetEnable(bool enable) {
  const Ref<Material> material = enable ? grayMaterial : normalMaterial;
  const SceneObject& object = *GetSceneObject();
  // An image ends the search. Without one, a raw image and a text are both switched if present.
  if (const auto image = object.GetComponent<UIImage>()) return image->SetMaterial(material);
  if (const auto rawImage = object.GetComponent<UIRawImage>()) rawImage->SetMaterial(material);
  if (const auto text = object.GetComponent<scenix::UIText>()) text->SetMaterial(material);
}

// Looks up the renderer until one is found and then keeps it. A miss isn't remembered, so a
// renderer added later is found by the next call. Each type needs its own `kept`, or one method
// would switch what another had found.
template <class T>
bool ImageGray::Switch(Ref<Renderer>& kept, bool enable) {
  if (!kept) kept = GetSceneObject()->GetComponent<T>();
  if (kept) kept->SetSharedMaterial(enable ? grayMaterial : normalMaterial);
  return bool(kept);
}

bool ImageGray::SetMeshGrayEnable(bool enable) {
  return Switch<MeshRenderer>(meshRenderer, enable);
}

bool ImageGray::SetSkinnedMeshGrayEnable(bool enable) {
  return Switch<SkinnedMeshRenderer>(skinnedMeshRenderer, enable);
}

bool ImageGray::SetRendererGrayEnable(bool enable) {
  return Switch<Renderer>(renderer, enable);
}

bool ImageGray::SetSpriteRendererGrayEnable(bool enable) {
  return Switch<SpriteRenderer>(spriteRenderer, enable);
}

bool ImageGray::SetSpriteGrayEnable(bool enable) {
  return SetRendererGrayEnable(enable);
}

void PanelkitGray::SetEnable(bool enable) {
  // This comes first so that the group is filled before it is used.
  Init();
  for (const Ref<UIGraphic>& graphic : UIGrayGroup) {
    if (graphic) graphic->SetMaterial(enable ? GrayMaterial : NormalMaterial);
  }
}

// Takes one graphic of this object and none from its children; an object without any is passed
// over. The material changes only at the next SetEnable.
void PanelkitGray::AddUIGrayGroup(const Ref<Transform>& trans) {
  if (const auto graphic = trans->GetSceneObject()->GetComponent<UIGraphic>()) {
    UIGrayGroup.push_back(graphic);
  }
}

void PanelkitGray::Init() {
  // IsInit is set even when the group was filled by hand, so the search runs at most once. One
  // graphic added before the first use is enough to prevent it, and graphics created later have to
  // be added by hand.
  if (std::exchange(IsInit, true) || !UIGrayGroup.empty()) return;
  for (const auto& trans : GetSceneObject()->GetComponentsInChildren<Transform>()) {
    AddUIGrayGroup(trans);
  }
}

namespace {
const auto kImageGray = Register<ImageGray, Component>()
                            .Field<&ImageGray::grayMaterial>()
                            .Field<&ImageGray::normalMaterial>()
                            .Method<&ImageGray::SetEnable>()
                            .Method<&ImageGray::SetMeshGrayEnable>()
                            .Method<&ImageGray::SetSkinnedMeshGrayEnable>()
                            .Method<&ImageGray::SetRendererGrayEnable>()
                            .Method<&ImageGray::SetSpriteRendererGrayEnable>()
                            .Method<&ImageGray::SetSpriteGrayEnable>();
const auto kPanelGray = Register<PanelkitGray, Component>()
                            .Field<&PanelkitGray::UIGrayGroup>()
                            .Field<&PanelkitGray::GrayMaterial>()
                            .Field<&PanelkitGray::NormalMaterial>()
                            .Field<&PanelkitGray::IsInit>()
                            .Method<&PanelkitGray::SetEnable>()
                            .Method<&PanelkitGray::AddUIGrayGroup>()
                            .Method<&PanelkitGray::Init>();
}  // namespace

}  // namespace Druv::UI
