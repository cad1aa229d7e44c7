/*
 * Hands the settings of the fog and outline effects to their materials and chooses which extra
 * textures a camera makes. In each class OnValidate does the work; Start or OnEnable calls it, and
 * it is registered so that it can be called again after a setting has changed. The fog bakes its
 * gradients into one-pixel-high textures that it owns: it replaces them when it is validated with
 * a gradient set and destroys them when it ends.
 */
#include "minigames/effects/depth_effects.h"

#include <algorithm>

#include "engine/device/screen.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace CasualGame::lib_Pelvar::ImageEffects {

using namespace scenix;

namespace {

constexpr int kLookUpWidth = 256;
constexpr float kReferenceHeight = 1280;
constexpr float kDepthUnit = 0.001f;

// Without a gradient the texture stays as it is.
Ref<Texture> Rebuild(Ref<Texture>& texture, const std::optional<ColorGradient>& gradient) {
  if (!gradient) return texture;
  // Each call makes a new texture, so the old one has to go first or it would stay behind.
  // References to it that others still hold become empty.
  DestroyImmediate(texture);
  texture = Create<Texture>(kLookUpWidth, 1);
  for (int x = 0; x < kLookUpWidth; ++x) {
    // Dividing by 255 instead of 256 puts the last pixel at exactly 1, the end of the gradient;
    // pixel 51 is at 51 / 255 = 0.2.
    texture->SetPixel(x, 0, gradient->Evaluate(static_cast<float>(x) / (kLookUpWidth - 1)));
  }
  return texture;
}

}  // namespace

void GradientFog::OnValidate() {
  // Without a material no look-up texture is built either, so OnValidate has to be called again
  // once there is one.
  if (!material) return;
  // Rebuild changes the member through its reference, so the effect and the material share one
  // texture. If there has never been a gradient, the material gets an empty reference.
  material->SetTexture("_DistanceLUT", Rebuild(_lutDepth, distanceGradient));
  material->SetFloat("_Near", near);
  material->SetFloat("_Far", far);
  // The switches go to the shader as floats, 1 for true and 0 for false.
  material->SetFloat("_UseDistanceFog", useDistance);
  material->SetFloat("_UseDistanceFogOnSky", useDistanceFogOnSky);
  material->SetFloat("_DistanceFogIntensity", distanceFogIntensity);

  material->SetTexture("_HeightLUT", Rebuild(_lutHeight, heightGradient));
  material->SetFloat("_LowWorldY", low);
  material->SetFloat("_HighWorldY", high);
  material->SetFloat("_UseHeightFog", useHeight);
  material->SetFloat("_UseHeightFogOnSky", useHeightFogOnSky);
  material->SetFloat("_HeightFogIntensity", heightFogIntensity);
  material->SetFloat("_DistanceHeightBlend", distanceHeightBlend);
}

void GradientFog::Start() {
  OnValidate();
}

// The effect made these textures itself, so it also has to destroy them; the material only refers
// to them.
void GradientFog::OnDestroy() {
  DestroyImmediate(_lutDepth);
  DestroyImmediate(_lutHeight);
}

void EdgeOutline::OnValidate() {
  if (!material) return;
  material->SetKeyword("OUTLINE_USE_DEPTH", useDepth);
  material->SetKeyword("OUTLINE_USE_NORMALS", useNormals);
  material->SetColor("_EdgeColor", edgeColor);
  material->SetColor("_EdgeNormalColor", edgeNormalColor);
  // On a screen 2560 pixels high a thickness of 1 becomes 2. At 640 it would be 0.5 and is raised
  // to 1, but a thickness that isn't scaled has no such lower limit. The height is read only here,
  // so a later change of the screen has no effect until the next call.
  const float scaled = thickness * static_cast<float>(Screen::GetHeight()) / kReferenceHeight;
  material->SetFloat("_Thickness", iScaleWithResolusion ? std::max(scaled, 1.0f) : thickness);
  // Depth thresholds are set in thousandths: the default maximum of 0.25 reaches the shader as
  // 0.00025. Those for normals go unscaled.
  material->SetVector("_DepthThresholds",
                      Vector4(minDepthThreshold, maxDepthThreshold, 0, 0) * kDepthUnit);
  material->SetVector("_NormalsThresholds", {minNormalsThreshold, maxNormalsThreshold, 0, 0});
}

void EdgeOutline::Start() {
  OnValidate();
}

// The scene object must have a Camera, whose mask is changed in place.
void SetCameraDepth::OnValidate() {
  uint32_t& textures = GetSceneObject()->GetComponent<Camera>()->extraTextures;
  // Switched on, this adds one flag and keeps those that others have set; switched off, it
  // replaces the whole mask.
  textures = RenderDepth ? textures | Camera::kDepthTexture : depthTextureMode;
}

void SetCameraDepth::OnEnable() {
  OnValidate();
}

namespace {

// The look-up textures aren't listed, since OnValidate makes them anew from the gradients. It is
// listed itself because a script that changes a field has to call it for the material to follow.
const auto kFog = Register<GradientFog, ImageEffect>()
                      .Field<&GradientFog::useDistance>()
                      .Field<&GradientFog::distanceGradient>()
                      .Field<&GradientFog::near>()
                      .Field<&GradientFog::far>()
                      .Field<&GradientFog::distanceFogIntensity>()
                      .Field<&GradientFog::useDistanceFogOnSky>()
                      .Field<&GradientFog::useHeight>()
                      .Field<&GradientFog::heightGradient>()
                      .Field<&GradientFog::low>()
                      .Field<&GradientFog::high>()
                      .Field<&GradientFog::heightFogIntensity>()
                      .Field<&GradientFog::useHeightFogOnSky>()
                      .Field<&GradientFog::distanceHeightBlend>()
                      .Method<&GradientFog::OnValidate>();

const auto kEdges = Register<EdgeOutline, ImageEffect>()
                        .Field<&EdgeOutline::edgeColor>()
                        .Field<&EdgeOutline::edgeNormalColor>()
                        .Field<&EdgeOutline::iScaleWithResolusion>()
                        .Field<&EdgeOutline::thickness>()
                        .Field<&EdgeOutline::useDepth>()
                        .Field<&EdgeOutline::useNormals>()
                        .Field<&EdgeOutline::minDepthThreshold>()
                        .Field<&EdgeOutline::maxDepthThreshold>()
                        .Field<&EdgeOutline::minNormalsThreshold>()
                        .Field<&EdgeOutline::maxNormalsThreshold>()
                        .Method<&EdgeOutline::OnValidate>();

const auto kDepth = Register<SetCameraDepth, Component>()
                        .Field<&SetCameraDepth::RenderDepth>()
                        .Field<&SetCameraDepth::depthTextureMode>()
                        .Method<&SetCameraDepth::OnValidate>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar::ImageEffects
