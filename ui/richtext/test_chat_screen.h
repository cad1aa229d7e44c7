/*
 * Gives tests a screen with one text element of each kind, a set of unfinished markup pieces and a
 * helper that repeats a piece many times. A test builds a long string with it and passes that to
 * Show, which lays it out and taps it in every element, or to Convert, which sends it through the
 * converters alone. Neither compares a result: what counts is that the calls come back without a
 * failure.
 */
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/ui/test_screen.h"
#include "engine/ui/text/label.h"
#include "ui/richtext/chat/emoji_converter.h"
#include "ui/richtext/html/html_to_rtf.h"
#include "ui/richtext/inline/inline_text.h"
#include "ui/richtext/links/link_image_text.h"
#include "ui/richtext/links/link_image_text_ex.h"
#include "ui/sprites/sprite_switcher.h"
#include "ui/texts/fitted_texts.h"
#include "ui/texts/text_size_fitter.h"
#include "ui/texts/ui_text.h"

namespace Druv::UI {

// A count of zero or less gives an empty string; Times(3, "[1&") gives "[1&[1&[1&".
inline std::string Times(int count, std::string_view piece) {
  std::string text;
  while (count-- > 0) text += piece;
  return text;
}

// Pieces that begin something and don't end it, so that a careless scanner looks far ahead.
inline constexpr const char* kOpenMarkup[] = {"<",
                                              "[",
                                              "[1&",
                                              "&",
                                              "<a href=",
                                              "<color=",
                                              "<quad name=a size=",
                                              "<sprite name=\"",
                                              "<p>",
                                              "\U0001F600\u200D"};

// A screen with every kind of text that what other players write can reach.
class ChatScreen : public scenix::TestScreen {
 public:
  // The elements all get the same rectangle, so they lie over one another. Some need more than the
  // bare component: LinkImageTextEx gets SpritePools on its object, and the ellipsis of UIText and
  // TextSizeFitter is switched on so that shortening the text is exercised too.
  ChatScreen() {
    AddText<scenix::UILabel>()->SetTruncate(false);
    AddText<EmojiText::Lurnip::InlineText>();
    AddText<LinkImageText>();
    AddText<LinkImageTextEx>()->GetSceneObject()->AddComponent<SpritePools>();
    AddText<Common_Util::UIFitText>();
    AddText<UIText>()->ellipsis = true;
    AddText<scenix::UIText>()->GetSceneObject()->AddComponent<TextSizeFitter>()->showEllipsis =
        true;
  }

  template <class T>
  scenix::Ref<T> AddText() {
    // T must be a kind of scenix::UIText, because texts_ keeps every element under that type for
    // Show.
    const scenix::Ref<T> text = Add("Text", {0, 0, 100, 40})->AddComponent<T>();
    texts_.push_back(text);
    return text;
  }

  // A failure is thrown, or stands in the log at the end.
  void Show(const std::string& text) {
    for (const auto& element : texts_) element->SetText(text);
    Step();
    // The point lies within the 100 by 40 rectangle that the elements share.
    Tap({15, 30});
  }

  // Needs no screen. What to_richtext prints is captured and dropped, so that long input doesn't
  // flood the test's output; each capture has to be ended before the next begins.
  static void Convert(const std::string& text) {
    using global::EmojiConverter;
    testing::internal::CaptureStdout();
    Script::HtmlToRtf().to_richtext(text);
    testing::internal::GetCapturedStdout();
    // The emoji functions get both the raw text and the form that GetOutputText makes of it, as
    // markup may survive in one and not in the other.
    for (const std::string& form : {text, EmojiConverter::GetOutputText(text, true)}) {
      EmojiConverter::TMPToTextEmoji(form);
      EmojiConverter::ClsBadEmoji(form);
      EmojiConverter::DeductEmojiLength(form);
    }
  }

 private:
  std::vector<scenix::Ref<scenix::UIText>> texts_;
};

}  // namespace Druv::UI
