/*
 * Fits a text's rectangle to its content whenever the content changes. Start prepares the text,
 * Update watches for a different one, and Fit passes it on to one of two ways: SetTextSize adapts
 * width, then height or font size, while SetTextWithEllipsis adapts the width and shortens the
 * content. Both grow the width up to `textSizeMaxWidth` through SetTextWidthSize and end by
 * rebuilding the layouts.
 */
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

// The content or, when the box has no room for it all, as much as fits with an ellipsis in place of
// the last character seen.
std::string CutToFit(const std::string& content, const TextSettings& settings) {
  const auto count = [&](const std::string& text) {
    return static_cast<size_t>(TextGenerator::CountVisibleCharacters(text, settings));
  };
  const std::u16string units = ToUtf16(content);
  const size_t seen = count(content);
  // Nothing to cut if everything is seen, and no use in cutting if nothing is.
  if (seen == 0 || seen >= units.size()) return content;

  const auto cutAt = [&](size_t end) { return FromUtf16(units.substr(0, end)) + "…"; };
  std::vector<size_t> ends;  // in front of each character, so no tag is cut
  for (const Letter& letter : ReadMarkup(content, settings.markup, {}).letters) {
    if (letter.source < seen) ends.push_back(letter.source);
  }
  // A binary search, as a shorter cut fits wherever a longer one does; it saves measuring each
  // cut. It finds the first cut whose ellipsis or text is no longer fully visible.
  const auto tooLong = std::ranges::partition_point(ends, [&](size_t end) {
    const std::string cut = cutAt(end);
    return count(cut) == Utf16Length(cut);
  });
  // The cut before that one is the longest that fits. If 8 units of "Hello world" are seen, the
  // last candidate is "Hello w…"; if the ellipsis is too wide for it, a shorter one is taken. When
  // none fits, the ellipsis stands alone.
  return cutAt(tooLong == ends.begin() ? 0 : tooLong[-1]);
}

}  // namespace

void TextSizeFitter::Start() {
  textByChange = GetSceneObject()->GetComponent<scenix::UIText>();
  textByChange->SetWrap(true);
  // Without truncating, text beyond the box would still count as visible, and CutToFit would find
  // nothing to cut.
  textByChange->SetTruncate(true);
  // Kept before the first fit, as the upper limit for best fit.
  originFontSize = textByChange->GetFontSize();
  Fit();
}

void TextSizeFitter::Update() {
  // A text shortened by an ellipsis differs from `contentStr` too, so the next frame fits again,
  // with the shortened text as the content.
  if (textByChange && textByChange->GetText() != contentStr) Fit();
}

void TextSizeFitter::Fit() {
  contentStr = textByChange->GetText();
  if (showEllipsis)
    SetTextWithEllipsis(textByChange, contentStr);
  else
    SetTextSize(textByChange, contentStr);
}

// True means too wide for the maximum: the width is then left for the caller to set. Otherwise the
// rectangle takes the preferred width. A missing text gives false.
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
    // `minHeight` holds only when the box shrinks: with a minimum of 40, a box of 60 and a text of
    // 30 it becomes 40, but a text of 70 gives 70.
    rectangle.SetSizeDelta({width, height < size.y ? std::max<float>(height, minHeight) : height});
  } else {
    // From a box 100 wide with a maximum of 300, a text of 250 gets 250, and one of 420 gets 300
    // and wraps.
    const bool wraps = SetTextWidthSize(targetText, content);
    if (wraps) SetWidth(*targetText, textSizeMaxWidth);
    // Comes after the width, because the height of a wrapping text depends on it.
    if (wraps || targetText->GetPreferredHeight() > size.y) FitHeight(*targetText);
  }
  RefreshTransform();
}

void TextSizeFitter::FitHeight(scenix::UIText& text) const {
  if (canChangeHeight && !showEllipsis) {
    UIRectangle& rectangle = *text.GetRectangle();
    // Rounded up, so that a fraction of a unit doesn't cost the last line.
    const float height = std::max<float>(std::ceil(text.GetPreferredHeight()), minHeight);
    rectangle.SetSizeDelta({rectangle.GetSizeDelta().x, height});
  } else if (maxWhenBestFit) {
    text.SetBestFit(true);
    text.SetBestFitMinSize(0);
    // Best fit may only shrink the font, never raise it above the size it had at Start.
    text.SetBestFitMaxSize(originFontSize);
  }
}

void TextSizeFitter::SetTextWithEllipsis(const Text& text, const std::string& content) {
  if (SetTextWidthSize(text, content)) SetWidth(*text, textSizeMaxWidth);
  // Read after the width is set, so the cut is measured against the new box.
  const std::string whole = text->GetLaidOutText();
  const std::string cut = CutToFit(whole, text->GetSettings());
  if (cut != whole) text->SetText(cut);
  RefreshTransform();
}

void TextSizeFitter::RefreshTransform() {
  UILayout::RebuildNow(UIRectangle::Of(this));
  // The component's own rectangle comes first and then the others in list order, so one that
  // depends on another belongs after it.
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
