#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace Druv::Common {

// Text is drawn one glyph for one character, so in Thai the marks above and below a consonant would
// run into it and into each other. The game's fonts carry moved forms of those marks at U+F700 to
// U+F71A; Adjust puts them in. Any thread.
class ThaiFontUtility {
 public:
  static bool IsThaiString(std::string_view s);
  // Text without Thai characters comes back as it is.
  static std::optional<std::string> Adjust(std::optional<std::string_view> s);  // none for none

  // What a UTF-16 unit is.
  static bool IsTop(char16_t c);       // a tone mark, or the mark that silences a consonant
  static bool IsUpper(char16_t c);     // another mark above
  static bool IsLower(char16_t c);     // a mark below
  static bool IsBase(char16_t c);      // a consonant, or a vowel beside one
  static bool IsBaseAsc(char16_t c);   // a consonant that reaches up
  static bool IsBaseDesc(char16_t c);  // a consonant that reaches down
};

}  // namespace Druv::Common
