#pragma once

#include "engine/draw/drawing.h"

namespace scenix {

// What pictures show of one instance of a draw. No shader runs, so it goes by the values that the
// shader names (ShownValues), and by Draw::readInstance where instances are data of another form.
struct DrawLook {
  Matrix4 toWorld{1};
  Color tint = kWhite;
  Rect texturePart{0, 0, 1, 1};  // a negative size mirrors

  // One within another.
  friend DrawLook operator*(const DrawLook& outer, const DrawLook& inner) noexcept;
};

// What all its instances have in common, within the look of each.
DrawLook GetCommonLook(const Draw& draw);
Ref<Texture> GetShownTexture(const Draw& draw);

// A colour whose channels are the bytes of a number, red in the highest.
Color UnpackColor(float bits) noexcept;

}  // namespace scenix
