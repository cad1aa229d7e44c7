#pragma once

#include "engine/draw/renderer.h"
#include "engine/draw/sprite.h"

namespace scenix {

enum class SpriteDrawMode { Simple, Sliced, Tiled };
enum class SpriteMasking { None, Inside, Outside };

// Has the draw show a sprite, stretched over a rectangle in its x-y plane; a negative size mirrors.
void ShowSprite(Draw& draw, const Sprite& sprite, const Vector2& center, const Vector2& size);

// A sprite in the x-y plane of its object: as large as the sprite says or, sliced or tiled, as
// `size`. In pictures those two are stretched.
class SpriteRenderer final : public Renderer {
 public:
  Bounds GetLocalBounds() const override;

  Ref<Sprite> sprite;
  Color color;
  SpriteDrawMode drawMode = SpriteDrawMode::Simple;
  Vector2 size{1};
  bool flipX = false;
  bool flipY = false;
  SpriteMasking masking = SpriteMasking::None;

 protected:
  void Describe(Draw& draw) override;
};

// The shape that sprites with a `masking` are shown inside or outside of.
class SpriteMask final : public Component {
 public:
  Ref<Sprite> sprite;
};

}  // namespace scenix
