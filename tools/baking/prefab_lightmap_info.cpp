/*
 * Adds an object's own baked lightmaps to the scene's table while it is enabled, and takes them
 * out again afterwards. Enabling and each scene load lead through InitPrefabLightmap to
 * ApplyLightmapData, which merges into a copy of the table, installs it and then points the
 * renderers at the new places. All instances share one list of who has merged and one copy of the
 * table from before the first merge. Taking one out therefore restores that copy and lets the
 * others merge again.
 */
#include "tools/baking/prefab_lightmap_info.h"

#include <algorithm>
#include <utility>

#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"

namespace global {

using namespace scenix;

void PrefabLightmapInfo::OnEnable() {
  // A static local, so ForgetScene is added once for all instances, at the first enable.
  [[maybe_unused]] static const bool kFollows = (Scenes::ScenesEnded().Add(&ForgetScene), true);
  InitPrefabLightmap();
  Scenes::SceneLoaded().Add(Bind<&PrefabLightmapInfo::OnSceneLoaded>(Ref(this)));
}

void PrefabLightmapInfo::OnDisable() {
  RemoveLightmapData();
  // Has to be the same binding that OnEnable added.
  Scenes::SceneLoaded().Remove(Bind<&PrefabLightmapInfo::OnSceneLoaded>(Ref(this)));
}

void PrefabLightmapInfo::OnSceneLoaded(const std::string&, SceneMode) {
  // Does nothing for an instance whose flag is still set; one that ForgetScene reset merges again
  // here.
  InitPrefabLightmap();
}

void PrefabLightmapInfo::InitPrefabLightmap() {
  Log::Warning("PrefabLightmapInfo enabled:{0},hasApplyLightmapData:{1}", IsEnabled(),
               hasApplyLightmapData);
  if (IsActiveAndEnabled())
    ApplyLightmapData();
  else
    RemoveLightmapData();
}

void PrefabLightmapInfo::ApplyLightmapData() {
  if (hasApplyLightmapData) return;
  if (rendererSet.empty()) {
    return Log::WriteLine(LogLevel::Warning, "未生成烘焙数据，请点击 [烘焙 Prefab] 进行烘焙", {},
                          this);
  }
  // A copy, so that the scene's table stays as it was if there turns out to be nothing to install.
  Lightmaps merged = Lightmaps::OfScene();
  const bool wasEmpty = merged.table.empty();
  MergeInto(merged);
  if (merged.table.empty()) {
    return Log::Error("PrefabLightmapInfo lightmaps is empty, baked lightmap is empty");
  }
  if (wasEmpty) Log::Warning("PrefabLightmapInfo lightmaps is empty");
  // Only the first to merge saves the table, and before it is replaced; a later one would save the
  // lightmaps of the others along with it.
  if (applied_.empty()) orgSceneLightmapDatas = Lightmaps::OfScene();
  Lightmaps::OfScene() = std::move(merged);
  // Needs the places that MergeInto wrote into lightmapBakingSet.
  ApplyRendererInfo(rendererSet, lightmapBakingSet, lightBakingSet);
  hasApplyLightmapData = true;
  applied_.push_back(this);
}

void PrefabLightmapInfo::MergeInto(Lightmaps& lightmaps) {
  std::vector<Lightmap>& table = lightmaps.table;
  const auto sceneCount = std::ssize(table);
  // One lightmap of this set without a lightmapDir turns it off for the whole table.
  lightmaps.directional = true;
  for (LightmapDataBaked& baked : lightmapBakingSet) {
    auto place = std::ranges::find(table, baked.lightmapColor, &Lightmap::color) - table.begin();
    // Below sceneCount the table held this texture before the merge, and its entry is shared.
    // Otherwise a new one goes to the end: with two entries in the scene, a new texture gets place
    // 2.
    if (place >= sceneCount) {
      if (!baked.lightmapColor) {
        Log::Error("PrefabLightmapInfo lightmapColor is null");
        // Its runtimeLightmapIdx isn't written; at the initial -1, ApplyRendererInfo passes over
        // the renderers that use it.
        continue;
      }
      Log::Warning("PrefabLightmapInfo lightmapColor:{0}", Value(baked.lightmapColor));
      place = std::ssize(table);
      table.push_back({baked.lightmapColor, baked.lightmapDir, baked.shadowMask});
    }
    baked.runtimeLightmapIdx = static_cast<int>(place);
    if (!baked.lightmapDir) lightmaps.directional = false;
  }
}

void PrefabLightmapInfo::ApplyRendererInfo(const std::vector<RendererInfo>& rendererInfoSet,
                                           const std::vector<LightmapDataBaked>& lightmapBakingSet,
                                           const std::vector<LightBakingOutputBaked>& lightsInfo) {
  Log::Warning("PrefabLightmapInfo ApplyRendererInfo lightmap");
  for (const auto& [renderer, index, offsetScale] : Walk(rendererInfoSet)) {
    if (!renderer) continue;
    // This index counts within the baked set, while the renderer needs the place in the scene's
    // table. Index 0 may thus become 2. A renderer that is skipped keeps the values it had.
    if (index < 0 || index >= std::ssize(lightmapBakingSet)) {
      Log::Error("{0} lightmapIndex:{1} 越界, max count;{2}", Value(renderer->GetSceneObject()),
                 index, lightmapBakingSet.size());
      continue;
    }
    const int place = lightmapBakingSet[static_cast<size_t>(index)].runtimeLightmapIdx;
    if (place < 0) continue;
    renderer->lightmapIndex = place;
    renderer->lightmapScaleOffset = offsetScale;
  }
  for (const auto& [light, bakeType, mixedLighting] : lightsInfo) {
    if (light) light->bakingOutput = {0, 0, bakeType, mixedLighting, true};
  }
}

void PrefabLightmapInfo::RemoveLightmapData() {
  Log::Warning("PrefabLightmapInfo remove lightmap:{0},hasApplyLightmapData:{1}", IsEnabled(),
               hasApplyLightmapData);
  // Clearing the flag first makes a second call harmless and keeps this instance out of the loop
  // below.
  if (!std::exchange(hasApplyLightmapData, false)) return;
  // Puts the whole table back, so whatever else was written to it since the first merge goes, too.
  Lightmaps::OfScene() = std::exchange(orgSceneLightmapDatas, {});
  // The others merge anew, and may get other places.
  for (const Ref<PrefabLightmapInfo>& other : std::exchange(applied_, {})) {
    // applied_ is already empty here, so the first to merge again saves the table anew. The flag
    // must be cleared before, or ApplyLightmapData would return at once.
    if (other && std::exchange(other->hasApplyLightmapData, false)) other->ApplyLightmapData();
  }
}

// Those that outlive a scene merge into the next one when it is loaded.
void PrefabLightmapInfo::ForgetScene() {
  // Leaves the tables alone: the next first merge overwrites the saved copy. With its flag
  // cleared, an instance that is disabled later can't put the old scene's table into the new one.
  for (const Ref<PrefabLightmapInfo>& kept : std::exchange(applied_, {})) {
    if (kept) kept->hasApplyLightmapData = false;
  }
}

namespace {
const auto kRendererInfo = Register<PrefabLightmapInfo::RendererInfo>()
                               .Field<&PrefabLightmapInfo::RendererInfo::renderer>()
                               .Field<&PrefabLightmapInfo::RendererInfo::lightmapIndex>()
                               .Field<&PrefabLightmapInfo::RendererInfo::lightmapOffsetScale>();
const auto kLightmapDataBaked =
    Register<PrefabLightmapInfo::LightmapDataBaked>()
        .Field<&PrefabLightmapInfo::LightmapDataBaked::lightmapColor>()
        .Field<&PrefabLightmapInfo::LightmapDataBaked::lightmapDir>()
        .Field<&PrefabLightmapInfo::LightmapDataBaked::shadowMask>()
        .Field<&PrefabLightmapInfo::LightmapDataBaked::runtimeLightmapIdx>();
const auto kLightBakingOutputBaked =
    Register<PrefabLightmapInfo::LightBakingOutputBaked>()
        .Field<&PrefabLightmapInfo::LightBakingOutputBaked::light>()
        .Field<&PrefabLightmapInfo::LightBakingOutputBaked::lightmapBaketype>()
        .Field<&PrefabLightmapInfo::LightBakingOutputBaked::mixedLightingMode>();
const auto kPrefabLightmapInfo = Register<PrefabLightmapInfo, Component>()
                                     .Field<&PrefabLightmapInfo::rendererSet>()
                                     .Field<&PrefabLightmapInfo::lightmapBakingSet>()
                                     .Field<&PrefabLightmapInfo::lightBakingSet>()
                                     .Field<&PrefabLightmapInfo::lightingSettingsObj>()
                                     .Field<&PrefabLightmapInfo::lightingDataPath>()
                                     .Field<&PrefabLightmapInfo::prefabBakeVersion>();
}  // namespace

// A static member, because most of the methods it names are private.
const bool PrefabLightmapInfo::kSteps = scenix::Extend<PrefabLightmapInfo>()
                                            .Step<&PrefabLightmapInfo::OnSceneLoaded>()
                                            .Step<&PrefabLightmapInfo::InitPrefabLightmap>()
                                            .Step<&PrefabLightmapInfo::ApplyLightmapData>()
                                            .Step<&PrefabLightmapInfo::ApplyRendererInfo>()
                                            .Step<&PrefabLightmapInfo::RemoveLightmapData>();

}  // namespace global
