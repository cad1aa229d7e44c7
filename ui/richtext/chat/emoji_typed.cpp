// Emoji as players type them.
#include <algorithm>
#include <vector>

#include <fmt/format.h>

#include "engine/base/format.h"
#include "engine/base/text.h"
#include "ui/richtext/chat/emoji_converter.h"

namespace global {

using namespace scenix;

namespace {

// Unicode's zero width joiner, which ties several emoji into one picture.
constexpr int kJoiner = 0x200D;

bool IsIn(int codePoint, int first, int last) {
  return codePoint >= first && codePoint <= last;
}

bool IsOneOf(int codePoint, std::initializer_list<int> list) {
  return std::ranges::count(list, codePoint) > 0;
}

// Half of a pair is a code point by itself.
int PeekCodePoint(std::u16string_view text) {
  const bool isPair =
      text.size() > 1 && IsIn(text[0], 0xD800, 0xDBFF) && IsIn(text[1], 0xDC00, 0xDFFF);
  // Each half gives 10 bits. In hex, D83D DE00 gives 3D and 200, so 10000 + F400 + 200 = 1F600.
  // The text must not be empty.
  return isPair ? 0x10000 + ((text[0] & 0x3FF) << 10 | (text[1] & 0x3FF)) : text[0];
}

size_t UnitsOf(int codePoint) {
  return codePoint > 0xFFFF ? 2 : 1;
}

// The emoji that the text begins with, and what belongs to it.
std::vector<int> TakeSequence(std::u16string_view& text) {
  std::vector<int> sequence;
  for (bool isJoined = false; !text.empty();) {
    const int next = PeekCodePoint(text);
    // Two regional indicators make one flag, as 1F1EB and 1F1F7 do. The sequence stops there, so a
    // third one begins the next flag.
    const bool endsFlag = sequence.size() == 1 && EmojiConverter::IsRegionalIndicator(next) &&
                          EmojiConverter::IsRegionalIndicator(sequence[0]);
    // The first code point is taken unasked, so each call shortens a text that isn't empty and the
    // caller's loop comes to its end.
    const bool belongs = sequence.empty() || endsFlag || next == kJoiner ||
                         EmojiConverter::IsEmojiModifier(next) ||
                         (isJoined && EmojiConverter::IsEmoji(next));
    if (!belongs) break;
    sequence.push_back(next);
    text.remove_prefix(UnitsOf(next));
    if (endsFlag) break;
    isJoined = isJoined || next == kJoiner;
  }
  return sequence;
}

}  // namespace

std::string EmojiConverter::ConvertEmojiToUnicodeCode(Text input,
                                                      const std::optional<std::string>& format) {
  const std::u16string units = ToUtf16(input);
  std::u16string output;
  for (std::u16string_view rest = units; !rest.empty();) {
    const int codePoint = PeekCodePoint(rest);
    if (IsEmoji(codePoint)) {
      // TakeSequence also moves rest past what it took. Each code point is written in upper case
      // hex without padding: A9 and FE0F give "A9-FE0F".
      const std::string name = fmt::format("{:X}", fmt::join(TakeSequence(rest), "-"));
      output += ToUtf16(format ? Format(*format, name) : name);
    } else {
      // Both halves of a pair are copied together; a lone half passes through as one unit.
      output += rest.substr(0, UnitsOf(codePoint));
      rest.remove_prefix(UnitsOf(codePoint));
    }
  }
  return FromUtf16(output);
}

bool EmojiConverter::IsEmoji(int codePoint) {
  return IsIn(codePoint, 0x2300, 0x23FF) || IsIn(codePoint, 0x2B00, 0x2BFF) ||
         IsIn(codePoint, 0x1F000, 0x1FFFF) || IsDingbatsEmoji(codePoint) ||
         IsOneOf(codePoint, {0xA9, 0xAE, 0x203C, 0x2049, 0x2122, 0x2139, 0x3030, 0x303D});
}

// A keycap, the selector of the coloured form, or a skin tone.
bool EmojiConverter::IsEmojiModifier(int codePoint) {
  // By IsEmoji neither 20E3 nor FE0F begins an emoji, so after a plain character they stay text; a
  // skin tone by itself does begin one.
  return IsOneOf(codePoint, {0x20E3, 0xFE0F}) || IsIn(codePoint, 0x1F3FB, 0x1F3FF);
}

bool EmojiConverter::IsRegionalIndicator(int codePoint) {
  return IsIn(codePoint, 0x1F1E6, 0x1F1FF);
}

bool EmojiConverter::IsDingbatsEmoji(int codePoint) {
  // Just these five: 2764, for one, is neither here nor in the ranges of IsEmoji, and stays text.
  return IsOneOf(codePoint, {0x2728, 0x274C, 0x2753, 0x2757, 0x2615});
}

}  // namespace global
