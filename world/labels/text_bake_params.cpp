/*
 * Turns a label's style into a string that tells styles apart, and applies it to the text mesh
 * that is baked. VTTextComp keeps the same fields on a scene object and hands them over as a
 * TextBakeParamsNative.
 */
#include "world/labels/text_bake_params.h"

#include <fmt/core.h>

#include "engine/object/register.h"
#include "engine/ui/text/text_mesh.h"

namespace Vendar {

// Without a font, the component's defaults give "0|48|ffffffff|000000ff|0.000|0|P4". The atlas
// derives its keys from this, so a change of format changes them all.
std::string TextBakeParamsNative::Signature() const {
  const scenix::Pixel face = faceColor;
  const scenix::Pixel line = outlineColor;
  return fmt::format("{}|{}|{:02x}{:02x}{:02x}{:02x}|{:02x}{:02x}{:02x}{:02x}|{:.3f}|{:d}|P{}",
                     font ? font.GetInstanceId() : 0, pixelHeight, face.r, face.g, face.b, face.a,
                     line.r, line.g, line.b, line.a, outlineWidth, richText, padding);
}

void TextBakeParamsNative::ApplyToTextMesh(scenix::Ref<scenix::TextMesh> t) const {
  t->richText = richText;
  t->font = font;
  t->fontSize = pixelHeight;
  t->color = scenix::kWhite;
  t->characterSize = kCharacterSize;
  t->anchor = scenix::Alignment::MiddleCenter;
  t->alignment = scenix::LineAlignment::Center;
}

// The values are matched by position and must follow the order of the fields in
// TextBakeParamsNative.
TextBakeParamsNative VTTextComp::GetBakeParams() const {
  return {font, pixelHeight, faceColor, outlineColor, outlineWidth, richText, padding};
}

namespace {

// The two types have no common base for the style, so a field listed here must exist in both under
// the same name.
template <class T, class Base>
scenix::Registration<T, Base> WithStyle(scenix::Registration<T, Base>&& registration) {
  return std::move(registration)
      .template Field<&T::font>()
      .template Field<&T::pixelHeight>()
      .template Field<&T::faceColor>()
      .template Field<&T::outlineColor>()
      .template Field<&T::outlineWidth>()
      .template Field<&T::richText>()
      .template Field<&T::padding>();
}

const auto kParams = WithStyle(scenix::Register<TextBakeParamsNative>())
                         .Method<&TextBakeParamsNative::Signature>()
                         .Method<&TextBakeParamsNative::ApplyToTextMesh>();

const auto kComponent = WithStyle(scenix::Register<VTTextComp, scenix::Component>())
                            .Method<&VTTextComp::GetBakeParams>();

}  // namespace

}  // namespace Vendar
