/*
 * Checks accepted spellings, and texts that all three parsers must refuse.
 */
#include "engine/base/numbers.h"

#include <gtest/gtest.h>

namespace scenix {
namespace {

TEST(Numbers, AreReadOnlyFromWholeTexts) {
  // This is 2^53 + 1, which a double would round.
  EXPECT_EQ(ParseInt64(" +9007199254740993 "), 9007199254740993);
  EXPECT_EQ(ParseFloat("-1.5e1"), -15.0f);
  EXPECT_EQ(ParseBool(" TRUE"), true);
  EXPECT_EQ(ParseBool("False"), false);
  // "1e99" fails as an integer at the e and as a float by its size; a double could hold it.
  for (const char* text : {"", " ", "1x", "+-1", "1 2", "1e99"}) {
    EXPECT_FALSE(ParseInt64(text) || ParseFloat(text) || ParseBool(text)) << text;
  }
}

}  // namespace
}  // namespace scenix
