// Small work on scene objects, cameras and renderers that would cost scripts many calls.

#include "engine/device/input.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/draw/renderer.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/timeline/timeline.h"
#include "platform/utility/utility.h"

namespace Druv::Script {

using scenix::Camera;
using scenix::PropertyBlock;
using scenix::Ref;
using scenix::Renderer;
using scenix::RenderTarget;
using scenix::Transform;
using scenix::Vector4;

namespace {

constexpr int32_t kFloatProperty = 1;
constexpr int32_t kColorProperty = 2;

// The type decides how much of v counts: 1 takes x alone, 2 takes all of it as a colour, and every
// other number, known or not, sets a vector.
void SetProperty(PropertyBlock& block, int32_t type, scenix::ShaderProperty property,
                 const Vector4& v) {
  if (type == kFloatProperty)
    block.SetFloat(property, v.x);
  else if (type == kColorProperty)
    block.SetColor(property, scenix::ToColor(v));
  else
    block.SetVector(property, v);
}

}  // namespace

// Sets the layer on the object and, by calling itself, on everything below it. The depth of the
// calls is that of the hierarchy.
void Utility::SetLayer(Ref<scenix::SceneObject> go, int32_t layer) {
  go->SetLayer(layer);
  const Transform& transform = *go->GetTransform();
  for (size_t i = 0; i < transform.GetChildCount(); ++i)
    SetLayer(transform.GetChild(i)->GetSceneObject(), layer);
}

// Copies the pose but leaves the scale of dst alone.
void Utility::SyncPositionAndRotate(Ref<Transform> src, Ref<Transform> dst) {
  dst->SetPosition(src->GetPosition());
  dst->SetRotation(src->GetRotation());
}

// Puts tT where tCam shows it at the same spot of its view as goCam shows go. The viewport serves
// as the common frame of the two cameras, and the offset is added last, in world units. If one of
// the four objects is missing, nothing moves.
void Utility::SyncPos(Ref<Transform> go, Ref<Camera> goCam, Ref<Camera> tCam, Ref<Transform> tT,
                      const scenix::Vector3& offset) {
  if (!go || !goCam || !tCam || !tT) return;
  tT->SetPosition(tCam->ViewportToWorld(goCam->WorldToViewport(go->GetPosition())) + offset);
}

void Utility::SetMaterialBlockProperty(int32_t type, Ref<Renderer> renderer,
                                       const std::string& m_PropertyName, const Vector4& v) {
  // The renderer's own block is edited in place, so nothing is set back as in the overload below.
  SetProperty(renderer->EditPropertyBlock(), type, m_PropertyName, v);
}

// Works through a block that the caller supplies and may reuse. Its old content is lost, since
// it's first overwritten with the renderer's properties; that way the ones not named here survive
// when the block is set.
void Utility::SetMaterialBlockProperty(int32_t type, const scenix::SharedRef<PropertyBlock>& block,
                                       Ref<Renderer> renderer, int32_t m_PropertyID,
                                       const Vector4& v) {
  if (block == nullptr || !renderer) return;
  *block = renderer->GetPropertyBlock();
  SetProperty(*block, type, m_PropertyID, v);
  // Until this call the change is in the caller's block and not in the renderer.
  renderer->SetPropertyBlock(*block);
}

// Takes a target of the screen's present size. The caller has to hand it back through
// ReleaseTemporaryRT.
Ref<RenderTarget> Utility::GetTemporaryRT() {
  return RenderTarget::GetTemporary(scenix::Screen::GetWidth(), scenix::Screen::GetHeight());
}

void Utility::ReleaseTemporaryRT(Ref<RenderTarget> rt) {
  RenderTarget::ReleaseTemporary(rt);
}

std::vector<scenix::TimelineOutput> Utility::TimelineAssetOutputs(Ref<scenix::Timeline> timeline) {
  return timeline->GetOutputs();
}

scenix::Vector2 Utility::GetTouchPosition() {
  return scenix::Input::GetPointerPosition();
}

namespace {
using scenix::Overload;
// The two forms of SetMaterialBlockProperty differ in how the property is given, by name or by
// number, and each has to be picked by its full signature.
const auto kScene =
    scenix::Extend<Utility>()
        .Method<Overload<void(int32_t, Ref<Renderer>, const std::string&, const Vector4&)>(
            &Utility::SetMaterialBlockProperty)>()
        .Method<Overload<void(int32_t, const scenix::SharedRef<PropertyBlock>&, Ref<Renderer>,
                              int32_t, const Vector4&)>(&Utility::SetMaterialBlockProperty)>()
        .Method<&Utility::SetLayer>()
        .Method<&Utility::SyncPositionAndRotate>()
        .Method<&Utility::SyncPos>()
        .Method<&Utility::GetTemporaryRT>()
        .Method<&Utility::ReleaseTemporaryRT>()
        .Method<&Utility::TimelineAssetOutputs>()
        .Method<&Utility::GetTouchPosition>();
}  // namespace

}  // namespace Druv::Script
