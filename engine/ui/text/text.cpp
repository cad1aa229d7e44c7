/*
 * Hands a text's content and settings to TextGenerator, for measuring as for drawing. The setters
 * go through Change, which marks the layout dirty if SetShown answers yes. Preferred sizes and the
 * mesh are made from the same GetLaidOutText and GetSettings. Once a mesh is filled, its font and
 * that font's atlas version are kept, by which IsMeshStale later tells whether the atlas has moved
 * on.
 */
#include "engine/ui/text/text.h"

#include "engine/object/register.h"
#include "engine/ui/canvas.h"

namespace scenix {

void UIText::SetText(const std::string& text) {
  Change(text_, text);
}

Ref<Font> UIText::GetFont() const {
  return settings_.font ? settings_.font : Font::GetDefault();
}

// Completes the stored settings at each call: font, color, markup, box and scale live elsewhere or
// may be absent, so `settings_` alone won't do for the generator. Without a canvas,
// `pixelsPerUnit` stays at 1.
TextSettings UIText::GetSettings() const {
  TextSettings settings = settings_;
  settings.font = GetFont();
  settings.color = GetColor();
  settings.markup = isRichText_ ? Markup::Basic : Markup::None;
  settings.box = GetRectangle()->GetRect();
  if (const Ref<UICanvas> canvas = GetCanvas()) settings.pixelsPerUnit = canvas->GetScaleFactor();
  return settings;
}

// Measured at the set font size, even where best fit would draw another.
float UIText::GetPreferredWidth() {
  return TextGenerator::GetPreferredWidth(GetLaidOutText(), GetSettings());
}

float UIText::GetPreferredHeight() {
  return TextGenerator::GetPreferredHeight(GetLaidOutText(), GetSettings());
}

LayoutWish UIText::GetLayoutWish(Axis axis) {
  return {.preferred = axis == Axis::Horizontal ? GetPreferredWidth() : GetPreferredHeight()};
}

Ref<Texture> UIText::GetMainTexture() const {
  return GetFont()->GetAtlas();
}

void UIText::OnPopulateMesh(const SharedMesh& mesh) {
  Populate(*mesh, GetLaidOutText(), GetSettings());
}

bool UIText::IsMeshStale() const {
  // Version 0 means that no atlas was noted yet, so there is no mesh to outdate.
  if (builtVersion_ == 0) return false;
  return !builtFont_ || builtFont_->GetAtlasVersion() != builtVersion_;
}

void UIText::Populate(UIMesh& mesh, std::string_view text, const TextSettings& settings) {
  generator_.Generate(text, settings);
  generator_.AppendTo(mesh);
  // Noted last, since drawing glyphs in Generate can renew the atlas. A version taken before it
  // would make the new mesh stale at once.
  NoteAtlas();
}

void UIText::NoteAtlas() {
  builtFont_ = GetFont();
  builtVersion_ = builtFont_->GetAtlasVersion();
}

namespace {
const auto kText =
    Register<UIText, UIGraphic>()
        .Property<&UIText::GetText, &UIText::SetText>("text")
        .Property<&UIText::GetShownText, &UIText::SetShownText>("shownText")
        .Stored()
        .Alias("text")
        .Property<&UIText::GetFont, &UIText::SetFont>("font")
        .Stored()
        .Property<&UIText::GetFontSize, &UIText::SetFontSize>("fontSize")
        .Stored()
        .Property<&UIText::GetFontStyle, &UIText::SetFontStyle>("fontStyle")
        .Stored()
        .Property<&UIText::GetAlignment, &UIText::SetAlignment>("alignment")
        .Stored()
        .Property<&UIText::GetLineSpacing, &UIText::SetLineSpacing>("lineSpacing")
        .Stored()
        .Property<&UIText::IsRichText, &UIText::SetRichText>("richText")
        .Stored()
        .Property<&UIText::IsAlignedByGeometry, &UIText::SetAlignByGeometry>("alignByGeometry")
        .Stored()
        .Property<&UIText::Wraps, &UIText::SetWrap>("wrap")
        .Stored()
        .Property<&UIText::Truncates, &UIText::SetTruncate>("truncate")
        .Stored()
        .Property<&UIText::IsBestFit, &UIText::SetBestFit>("bestFit")
        .Stored()
        .Property<&UIText::GetBestFitMinSize, &UIText::SetBestFitMinSize>("bestFitMinSize")
        .Stored()
        .Property<&UIText::GetBestFitMaxSize, &UIText::SetBestFitMaxSize>("bestFitMaxSize")
        .Stored()
        .Property<&UIText::GetPreferredWidth>("preferredWidth")
        .Property<&UIText::GetPreferredHeight>("preferredHeight")
        .Method<&UIText::SetShownText>()
        .Method<&UIText::GetSettings>();
}  // namespace

}  // namespace scenix
