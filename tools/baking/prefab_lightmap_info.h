#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/draw/light.h"
#include "engine/draw/lightmaps.h"
#include "engine/draw/renderer.h"
#include "engine/scene/scenes.h"

namespace global {

// Lets a template keep the light that was baked for it alone. While it is enabled its lightmaps are
// in the scene's table, whichever scene that is, and its renderers point at them.
class PrefabLightmapInfo : public scenix::Component {
 public:
  struct RendererInfo {
    scenix::Ref<scenix::Renderer> renderer;
    int lightmapIndex = 0;  // in `lightmapBakingSet`
    scenix::Vector4 lightmapOffsetScale{0};
  };
  struct LightmapDataBaked {
    scenix::Ref<scenix::Texture> lightmapColor;  // the same texture is the same lightmap
    scenix::Ref<scenix::Texture> lightmapDir = {};
    scenix::Ref<scenix::Texture> shadowMask = {};
    int runtimeLightmapIdx = -1;  // in the scene's table
  };
  struct LightBakingOutputBaked {
    scenix::Ref<scenix::Light> light;
    scenix::LightBakeType lightmapBaketype = scenix::LightBakeType::Baked;
    scenix::MixedLighting mixedLightingMode = scenix::MixedLighting::IndirectOnly;
  };

  void OnEnable() override;
  void OnDisable() override;
  void OnSceneLoaded(const std::string& scene, scenix::SceneMode mode);

  std::vector<RendererInfo> rendererSet;
  std::vector<LightmapDataBaked> lightmapBakingSet;
  std::vector<LightBakingOutputBaked> lightBakingSet;
  scenix::Ref<scenix::Object> lightingSettingsObj;  // these three are for the baking only
  std::string lightingDataPath;
  static inline int prefabBakeVersion = 1;

 private:
  static const bool kSteps;

  void InitPrefabLightmap();
  void ApplyLightmapData();
  void RemoveLightmapData();
  void MergeInto(scenix::Lightmaps& lightmaps);
  static void ApplyRendererInfo(const std::vector<RendererInfo>& rendererInfoSet,
                                const std::vector<LightmapDataBaked>& lightmapBakingSet,
                                const std::vector<LightBakingOutputBaked>& lightsInfo);
  static void ForgetScene();

  bool hasApplyLightmapData = false;
  static inline std::vector<scenix::Ref<PrefabLightmapInfo>> applied_;  // in the order of merging
  static inline scenix::Lightmaps orgSceneLightmapDatas;                // before the first of them
};

}  // namespace global
