/*
 * Times EmojiConverter::GetOutputText on one chat line against a single std::regex_replace, which
 * only puts each name into a sprite tag and adds no animation.
 */
#include <memory>
#include <regex>

#include "benchmark/compare.h"
#include "ui/richtext/chat/emoji_converter.h"

namespace global {
namespace {

using namespace scenix;

const bench::Row kChat{
    "a chat line with emoji to its displayed form", "one pass of std::regex over its tags", 1, [] {
      const std::string line = "see you at the north gate [&ej_5] and bring the archers [3&smile]";
      // Compiled outside the timed function, so that only the replacing is measured.
      const auto tag = std::make_shared<std::regex>(R"(\[(-?\d*)&(.+?)\])");
      return bench::Pair{[=] { bench::Use(EmojiConverter::GetOutputText(line, false)); },
                         [=] { bench::Use(std::regex_replace(line, *tag, "<sprite name=$2>")); }};
    }};

}  // namespace
}  // namespace global
