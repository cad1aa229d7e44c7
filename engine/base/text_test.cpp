/*
 * Checks UTF-16 counting, cutting and round trips, with lone surrogates and damaged UTF-8 among
 * the input.
 */
#include "engine/base/text.h"

#include <gtest/gtest.h>

namespace scenix {
namespace {

TEST(Text, CountsAndCutsInUtf16Units) {
  const std::string text = "a\u00e9\u4e2d\U0001F600b";
  // One unit for each of the first three characters and the last, two for the emoji.
  EXPECT_EQ(Utf16Length(text), 6u);
  EXPECT_EQ(Utf16Substring(text, 2, 1), "\u4e2d");
  EXPECT_EQ(FromUtf16(ToUtf16(text)), text);
  EXPECT_EQ(Utf16Substring(text, 9), "");
}

TEST(Text, HalvesOfAPairSurviveTheWayThereAndBack) {
  const std::string high = Utf16Substring("\U0001F600", 0, 1);
  const std::string low = Utf16Substring("\U0001F600", 1, 1);
  EXPECT_EQ(Utf16Length(high), 1u);
  EXPECT_EQ(FromUtf16(ToUtf16(high) + ToUtf16(low)), "\U0001F600");
}

TEST(Text, DamagedBytesCountOnceEach) {
  // The last one is well formed but beyond U+10FFFF, so its four bytes count as four.
  for (const char* text : {"\xff", "\x80", "\xc3", "\xe4\xb8", "\xf4\x90\x80\x80"}) {
    EXPECT_EQ(Utf16Length(text), std::string_view(text).size()) << text;
  }
}

}  // namespace
}  // namespace scenix
