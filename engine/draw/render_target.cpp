#include "engine/draw/render_target.h"

#include "engine/device/device.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

Ref<RenderTarget> screen;
Ref<RenderTarget> active;

const auto kRenderTarget = Register<RenderTarget, Texture>()
                               .Method<&RenderTarget::GetActive>()
                               .Method<&RenderTarget::SetActive>()
                               .Method<&RenderTarget::GetTemporary>()
                               .Method<&RenderTarget::ReleaseTemporary>();

}  // namespace

RenderTarget& RenderTarget::GetScreen() {
  const int width = Device::Profile().screenWidth;
  const int height = Device::Profile().screenHeight;
  if (!screen || screen->GetWidth() != width || screen->GetHeight() != height) {
    DestroyImmediate(screen);
    screen = Create<RenderTarget>(width, height);
    screen->SetName("screen");
  }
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

Ref<RenderTarget> RenderTarget::GetTemporary(int width, int height) {
  return Create<RenderTarget>(width, height);
}

void RenderTarget::ReleaseTemporary(const Ref<RenderTarget>& target) {
  DestroyImmediate(target);
}

void RenderTarget::Draw(const Texture& picture) {
  const auto from = picture.GetPixels();
  const auto to = GetPixels();
  const auto width = static_cast<size_t>(GetWidth());
  const auto height = static_cast<size_t>(GetHeight());
  const auto fromWidth = static_cast<size_t>(picture.GetWidth());
  const auto fromHeight = static_cast<size_t>(picture.GetHeight());
  for (size_t y = 0; y < height; ++y) {
    const size_t row = y * fromHeight / height * fromWidth;
    for (size_t x = 0; x < width; ++x) to[y * width + x] = from[row + x * fromWidth / width];
  }
}

}  // namespace scenix
