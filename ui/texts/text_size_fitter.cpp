#include "ui/texts/text_size_fitter.h"

#include <algorithm>
#include <cmath>

#include "engine/base/text.h"
#include "engine/object/register.h"

namespace Druv::UI {

using namespace scenix;

namespace {

void SetWidth(const scenix::UIText& text, float width) {
  UIRectangle& rectangle = *text.GetRectangle();
  rectangle.SetSizeDelta({width, rectangle.GetSizeDelta().y});
}

}  // namespace

void TextSizeFitter::Start() {
  textByChange = GetSceneObject()->GetComponent<scenix::UIText>();
  textByChange->SetWrap(true);
  textByChange->SetTruncate(true);
  originFontSize = textByChange->GetFontSize();
  Fit();
}

void TextSizeFitter::Update() {
  if (textByChange && textByChange->GetText() != contentStr) Fit();
}

void TextSizeFitter::Fit() {
  contentStr = textByChange->GetText();
  if (showEllipsis)
    SetTextWithEllipsis(textByChange, contentStr);
  else
    SetTextSize(textByChange, contentStr);
}

bool TextSizeFitter::SetTextWidthSize(const Text& targetText, const std::string& content) {
  if (!targetText) return false;
  targetText->SetText(content);
  const float width = targetText->GetPreferredWidth();
  if (width > textSizeMaxWidth) return true;
  SetWidth(*targetText, width);
  return false;
}

void TextSizeFitter::SetTextSize(const Text& targetText, const std::string& content) {
  UIRectangle& rectangle = *targetText->GetRectangle();
  const Vector2 size = rectangle.GetSizeDelta();
  const float width = targetText->GetPreferredWidth();
  if (width <= size.x) {
    const float height = targetText->GetPreferredHeight();
    rectangle.SetSizeDelta({width, height < size.y ? std::max<float>(height, minHeight) : height});
  } else if (SetTextWidthSize(targetText, content)) {
    Wrap(*targetText);
  }
  RefreshTransform();
}

void TextSizeFitter::Wrap(scenix::UIText& text) const {
  SetWidth(text, textSizeMaxWidth);
  if (canChangeHeight && !showEllipsis) {
    const float height = std::max<float>(std::ceil(text.GetPreferredHeight()), minHeight);
    text.GetRectangle()->SetSizeDelta({textSizeMaxWidth, height});
  } else if (maxWhenBestFit) {
    text.SetBestFit(true);
    text.SetBestFitMinSize(0);
    text.SetBestFitMaxSize(originFontSize);
  }
}

void TextSizeFitter::SetTextWithEllipsis(const Text& text, const std::string& content) {
  if (!SetTextWidthSize(text, content)) return;
  SetWidth(*text, textSizeMaxWidth);
  TextGenerator generator;
  generator.Generate(content, text->GetSettings());
  const std::u16string units = ToUtf16(content);
  const size_t visible = generator.GetVisibleCharacterCount();
  if (visible > 0 && visible < units.size()) {
    const bool splitsPair = visible > 1 && (units[visible - 1] & 0xFC00) == 0xDC00;
    text->SetText(FromUtf16(units.substr(0, visible - (splitsPair ? 2 : 1))) + "…");
  }
  RefreshTransform();
}

void TextSizeFitter::RefreshTransform() {
  UILayout::RebuildNow(UIRectangle::Of(this));
  for (const Ref<UIRectangle>& rectangle : refreshList) UILayout::RebuildNow(rectangle);
}

namespace {
const auto kTextSizeFitter = Register<TextSizeFitter, Component>()
                                 .Field<&TextSizeFitter::textByChange>()
                                 .Field<&TextSizeFitter::textSizeMinWidth>()
                                 .Field<&TextSizeFitter::textSizeMaxWidth>()
                                 .Field<&TextSizeFitter::canChangeHeight>()
                                 .Field<&TextSizeFitter::showEllipsis>()
                                 .Field<&TextSizeFitter::minHeight>()
                                 .Field<&TextSizeFitter::maxWhenBestFit>()
                                 .Field<&TextSizeFitter::refreshList>()
                                 .Field<&TextSizeFitter::contentStr>()
                                 .Field<&TextSizeFitter::originFontSize>()
                                 .Method<&TextSizeFitter::SetTextSize>()
                                 .Method<&TextSizeFitter::SetTextWithEllipsis>()
                                 .Method<&TextSizeFitter::SetTextWidthSize>()
                                 .Method<&TextSizeFitter::RefreshTransform>();
}  // namespace

}  // namespace Druv::UI
