/*
 * Times conversion and display of repeated opening markup, once as one long text and once as eight
 * texts of an eighth of the length, so that a cost growing faster than the length shows in the
 * ratio of the two.
 */
#include <memory>

#include "benchmark/compare.h"
#include "ui/richtext/test_chat_screen.h"

namespace Druv::UI {
namespace {

constexpr int kPieces = 16'000;

void ShowInParts(ChatScreen& screen, int parts) {
  for (const char* piece : kOpenMarkup) {
    for (int part = 0; part < parts; ++part) {
      ChatScreen::Convert(Times(kPieces / parts, piece));
      // In eight parts, Convert gets 2,000 pieces at a time and Show 500; the number at the end
      // makes the text of each part differ from the one before.
      screen.Show(Times(kPieces / 4 / parts, piece) + std::to_string(part));
    }
  }
}

// A cost in the square of the length would show as 8.
const scenix::bench::Row kLongTexts{"a long text of hostile markup", "the same in eight parts", 2,
                                    [] {
                                      const auto screen = std::make_shared<ChatScreen>();
                                      return scenix::bench::Pair{[=] { ShowInParts(*screen, 1); },
                                                                 [=] { ShowInParts(*screen, 8); }};
                                    }};

}  // namespace
}  // namespace Druv::UI
