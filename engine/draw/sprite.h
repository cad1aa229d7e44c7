#pragma once

#include <string_view>
#include <vector>

#include "engine/draw/texture.h"
#include "engine/math/shapes.h"

namespace scenix {

// A part of a texture, which it doesn't own. Its measures are pixels. Main thread.
class Sprite final : public DataAsset {
 public:
  // The caller destroys it. Throws NullReference for an absent texture.
  static Ref<Sprite> Create(Ref<Texture> texture, const Rect& rect,
                            const Vector2& pivot = {0.5f, 0.5f}, float pixelsPerUnit = 100,
                            const Vector4& border = {0, 0, 0, 0});

  Vector2 GetPivotPixels() const noexcept { return pivot * rect.Size(); }
  Rect GetTextureRect() const noexcept;  // what the texture holds: `rect` without the padding
  // From 0 to 1 over the texture: all that it holds, and what lies inside of the border.
  Rect GetOuterUv() const noexcept;
  Rect GetInnerUv() const noexcept;
  Bounds GetBounds() const noexcept;  // in units, around the pivot

  // A picture file has no format of its own; a stored sprite tells it after naming its texture.
  GraphicsFormat GetTextureFormat() const noexcept;
  void SetTextureFormat(GraphicsFormat format);

  void OnLoaded() override;  // without a stored rectangle it is the whole texture

  Ref<Texture> texture;
  Rect rect;
  Vector2 pivot{0.5f};  // from 0 to 1 over the rectangle
  float pixelsPerUnit = 100;
  // Both left, bottom, right, top: what isn't stretched, and the clear edge that packing cut off.
  Vector4 border{0};
  Vector4 padding{0};
};

// Sprites that are loaded together.
class SpriteAtlas final : public DataAsset {
 public:
  // By its name, with or without the folders in it; absent when there is none.
  Ref<Sprite> GetSprite(std::string_view name) const noexcept;

  std::vector<Ref<Sprite>> sprites;
};

}  // namespace scenix
