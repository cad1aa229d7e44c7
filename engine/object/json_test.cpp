#include "engine/object/json.h"

#include <cmath>
#include <cstdint>
#include <memory>
#include <string>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace scenix {
namespace {

using testing::HasSubstr;

TEST(Json, KeepsOrderAndEveryBitOfANumber) {
  const char* text =
      R"({"z":1,"a":[true,null,-9223372036854775808,9223372036854775807,0.1,1E+300],"":{}})";
  const Value value = ParseJson(text);
  EXPECT_EQ(WriteJson(value), text);
  EXPECT_EQ(*value["a"][3].As<int64_t>(), INT64_MAX);
  EXPECT_EQ(WriteJson(ParseJson("\xEF\xBB\xBF[2.0, {\"b\": []}]"), JsonStyle::Indented),
            "[\n  2.0,\n  {\n    \"b\": []\n  }\n]");
}

TEST(Json, RefusesWhatIsNone) {
  const struct {
    std::string text;
    const char* reason;
  } cases[] = {
      {"", "not JSON"},
      {" ", "not JSON"},
      {"{\"a\": 1,\n x}", "line 2, column 2"},
      {"[1] 2", "column 5"},
      {std::string(513, '[') + std::string(513, ']'), "512 levels"},
  };
  for (const auto& [text, reason] : cases) {
    EXPECT_FALSE(TryParseJson(text)) << text;
    try {
      ParseJson(text);
    } catch (const Error& error) {
      EXPECT_THAT(error.what(), HasSubstr(reason));
    }
  }
}

// Whatever scripts put into a value, everybody can read what is written.
TEST(Json, WritesWhatCanBeReadAgain) {
  const std::string odd("\"\\/\b\n\x01\0 \xF0\x9F\x98\x80", 13);
  EXPECT_EQ(ParseJson(WriteJson(odd)), Value(odd));
  const std::string broken = "\xF0\x9F cut, \xED\xA0\x80 half";
  EXPECT_THAT(ToText(ParseJson(WriteJson(ValueMap{{broken, broken}}))), HasSubstr("cut, "));
  EXPECT_EQ(WriteJson(ValueList{INFINITY, std::nan(""), Bytes{1, 255}}), "[null,null,[1,255]]");

  const auto list = std::make_shared<ValueList>();
  *list = {Value(list), 1, Value(list)};
  EXPECT_EQ(WriteJson(list), "[null,1,null]");
  list->clear();
}

}  // namespace
}  // namespace scenix
