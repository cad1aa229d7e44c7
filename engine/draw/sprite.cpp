/*
 * Works out which part of a texture a sprite shows and how large it is. The pixel rectangle is
 * first reduced by its edges, then divided by the texture's size to give a range from 0 to 1; the
 * size in units comes from the pixels per unit. An atlas finds its sprites by name.
 */
#include "engine/draw/sprite.h"

#include "engine/object/register.h"

namespace scenix {

namespace {

Rect Inset(const Rect& rect, const Vector4& edges) noexcept {
  return Rect::Between(rect.Min() + Vector2(edges.x, edges.y),
                       rect.Max() - Vector2(edges.z, edges.w));
}

Rect UvOf(const Rect& pixels, const Ref<Texture>& texture) noexcept {
  if (!texture) return {0, 0, 1, 1};
  const Vector2 size(texture->GetWidth(), texture->GetHeight());
  return Rect::Between(pixels.Min() / size, pixels.Max() / size);
}

const auto kSprite =
    Register<Sprite, DataAsset>()
        .Field<&Sprite::texture>()
        .Property<&Sprite::GetTextureFormat, &Sprite::SetTextureFormat>("textureFormat")
        .Stored()
        .Field<&Sprite::rect>()
        .Field<&Sprite::pivot>()
        .Field<&Sprite::pixelsPerUnit>()
        .Field<&Sprite::border>()
        .Field<&Sprite::padding>()
        .Property<&Sprite::GetBounds>("bounds")
        .Method<&Sprite::Create>(Vector2(0.5f), 100.0f, Vector4(0));
const auto kSpriteAtlas = Register<SpriteAtlas, DataAsset>()
                              .Field<&SpriteAtlas::sprites>()
                              .Method<&SpriteAtlas::GetSprite>();

}  // namespace

Ref<Sprite> Sprite::Create(Ref<Texture> texture, const Rect& rect, const Vector2& pivot,
                           float pixelsPerUnit, const Vector4& border) {
  // Fails on an absent texture before the sprite is made, so no unowned sprite is left behind.
  const Texture& picture = *texture;
  auto* sprite = scenix::Create<Sprite>();
  sprite->texture = &picture;
  sprite->rect = rect;
  sprite->pivot = pivot;
  sprite->pixelsPerUnit = pixelsPerUnit;
  sprite->border = border;
  return sprite;
}

GraphicsFormat Sprite::GetTextureFormat() const noexcept {
  return texture ? texture->graphicsFormat : GraphicsFormat::None;
}

void Sprite::SetTextureFormat(GraphicsFormat format) {
  if (texture) texture->graphicsFormat = format;
}

Rect Sprite::GetTextureRect() const noexcept {
  return Inset(rect, padding);
}

Rect Sprite::GetOuterUv() const noexcept {
  return UvOf(GetTextureRect(), texture);
}

Rect Sprite::GetInnerUv() const noexcept {
  // Takes the larger of the two for each edge: a border of 2 with a padding of 5 gives 5, so the
  // inner part doesn't reach into the edge that was cut off.
  return UvOf(Inset(rect, glm::max(border, padding)), texture);
}

Bounds Sprite::GetBounds() const noexcept {
  const Vector2 size = rect.Size() / pixelsPerUnit;
  // Centre and half size. For 200 x 100 pixels at 100 a unit and a pivot of (0, 0), the size is
  // (2, 1), and both the centre and the half size are (1, 0.5).
  return {{(0.5f - pivot) * size, 0}, {size / 2.0f, 0}};
}

void Sprite::OnLoaded() {
  if (rect == Rect() && texture) {
    rect = Rect::Between({0, 0}, {texture->GetWidth(), texture->GetHeight()});
  }
}

Ref<Sprite> SpriteAtlas::GetSprite(std::string_view name) const noexcept {
  for (const Ref<Sprite>& sprite : sprites) {
    if (!sprite) continue;
    const std::string_view path = sprite->GetName();
    // Without a folder rfind gives npos, and adding 1 wraps that to 0, the whole name.
    // "icons/coin" answers to itself and to "coin"; the first match in the list wins.
    if (path == name || path.substr(path.rfind('/') + 1) == name) return sprite;
  }
  return nullptr;
}

}  // namespace scenix
