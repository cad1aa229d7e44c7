#include "tools/drawing/render_object_tool.h"

#include <utility>

#include "engine/base/guard.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace global {

using namespace scenix;

void RTTData::Destroy() {
  RenderTarget::ReleaseTemporary(std::exchange(renderTexture, {}));
}

const SharedRef<RenderObjectTool>& RenderObjectTool::Instance() {
  static const scenix::SharedRef _instance = std::make_shared<RenderObjectTool>();
  return _instance;
}

Ref<RenderTarget> RenderObjectTool::RenderGameObject(Ref<SceneObject>, const std::string& rttName,
                                                     int width, int height,
                                                     Ref<Camera> renderCamera) {
  constexpr int kDepthBits = 24;
  if (!renderCamera) {
    Log::Error("摄像机不能设置为空");
    return nullptr;
  }
  RTTData& cached = cachedRenderer[rttName];
  Ref<RenderTarget> picture = cached.renderTexture;
  if (!picture || picture->GetWidth() != width || picture->GetHeight() != height) {
    cached.Destroy();
    picture = cached.renderTexture = RenderTarget::GetTemporary(width, height, kDepthBits);
    picture->SetName(rttName);
  }
  ClearRenderTexture(picture);
  const Ref<RenderTarget> before = std::exchange(renderCamera->target, picture);
  Guard([&] { renderCamera->Render(); });
  renderCamera->target = before;
  return picture;
}

void RenderObjectTool::ClearRenderTexture(Ref<RenderTarget> renderTex) const {
  renderTex->Fill(transparentBlack);
}

void RenderObjectTool::ReleaseRenderTexture(const std::string& rttName) {
  if (RTTData* cached = cachedRenderer.Find(rttName)) cached->Destroy();
  cachedRenderer.Erase(rttName);
}

namespace {
const auto kRTTData =
    Register<RTTData>().Field<&RTTData::renderTexture>().Method<&RTTData::Destroy>();
const auto kRenderObjectTool = Register<RenderObjectTool>()
                                   .Property<&RenderObjectTool::Instance>("Instance")
                                   .Method<&RenderObjectTool::RenderGameObject>()
                                   .Method<&RenderObjectTool::ClearRenderTexture>()
                                   .Method<&RenderObjectTool::ReleaseRenderTexture>();
}  // namespace

}  // namespace global
