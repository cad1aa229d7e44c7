#pragma once

#include <span>

#include "engine/ui/graphics/graphic.h"

namespace scenix {

// Draws a copy of the graphic behind it, moved and in one colour.
class UIShadow : public UIMeshEffect {
 public:
  const Color& GetEffectColor() const noexcept { return color_; }
  const Vector2& GetEffectDistance() const noexcept { return distance_; }
  void SetEffectColor(const Color& color);
  void SetEffectDistance(const Vector2& distance);

  void ModifyMesh(const SharedMesh& mesh) override;

 private:
  Color color_{0, 0, 0, 0.5f};
  Vector2 distance_{1, -1};
};

// A shadow to all four sides.
class UIOutline final : public UIShadow {
 public:
  void ModifyMesh(const SharedMesh& mesh) override;
};

// Puts a copy of all triangles behind them for each offset. The copies are as transparent as both
// `color` and the originals make them.
void AddShadows(UIMesh& mesh, const Color& color, std::span<const Vector2> offsets);
void AddOutline(UIMesh& mesh, const Color& color, const Vector2& distance);

}  // namespace scenix
