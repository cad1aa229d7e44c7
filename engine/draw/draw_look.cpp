/*
 * Works out how a draw looks without running its shader. The shader's ShownValues say which
 * properties hold texture, tint, part and size; each is looked up in the draw's own block and then
 * in the material. GetCommonLook joins these values with the draw's own tint and texture part, but
 * leaves out its toWorld.
 */
#include "engine/draw/draw_look.h"

#include <bit>

#include "engine/math/rotation.h"
#include "engine/math/vectors.h"

namespace scenix {

namespace {

const ShownValues& NamesFor(const Draw& draw) {
  static const ShownValues usual;
  const Ref<Shader> shader = draw.material ? draw.material->GetShader() : nullptr;
  return shader ? shader->shown : usual;
}

// The draw's own values come before its material's. Null when neither has it.
const PropertyBlock* FindHolder(const Draw& draw, ShaderProperty property) {
  if (draw.properties && draw.properties->Has(property)) return draw.properties.get();
  return draw.material && draw.material->Has(property) ? draw.material.Get() : nullptr;
}

bool IsOn(const Draw& draw, ShaderProperty property) {
  const PropertyBlock* holder = FindHolder(draw, property);
  return holder != nullptr && holder->GetFloat(property) != 0;
}

}  // namespace

// The inner part is measured in fractions of the outer: x 0.5 and width 0.5 within the same again
// give x 0.75 and width 0.25.
DrawLook operator*(const DrawLook& outer, const DrawLook& inner) noexcept {
  const Vector2 size = outer.texturePart.Size();
  const Vector2 corner = outer.texturePart.Min() + inner.texturePart.Min() * size;
  return {outer.toWorld * inner.toWorld, outer.tint * inner.tint,
          Rect::Between(corner, corner + inner.texturePart.Size() * size)};
}

// Reads the bits, not the value: 1.0f is 0x3F800000 and gives the bytes 63, 128, 0, 0.
Color UnpackColor(float bits) noexcept {
  const auto packed = std::bit_cast<uint32_t>(bits);
  const auto byte = [packed](int shift) { return static_cast<uint8_t>(packed >> shift); };
  return ToColor(Pixel{byte(24), byte(16), byte(8), byte(0)});
}

Ref<Texture> GetShownTexture(const Draw& draw) {
  const ShaderProperty name = NamesFor(draw).texture;
  // The draw's texture stands in for the main texture only; a shader that shows another property
  // goes on to the lookup.
  if (draw.texture && name == Material::kMainTexture) return draw.texture;
  const PropertyBlock* holder = FindHolder(draw, name);
  return holder == nullptr ? nullptr : holder->GetTexture(name);
}

DrawLook GetCommonLook(const Draw& draw) {
  const ShownValues& names = NamesFor(draw);
  DrawLook look;
  if (const ShaderProperty name = names.tint; const auto* holder = FindHolder(draw, name)) {
    look.tint = holder->GetColor(name);
    // A clear colour may mean that the tint is packed into a float. If that is 0, the unpacked
    // bytes are 0 as well.
    if (look.tint == kClear) look.tint = UnpackColor(holder->GetFloat(name));
  }
  if (const ShaderProperty name = names.part; const auto* holder = FindHolder(draw, name)) {
    const Vector4 part = holder->GetVector(name);
    look.texturePart = {part.x, part.y, part.z, part.w};
  }
  if (const ShaderProperty name = names.size; const auto* holder = FindHolder(draw, name)) {
    const Vector4 pivotAndSize = holder->GetVector(name);
    const Vector2 mirror(IsOn(draw, names.flipX) ? -1 : 1, IsOn(draw, names.flipY) ? -1 : 1);
    const Vector2 size = Vector2(pivotAndSize.z, pivotAndSize.w) * mirror;
    // Moves the pivot to the origin. Pivot 0.5 and size 2 span -1 to 1; flipped, the size is -2
    // and the offset 1, so it runs from 1 to -1.
    look.toWorld = Compose({-Vector2(pivotAndSize) * size, 0}, kNoRotation, {size, 1});
  }
  return look * DrawLook{.tint = draw.tint, .texturePart = draw.texturePart};
}

}  // namespace scenix
