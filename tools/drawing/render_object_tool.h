#pragma once

#include <memory>
#include <string>

#include "engine/base/ordered_map.h"
#include "engine/draw/camera.h"

namespace global {

struct RTTData {
  void Destroy();

  scenix::Ref<scenix::RenderTarget> renderTexture;
};

// Pictures of what a camera sees, kept by name until they are released.
class RenderObjectTool {
 public:
  static const scenix::SharedRef<RenderObjectTool>& Instance();

  // Into the same target as the last time, unless the size is another. `gameObj` isn't used.
  scenix::Ref<scenix::RenderTarget> RenderGameObject(scenix::Ref<scenix::SceneObject> gameObj,
                                                     const std::string& rttName, int width,
                                                     int height,
                                                     scenix::Ref<scenix::Camera> renderCamera);
  void ClearRenderTexture(scenix::Ref<scenix::RenderTarget> renderTex) const;
  void ReleaseRenderTexture(const std::string& rttName);

 private:
  scenix::OrderedMap<std::string, RTTData> cachedRenderer;
  const scenix::Color transparentBlack{0, 0, 0, 0};
};

}  // namespace global
