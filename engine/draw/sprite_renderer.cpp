/*
 * Draws sprites as one shared unit square, which the draw's matrix stretches and moves into place.
 * The rectangle comes from GetLocalBounds, and Describe passes it on to ShowSprite, so bounds and
 * picture agree; flips mirror it about the pivot.
 */
#include "engine/draw/sprite_renderer.h"

#include "engine/draw/drawing.h"
#include "engine/math/rotation.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

Vector3 Mirror(const SpriteRenderer& renderer) noexcept {
  return {renderer.flipX ? -1 : 1, renderer.flipY ? -1 : 1, 1};
}

// All sprites are this mesh, placed and textured by their draws.
Ref<Mesh> UnitSquare() {
  static Ref<Mesh> square;
  // Tested at each call, not set once, so a square that has been destroyed is made again.
  if (!square) {
    square = Create<Mesh>();
    square->SetQuad({-0.5f, -0.5f, 1, 1});
  }
  return square;
}

const bool kDrawModes = RegisterEnum<SpriteDrawMode, SpriteDrawMode::Simple, SpriteDrawMode::Sliced,
                                     SpriteDrawMode::Tiled>();
const bool kMaskings = RegisterEnum<SpriteMasking, SpriteMasking::None, SpriteMasking::Inside,
                                    SpriteMasking::Outside>();
const auto kSpriteRenderer = Register<SpriteRenderer, Renderer>()
                                 .Field<&SpriteRenderer::sprite>()
                                 .Field<&SpriteRenderer::color>()
                                 .Field<&SpriteRenderer::drawMode>()
                                 .Field<&SpriteRenderer::size>()
                                 .Field<&SpriteRenderer::flipX>()
                                 .Field<&SpriteRenderer::flipY>()
                                 .Field<&SpriteRenderer::masking>();
const auto kSpriteMask = Register<SpriteMask, Component>().Field<&SpriteMask::sprite>();

}  // namespace

void ShowSprite(Draw& draw, const Sprite& sprite, const Vector2& center, const Vector2& size) {
  draw.mesh = UnitSquare();
  // Applied before the object's own matrix: with centre (1, 0.5) and size (2, 1) the corner (0.5,
  // 0.5) goes to (2, 1) in the object's plane.
  draw.toWorld *= Compose({center, 0}, kNoRotation, {size, 1});
  draw.texture = sprite.texture;
  draw.texturePart = sprite.GetOuterUv();
}

Bounds SpriteRenderer::GetLocalBounds() const {
  if (!sprite) return {};
  Bounds bounds = drawMode == SpriteDrawMode::Simple
                      ? sprite->GetBounds()
                      : Bounds{{(0.5f - sprite->pivot) * size, 0}, {size / 2.0f, 0}};
  // Moves the rectangle to the other side of the pivot: one from 0 to 2 has its centre at 1, and
  // flipped at -1, so it covers -2 to 0. The half size stays positive.
  bounds.center *= Mirror(*this);
  return bounds;
}

void SpriteRenderer::Describe(Draw& draw) {
  if (!sprite) return;
  const Bounds bounds = GetLocalBounds();
  // The centre is mirrored already; the negative size turns the picture itself round.
  ShowSprite(draw, *sprite, bounds.center, bounds.Size() * Mirror(*this));
  draw.tint = color;
}

}  // namespace scenix
