/*
 * Adds sprites, links, a gradient and an outline to the base text. GetStamps fills the room that
 * sprite tags leave in the generated text, and OnPopulateMesh colours and outlines the glyphs
 * after the base class has built them. Sprite tags, links and vertices come from the text
 * generator, while GetSettings chooses the markup.
 */
#include "engine/ui/text/label.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/log.h"
#include "engine/draw/camera.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/ui/graphics/shadow.h"

namespace scenix {

namespace {

Ref<Sprite> FindFrame(const SpriteAtlas& sheet, const SpriteTag& tag) {
  const Ref<Sprite> named = sheet.GetSprite(tag.name);
  // In double, as the difference of two extreme frame numbers could overflow an int.
  const double count = double{1} + tag.last - tag.first;
  if (!named || tag.speed <= 0 || count <= 1) return named;
  // With first 0, last 3 and speed 10 there are 4 frames: at 1.75 seconds 17.5 mod 4 is 1.5, so
  // the sprite one after the named one is shown. Past the end of the sheet it is the named one
  // again.
  const double frame = std::floor(std::fmod(Time::Now() * tag.speed, count));
  const double index = frame + (std::ranges::find(sheet.sprites, named) - sheet.sprites.begin());
  return index < static_cast<double>(sheet.sprites.size())
             ? sheet.sprites[static_cast<size_t>(index)]
             : named;
}

}  // namespace

std::vector<UIGraphic::Stamp> UILabel::GetStamps() const {
  std::vector<Stamp> stamps;
  if (!spriteSheet) return stamps;
  const std::vector<UIVertex>& vertices = GetGenerator().GetVertices();
  for (const auto& [tag, first] : GetGenerator().GetSprites()) {
    // A glyph's four vertices go around its quad, so the one two further on is the opposite
    // corner.
    const UIVertex &upperLeft = vertices[first], &lowerRight = vertices[first + 2];
    const Vector2 corner(upperLeft.position.x, lowerRight.position.y);
    const Vector2 size(lowerRight.position.x - corner.x, upperLeft.position.y - corner.y);
    // Only the alpha of the text is taken: sprites keep their own colours but fade along.
    stamps.push_back({FindFrame(*spriteSheet, tag),
                      {corner.x, corner.y, size.x, size.y},
                      WithAlpha(kWhite, ToColor(upperLeft.color).a)});
  }
  return stamps;
}

std::optional<std::string> UILabel::FindLink(const Vector2& screenPoint,
                                             const Ref<Camera>& camera) const {
  const std::optional<Vector2> point = GetRectangle()->ScreenToLocal(screenPoint, camera);
  return point ? GetGenerator().FindLink(*point) : std::nullopt;
}

TextSettings UILabel::GetSettings() const {
  TextSettings settings = UIText::GetSettings();
  if (IsRichText()) settings.markup = Markup::Label;
  return settings;
}

// Texts are built anew for many reasons: what is still missing is known.
void UILabel::ReportMissingSprite() {
  for (const auto& [tag, first] : GetGenerator().GetSprites()) {
    if (spriteSheet && spriteSheet->GetSprite(tag.name)) continue;
    // The first gap ends the search, so a second missing sprite is logged only when the first one
    // is there.
    if (std::exchange(missingSprite_, tag.name) == tag.name) return;
    return Log::Warning("the text of \"{0}\" has a gap: its spriteSheet has no sprite \"{1}\"",
                        GetSceneObject()->GetName(), tag.name);
  }
}

void UILabel::OnPopulateMesh(const SharedMesh& mesh) {
  UIText::OnPopulateMesh(mesh);
  ReportMissingSprite();
  // The gradient must precede the outline, or it would tint what AddOutline adds as well. Of each
  // four vertices the first two are the upper ones.
  if (hasGradient_) {
    const std::span<UIVertex> vertices = mesh->GetVertices();
    for (size_t i = 0; i < vertices.size(); ++i) {
      vertices[i].color = ToPixel(ToColor(vertices[i].color) * (i % 4 < 2 ? top_ : bottom_));
    }
  }
  if (outlineWidth_ > 0) {
    // At font size 40 a width of 0.5 gives 0.5 * 40 / 10 = 2 units.
    AddOutline(*mesh, outlineColor_, Vector2(outlineWidth_ * GetFontSize() / 10));
  }
}

namespace {
const auto kLabel =
    Register<UILabel, UIText>()
        .Property<&UILabel::HasGradient, &UILabel::SetGradientEnabled>("gradient")
        .Stored()
        .Property<&UILabel::GetGradientTop, &UILabel::SetGradientTop>("gradientTop")
        .Stored()
        .Property<&UILabel::GetGradientBottom, &UILabel::SetGradientBottom>("gradientBottom")
        .Stored()
        .Property<&UILabel::GetOutlineWidth, &UILabel::SetOutlineWidth>("outlineWidth")
        .Stored()
        .Property<&UILabel::GetOutlineColor, &UILabel::SetOutlineColor>("outlineColor")
        .Stored()
        .Field<&UILabel::spriteSheet>()
        .Method<&UILabel::FindLink>();
}  // namespace

}  // namespace scenix
