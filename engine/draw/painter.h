#pragma once

#include <span>

#include "engine/draw/drawing.h"

namespace scenix {

// A draw's own matrices among those of its frame.
std::span<const Matrix4> MatricesOf(const Draw& draw, std::span<const Matrix4> all) noexcept;

// Works out the pixels of a pass: each triangle in turn, blended over what is there, in the colours
// of its vertices and of its draw's look. One that reaches behind the camera is left out.
void Paint(const Pass& pass, std::span<const Matrix4> matrices, RenderTarget& target);

}  // namespace scenix
