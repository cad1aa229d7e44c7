#pragma once

#include "engine/draw/texture.h"

namespace scenix {

enum class RenderFormat { Default, HighRange, SingleChannel };

// A texture that pictures are drawn into. Main thread.
class RenderTarget final : public Texture {
 public:
  using Texture::Texture;

  // What the player sees: as large as the device's screen, with what the last frame drew.
  static RenderTarget& GetScreen();

  // Where drawing goes and reading comes from: the screen, unless another target is active.
  static RenderTarget& GetCurrent();
  static Ref<RenderTarget> GetActive();
  static void SetActive(const Ref<RenderTarget>& target);  // absent: the screen

  // One that the caller gives back soon.
  static Ref<RenderTarget> GetTemporary(int width, int height, int depthBits = 0,
                                        RenderFormat format = RenderFormat::Default);
  static void ReleaseTemporary(const Ref<RenderTarget>& target);

  // Fills the whole target with a picture of any size.
  void Draw(const Texture& picture);
  void Fill(const Color& color);

  // What the graphics processor is asked for; the pixels here are as the texture's format says.
  int depthBits = 0;
  RenderFormat renderFormat = RenderFormat::Default;
  GraphicsFormat stencilFormat = GraphicsFormat::None;
  bool hasMipmaps = false;
};

}  // namespace scenix
