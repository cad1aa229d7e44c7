/*
 * Spreads the light of bright areas by running the picture down and up a chain of smaller targets.
 * OnRenderImage copies the picture unchanged when both diffusion and amount are 0; otherwise the
 * base class calls Draw, provided there is a material. Draw sets the material's values before its
 * first pass, and _BloomTex then carries the result of each upward pass to the next and at last to
 * the combining pass.
 */
#include "minigames/effects/fast_bloom.h"

#include <algorithm>
#include <cmath>

#include "engine/device/screen.h"
#include "engine/draw/graphics_device.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"

namespace CasualGame::lib_Pelvar::ImageEffects {

using namespace scenix;

namespace {

enum { kPrefilterPass, kDownPass, kUpPass, kCombinePass };
constexpr int kMostLevelsByScreen = 9;
constexpr int kMostLevels = 32;  // any picture is one pixel by then
constexpr Vector3 kLuminance{0.2126f, 0.7152f, 0.0722f};

// The colour at a brightness of 1.
Color TintOf(const Color& color) {
  // Dividing by the brightness takes the strength out of the colour, so BloomAmount alone sets it.
  // A linear grey of 0.5 has a brightness of 0.5 and becomes 1; black cannot be divided and gives
  // white.
  const Vector4 linear = ToVector(GammaToLinear(color));
  const float brightness = glm::dot(Vector3(linear), kLuminance);
  return brightness > 0 ? ToColor(linear / brightness) : kWhite;
}

}  // namespace

void FastBloom::OnRenderImage(Target source, Target destination) {
  if (BloomDiffusion == 0 && BloomAmount == 0)
    Drawing::BlitTo(source, destination);
  else
    ImageEffect::OnRenderImage(source, destination);
}

void FastBloom::SetProperties() const {
  static const ShaderProperty kBlurAmount{"_BlurAmount"}, kColor{"_BloomColor"},
      kData{"_BloomData"};
  const float threshold = GammaToLinear(BloomThreshold);
  const float knee = threshold * BloomSoftness;
  material->SetFloat(kBlurAmount, 0.05f + 0.9f * Clamp01(BloomDiffusion));
  material->SetColor(kColor, TintOf(BloomColor) * BloomAmount);
  // A linear threshold of 1 with a softness of 0.5 has a knee of 0.5 and gives 1, 0.5, 1 and about
  // 0.5. The 0.0001 keeps the division finite when the knee is 0.
  material->SetVector(kData, {threshold, threshold - knee, 2 * knee, 1 / (4 * knee + 0.0001f)});
  // Without a high range, brightness is packed into the alpha.
  material->SetKeyword("_USE_RGBM", !GraphicsDevice::hasHighRangeTargets);
}

int FastBloom::CountLevels() const {
  if (SetBloomIterations) return Clamp(BloomIterations, 1, kMostLevels);
  // On a 1920 by 1080 screen longest is 960 and its log2 about 9.9, which makes 8 levels.
  const int longest = std::max(Screen::GetWidth() / 2, Screen::GetHeight() / 2);
  return Clamp(FloorToInt(std::log2(longest) - 1), 1, kMostLevelsByScreen);
}

void FastBloom::Draw(Target source, Target destination) {
  static const ShaderProperty kBloomTex{"_BloomTex"};
  SetProperties();

  Scratch scratch(GraphicsDevice::hasHighRangeTargets ? RenderFormat::HighRange
                                                      : RenderFormat::Default);
  std::vector<Target> down, up;
  glm::ivec2 size(Screen::GetWidth(), Screen::GetHeight());
  for (int level = CountLevels(); level > 0; --level) {
    // Many levels can halve a side down to 0; Take raises it to 1.
    size /= 2;
    down.push_back(scratch.Take(size.x, size.y));
    up.push_back(scratch.Take(size.x, size.y));
  }

  Drawing::BlitTo(source, down[0], material, kPrefilterPass);
  for (size_t i = 1; i < down.size(); ++i)
    Drawing::BlitTo(down[i - 1], down[i], material, kDownPass);
  material->SetTexture(kBloomTex, down.back());
  // i is tested before it is lowered: three levels run 1 and then 0, and a single level skips the
  // loop, so down[0] itself is combined.
  for (size_t i = down.size() - 1; i-- > 0;) {
    Drawing::BlitTo(down[i], up[i], material, kUpPass);
    material->SetTexture(kBloomTex, up[i]);
  }
  Drawing::BlitTo(source, destination, material, kCombinePass);
}

namespace {

const auto kBloom = Register<FastBloom, ImageEffect>()
                        .Field<&FastBloom::SetBloomIterations>()
                        .Field<&FastBloom::BloomIterations>()
                        .Field<&FastBloom::BloomDiffusion>()
                        .Field<&FastBloom::BloomColor>()
                        .Field<&FastBloom::BloomAmount>()
                        .Field<&FastBloom::BloomThreshold>()
                        .Field<&FastBloom::BloomSoftness>();
const auto kOther = Register<FastBloom_Opaque, FastBloom>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar::ImageEffects
