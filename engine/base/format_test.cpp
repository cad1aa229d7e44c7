/*
 * Checks that Format fills numbered placeholders, that FormatArgument applies number formats, and
 * that ToText gives numbers their shortest usual text.
 */
#include "engine/base/format.h"

#include <gtest/gtest.h>

namespace scenix {
namespace {

TEST(Format, FillsPlaceholders) {
  EXPECT_EQ(Format("{1} of {0}", "pool", 3), "3 of pool");
  EXPECT_EQ(Format("{0}{0}", true), "TrueTrue");
  EXPECT_EQ(Format("[{0,4}|{1,-4}]", 7, "ab"), "[   7|ab  ]");
  EXPECT_EQ(Format("{{{0}}}", 1), "{1}");
}

TEST(Format, GivesBadPatternsBackUnchanged) {
  // One bad part spoils the whole pattern: the valid {0} after the JSON-like braces stays unfilled
  // too. {1} is bad because there is one argument, and the twenty nines exceed 64 bits.
  for (const char* pattern :
       {"{", "}", "{x}", "{1}", "{0", "{\"key\": 1} {0}", "{99999999999999999999}"}) {
    EXPECT_EQ(Format(pattern, 1), pattern);
  }
}

TEST(Format, NumbersByFormat) {
  struct Case {
    FormatArgument value;
    const char* format;
    const char* text;
  };
  // The sign doesn't count as a digit in D3, and -0.001 loses its minus once it rounds to zero. An
  // unknown format, or a number format on text, changes nothing.
  const Case cases[] = {
      {1234.567, "F1", "1234.6"},
      {1234.567, "N2", "1,234.57"},
      {0.256, "P", "25.60 %"},
      {255, "X4", "00FF"},
      {-1, "x", "ffffffff"},
      {-7, "D3", "-007"},
      {3.14159, "0.00", "3.14"},
      {3.0, "0.##", "3"},
      {5, "00", "05"},
      {-0.001, "0.0", "0.0"},
      {12, "Q", "12"},
      {"text", "F2", "text"},
  };
  for (const Case& c : cases) EXPECT_EQ(c.value.Apply(c.format), c.text) << c.format;
}

TEST(Format, DefaultTextOfNumbersReadsBack) {
  EXPECT_EQ(ToText(0.1f), "0.1");
  EXPECT_EQ(ToText(1.0), "1");
  EXPECT_EQ(ToText(1e20), "1E+20");
  EXPECT_EQ(ToText(uint64_t{18446744073709551615u}), "18446744073709551615");
  EXPECT_EQ(ToText(int64_t{INT64_MIN}), "-9223372036854775808");
}

}  // namespace
}  // namespace scenix
