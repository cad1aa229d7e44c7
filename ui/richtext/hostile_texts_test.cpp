// What other players can write reaches all of these.
#include <random>
#include <string>
#include <vector>

#include "engine/base/text.h"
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
namespace {

using namespace scenix;
using global::EmojiConverter;

std::string Times(int count, std::string_view piece) {
  std::string text;
  while (count-- > 0) text += piece;
  return text;
}

class HostileTexts : public ScreenTest {
 protected:
  HostileTexts() {
    AddText<UILabel>()->SetTruncate(false);
    AddText<EmojiText::Lurnip::InlineText>();
    AddText<LinkImageText>();
    AddText<LinkImageTextEx>()->GetSceneObject()->AddComponent<SpritePools>();
    AddText<Common_Util::UIFitText>();
    AddText<UIText>()->ellipsis = true;
    AddText<scenix::UIText>()->GetSceneObject()->AddComponent<TextSizeFitter>()->showEllipsis =
        true;
  }

  template <class T>
  Ref<T> AddText() {
    const Ref<T> text = Add("Text", {0, 0, 100, 40})->AddComponent<T>();
    texts_.push_back(text);
    return text;
  }

  // A failure is thrown, or stands in the log at the end.
  void Show(const std::string& text) {
    for (const auto& element : texts_) element->SetText(text);
    Step();
    Tap({15, 30});
  }

  static void Convert(const std::string& text) {
    testing::internal::CaptureStdout();
    Script::HtmlToRtf().to_richtext(text);
    testing::internal::GetCapturedStdout();
    for (const std::string& form : {text, EmojiConverter::GetOutputText(text, true)}) {
      EmojiConverter::TMPToTextEmoji(form);
      EmojiConverter::ClsBadEmoji(form);
      EmojiConverter::DeductEmojiLength(form);
    }
  }

 private:
  std::vector<Ref<scenix::UIText>> texts_;
};

TEST_F(HostileTexts, JumbledMarkupFailsNowhere) {
  const std::vector<std::string> pieces = Split(
      "<|>|/>|[|]|&|;|:|-|_|\"|=| |\n|a|3|999|99999999999|1e39|.|%|\xFF|\xE4\xB8|\xED\xA0\xBD|"
      "\U0001F600|\u200D|\U0001F1E8|\u0E1B\u0E35\u0E48|\uFFFC|{0}|[-1&|[999&|[&ej_|EAB&|<b>|</b>|"
      "<color=|</color>|<size=0>|<size=1000>|<a href=x>|</a>|<link=x>|<quad name=a size=|"
      " width=1/>|<sprite name=\"|tmp_bq1_2\"| anim=|<p>|</p>|<!--|<span style=\"|\">x</span>|"
      "color:rgb(|font-size:",
      '|');
  std::mt19937 random(1);
  for (int round = 0; round < 1000; ++round) {
    std::string text;
    for (int count = random() % 16; count >= 0; --count) text += pieces[random() % pieces.size()];
    SCOPED_TRACE(text);
    Convert(text);
    Show(text);
  }
}

// Time or memory in the square of these lengths is more than a test has.
TEST_F(HostileTexts, LongOnesCostNoMoreThanTheirLength) {
  constexpr int kMany = 100'000;
  for (const char* piece : {"<", "[", "[1&", "&", "<a href=", "<color=", "<quad name=a size=",
                            "<sprite name=\"", "<p>", "\U0001F600\u200D"}) {
    Convert(Times(kMany, piece));
    Show(Times(kMany / 5, piece));
  }
  Show("<link=" + Times(2 * kMany, "a") + ">" + Times(2 * kMany, "\n"));
  EXPECT_EQ(Script::HtmlToRtf().to_richtext("<span style=\"" + Times(2 * kMany, "color:red;") +
                                            "\">x</span>"),
            Times(2 * kMany, "<color=red>") + "x" + Times(2 * kMany, "</color>"));
}

}  // namespace
}  // namespace Druv::UI
