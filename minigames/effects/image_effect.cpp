/*
 * Runs a material's passes over a camera's picture, with smoothing and occlusion built on the same
 * base. OnRenderImage is the way in and calls the virtual Draw, where a subclass sets its shader
 * values before it blits. Effects that need targets in between take them from a Scratch, which
 * must live until the last blit that reads them.
 */
#include "minigames/effects/image_effect.h"

#include <algorithm>

#include "engine/device/screen.h"
#include "engine/object/register.h"

namespace CasualGame::lib_Pelvar::ImageEffects {

using namespace scenix;

RenderHooks::ImageStep ImageEffect::GetImageStep() const {
  return ImageStep::Last;
}

// This check is what lets the Draw overrides use material without testing it.
void ImageEffect::OnRenderImage(Target source, Target destination) {
  if (material) Draw(source, destination);
}

void ImageEffect::Draw(Target source, Target destination) {
  Drawing::BlitTo(source, destination, material);
}

// Runs when the Scratch leaves its scope, also on an early return or an exception, so Draw needs
// no releasing of its own. Copying is deleted because two copies would release the same targets
// twice.
ImageEffect::Scratch::~Scratch() {
  for (const Target& target : taken_) RenderTarget::ReleaseTemporary(target);
}

// The format is the one given to the constructor. Dividing a small screen can give 0, such as 3 /
// 4, which is raised to 1.
ImageEffect::Target ImageEffect::Scratch::Take(int width, int height) {
  return taken_.emplace_back(
      RenderTarget::GetTemporary(std::max(width, 1), std::max(height, 1), 0, format_));
}

void FXAA::Draw(Target source, Target destination) {
  static const ShaderProperty kSharpness{"_Sharpness"}, kThreshold{"_Threshold"};
  material->SetFloat(kSharpness, Sharpness);
  material->SetFloat(kThreshold, Threshold);
  ImageEffect::Draw(source, destination);
}

// Source is read for its format, so it must not be null. The occlusion gets blurred on its way
// down: a 1920 by 1080 screen goes to 960 by 540 and then 480 by 270. The last pass reads the
// untouched source again and finds the occlusion in _BlurTex, which must be set before it.
void FastSSAO::Draw(Target source, Target destination) {
  enum { kOcclusionPass, kBlurPass, kCombinePass };
  static const ShaderProperty kBlurTex{"_BlurTex"}, kIntensity{"_Intensity"},
      kBlurAmount{"_BlurAmount"}, kRadius{"_Radius"}, kArea{"_Area"};
  material->SetFloat(kIntensity, Intensity);
  material->SetFloat(kBlurAmount, BlurAmount);
  material->SetFloat(kRadius, Radius * 0.5f);
  // Keeps _Area above zero when Area is 0.
  material->SetFloat(kArea, Area + 0.1f);
  material->SetKeyword("FAST", FastMode);

  Scratch scratch(source->renderFormat);
  const auto part = [&](int divisor) {
    return scratch.Take(Screen::GetWidth() / divisor, Screen::GetHeight() / divisor);
  };
  const Target full = part(1), half = part(2), quarter = part(4);
  Drawing::BlitTo(source, full, material, kOcclusionPass);
  Drawing::BlitTo(full, half, material, kBlurPass);
  Drawing::BlitTo(half, quarter, material, kBlurPass);
  material->SetTexture(kBlurTex, quarter);
  Drawing::BlitTo(source, destination, material, kCombinePass);
}

namespace {

const auto kImageEffect = Register<ImageEffect, Component>().Field<&ImageEffect::material>();
const auto kSmoothing =
    Register<FXAA, ImageEffect>().Field<&FXAA::Sharpness>().Field<&FXAA::Threshold>();
const auto kBaseSmoothing = Register<zerk::MiniGameBase::FXAA, FXAA>();
const auto kOcclusion = Register<FastSSAO, ImageEffect>()
                            .Field<&FastSSAO::Intensity>()
                            .Field<&FastSSAO::BlurAmount>()
                            .Field<&FastSSAO::Radius>()
                            .Field<&FastSSAO::Area>()
                            .Field<&FastSSAO::FastMode>();
const auto kOtherOcclusion = Register<FastSSAOO_Transparent, FastSSAO>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar::ImageEffects
