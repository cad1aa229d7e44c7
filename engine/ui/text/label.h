#pragma once

#include <optional>
#include <string>

#include "engine/draw/sprite.h"
#include "engine/ui/text/text.h"

namespace scenix {

// The richer kind of text: it knows links and sprite tags (see Markup::Label), and has a gradient
// and an outline of its own. Sprites that its sheet doesn't have leave their room empty, and are
// logged.
class UILabel final : public UIText {
 public:
  // Each glyph's colour is multiplied with these, from its top to its bottom.
  bool HasGradient() const noexcept { return hasGradient_; }
  const Color& GetGradientTop() const noexcept { return top_; }
  const Color& GetGradientBottom() const noexcept { return bottom_; }
  void SetGradientEnabled(bool enabled) { SetShown(hasGradient_, enabled); }
  void SetGradientTop(const Color& color) { SetShown(top_, color); }
  void SetGradientBottom(const Color& color) { SetShown(bottom_, color); }

  // From 0, none, to 1, a tenth of the font size.
  float GetOutlineWidth() const noexcept { return outlineWidth_; }
  const Color& GetOutlineColor() const noexcept { return outlineColor_; }
  void SetOutlineWidth(float width) { SetShown(outlineWidth_, width); }
  void SetOutlineColor(const Color& color) { SetShown(outlineColor_, color); }

  // The id of the link that was last drawn under a point of the screen.
  std::optional<std::string> FindLink(const Vector2& screenPoint, const Ref<Camera>& camera) const;

  std::vector<Stamp> GetStamps() const override;
  TextSettings GetSettings() const override;
  void OnPopulateMesh(const SharedMesh& mesh) override;

  Ref<SpriteAtlas> spriteSheet;

 private:
  void ReportMissingSprite();

  bool hasGradient_ = false;
  Color top_;
  Color bottom_;
  float outlineWidth_ = 0;
  Color outlineColor_ = kBlack;
  std::string missingSprite_;  // the last that was logged
};

}  // namespace scenix
