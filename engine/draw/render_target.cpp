/*
 * Keeps two shared references, the screen's target and the active one, and does the plain drawing
 * into targets. Asking for the current target gives the active one or falls back to the screen,
 * which is made again when the device's size changes and handed to Drawing before it is returned.
 */
#include "engine/draw/render_target.h"

#include <algorithm>

#include "engine/device/device.h"
#include "engine/draw/drawing.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

Ref<RenderTarget> screen;
Ref<RenderTarget> active;

const bool kRenderFormat = RegisterEnum<RenderFormat, RenderFormat::Default,
                                        RenderFormat::HighRange, RenderFormat::SingleChannel>();
const auto kRenderTarget = Register<RenderTarget, Texture>()
                               .Constructor<int, int>()
                               .Method<&RenderTarget::GetActive>()
                               .Method<&RenderTarget::SetActive>()
                               .Method<&RenderTarget::GetTemporary>(0, RenderFormat::Default)
                               .Method<&RenderTarget::ReleaseTemporary>();

}  // namespace

RenderTarget& RenderTarget::GetScreen() {
  const int width = Device::Profile().screenWidth;
  const int height = Device::Profile().screenHeight;
  if (!screen || screen->GetWidth() != width || screen->GetHeight() != height) {
    // The old target ends at once, so a reference from an earlier call is no longer good after the
    // device's size has changed.
    DestroyImmediate(screen);
    screen = Create<RenderTarget>(width, height);
    screen->SetName("screen");
  }
  Drawing::PaintScreen(*screen);
  return *screen;
}

RenderTarget& RenderTarget::GetCurrent() {
  return active ? *active : GetScreen();
}

Ref<RenderTarget> RenderTarget::GetActive() {
  return active;
}

void RenderTarget::SetActive(const Ref<RenderTarget>& target) {
  active = target;
}

Ref<RenderTarget> RenderTarget::GetTemporary(int width, int height, int depthBits,
                                             RenderFormat format) {
  auto* target = Create<RenderTarget>(width, height);
  target->depthBits = depthBits;
  target->renderFormat = format;
  return target;
}

void RenderTarget::ReleaseTemporary(const Ref<RenderTarget>& target) {
  DestroyImmediate(target);
}

void RenderTarget::Fill(const Color& color) {
  std::ranges::fill(GetPixels(), ToPixel(color));
}

void RenderTarget::Draw(const Texture& picture) {
  // Two blank textures of one format look the same, so dropping the pixels here replaces a copy of
  // the whole picture.
  if (picture.IsBlank() && picture.GetFormat() == GetFormat()) return Discard();
  BeginWriting();
  const int width = GetWidth();
  const int height = GetHeight();
  for (int y = 0; y < height; ++y) {
    // Takes the nearest pixel without blending: a picture of 2 rows over a target of 4 gives rows
    // 0, 0, 1, 1. Multiplying comes first, as y / height would be 0 in integers.
    const int row = y * picture.GetHeight() / height;
    for (int x = 0; x < width; ++x) {
      Put(x, y, picture.At(x * picture.GetWidth() / width, row));
    }
  }
}

}  // namespace scenix
