#include "core/util/thai_font_utility.h"

#include <gtest/gtest.h>

namespace Druv::Common {
namespace {

struct Case {
  const char* text;
  const char* adjusted;
};

TEST(ThaiFontUtility, MovesMarksOutOfEachOthersWay) {
  const Case cases[] = {
      {"", ""},
      {"Latin, 中文 and \xF0\x9F\x98\x80", "Latin, 中文 and \xF0\x9F\x98\x80"},
      {"\u0E01\u0E48", "\u0E01\uF70A"},              // tone mark, nothing above
      {"\u0E01\u0E38\u0E48", "\u0E01\u0E38\uF70A"},  // the same over a vowel below
      {"\u0E01\u0E35\u0E48", "\u0E01\u0E35\u0E48"},  // a vowel above needs the room
      {"\u0E1B\u0E48", "\u0E1B\uF705"},              // tall consonant
      {"\u0E1B\u0E38\u0E4C", "\u0E1B\u0E38\uF709"},  // and a vowel below
      {"\u0E1B\u0E35\u0E48", "\u0E1B\uF702\uF713"},  // and a vowel above
      {"\u0E1B\u0E48\u0E33\u0E01", "\u0E1B\uF711\uF713\u0E32\u0E01"},  // and "am"
      {"\u0E1B\u0E48\u0E4D", "\u0E1B\uF711\uF713"},
      {"\u0E01\u0E48\u0E33", "\u0E01\u0E48\u0E33"},
      {"\u0E1B\u0E31\u0E1B\u0E47\u0E1B\u0E4D", "\u0E1B\uF710\u0E1B\uF712\u0E1B\uF711"},
      {"\u0E0E\u0E38", "\u0E0E\uF718"},  // consonant with a descender
      {"\u0E10\u0E38", "\uF700\u0E38"},  // tails that go
      {"\u0E0D\u0E39", "\uF70F\u0E39"},
      {"\u0E10\u0E48", "\u0E10\uF70A"},
      {"\u0E48\u0E48", "\u0E48\u0E48"},  // marks on nothing
      {"\u0E38\u0E48", "\u0E38\u0E48"},
  };
  for (const Case& each : cases) {
    EXPECT_EQ(ThaiFontUtility::Adjust(each.text), each.adjusted) << each.text;
  }
}

TEST(ThaiFontUtility, KnowsThaiText) {
  EXPECT_FALSE(ThaiFontUtility::IsThaiString(""));
  EXPECT_FALSE(ThaiFontUtility::IsThaiString("abc \u0DFF \u0E80 \u0EC8 \uFE0F"));
  EXPECT_TRUE(ThaiFontUtility::IsThaiString("abc\u0E00"));
  EXPECT_TRUE(ThaiFontUtility::IsThaiString("\u0E7F"));
}

}  // namespace
}  // namespace Druv::Common
