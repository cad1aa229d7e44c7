#include "core/logging/string_ex.h"

#include <tuple>
#include <utility>

#include <gmock/gmock.h>

#include "engine/base/error.h"
#include "engine/base/log_recorder.h"
#include "engine/lua/lua_env.h"

namespace Druv::Base {
namespace {

using scenix::Bytes;
using scenix::Value;
using testing::ElementsAre;
using testing::MatchesRegex;

TEST(StringEx, ReadsWholeNumbers) {
  const std::pair<const char*, int32_t> cases[] = {
      {" -12 ", -12}, {"+7", 7}, {"2147483647", INT32_MAX}, {"2147483648", 0}, {"12a", 0}, {"", 0},
      {"+-7", 0},     {"1.5", 0}};
  for (const auto& [text, number] : cases) EXPECT_EQ(StringEx::ToInt(text), number) << text;
}

TEST(StringEx, PrintsWhateverAScriptHas) {
  scenix::LogRecorder log;
  scenix::LuaEnv().Run(R"(
    local loop = {}
    loop.self = loop
    CS.Druv.Base.StringEx.print("", loop)
    CS.Druv.Base.StringEx.print("", CS.scenix.Vector2(1, 2), 0xFFFFFFFFFFFFFFFFULL)
  )");
  EXPECT_THAT(log.Take(), ElementsAre(testing::EndsWith(R"(:{"self":null})"),
                                      testing::EndsWith(":(1, 2)\t18446744073709551615")));
}

TEST(StringEx, TellsEncodings) {
  const std::tuple<const char*, Bytes, const char*> cases[] = {
      {"nothing", {}, "utf-8"},
      {"plain", {'a', 'b'}, "utf-8"},
      {"characters of two, three and six bytes",
       {0xC3, 0xA9, 0xE4, 0xB8, 0xAD, 0xFC, 0x84, 0x80, 0x80, 0x80, 0x80},
       "utf-8"},
      {"little-endian", {0xFF, 0xFE, 0x41, 0x00}, "utf-16"},
      {"another first letter", {0xFF, 0xFE, 0x42, 0x00}, ""},
      {"big-endian", {0xFE, 0xFF, 0x00, 0x41}, "utf-16BE"},
      {"a stray continuation", {0x80}, ""},
      {"a sequence cut by a letter", {0xE4, 'a', 'b'}, ""}};
  for (const auto& [name, bytes, encoding] : cases) {
    EXPECT_EQ(StringEx::GetEncode(bytes).value_or(""), encoding) << name;
  }
  EXPECT_THROW(StringEx::GetEncode({0xE4, 0xB8}), scenix::Error);
  EXPECT_TRUE(StringEx::IsUTFBOM({0xEF, 0xBB, 0xBF}));
  EXPECT_FALSE(StringEx::IsUTFBOM({0xEF, 0xBB}));
}

TEST(StringEx, SmallTextTests) {
  EXPECT_TRUE(StringEx::IsNullOrWhiteSpace(" \t\u3000"));
  EXPECT_FALSE(StringEx::IsNullOrWhiteSpace(" x"));
  EXPECT_TRUE(StringEx::CEndsWith("ui.lua", "ua"));
  EXPECT_FALSE(StringEx::CEndsWith("ui.lua", ""));
  EXPECT_FALSE(StringEx::CEndsWith("a", "ua"));
}

TEST(StringEx, FormatNeedsPatternAndArguments) {
  EXPECT_EQ(StringEx::Format("{0}|{1:F2}|{2}|{3}", {{1, 2.5, true, nullptr}}), "1|2.50|True|");
  EXPECT_EQ(StringEx::Format("{0}", std::nullopt), "{0}");
  EXPECT_EQ(StringEx::Format(std::nullopt, {{1}}), std::nullopt);
}

TEST(StringEx, PrintsJoinArgumentsByTabs) {
  scenix::LogRecorder log;
  StringEx::print("who", {"a", 1, nullptr});
  StringEx::PrintError("who", {"{0}"});
  StringEx::PrintThread("who", {});
  StringEx::PrintLuaError("who", {"a", nullptr});
  StringEx::GetluaStack = [] { return std::string("main.lua:3"); };
  StringEx::PrintLuaError("who", {"a"});
  StringEx::GetluaStack = nullptr;
  EXPECT_THAT(
      log.Take(),
      ElementsAre(MatchesRegex("Log: [0-9.]+:a\t1\tnull"), MatchesRegex("Error: [0-9.E-]+:\\{0\\}"),
                  MatchesRegex("Log: [0-9.E-]+:"), MatchesRegex("Error: [0-9.E-]+:a\tnull\tnull"),
                  MatchesRegex("Error: [0-9.E-]+:a\tmain.lua:3")));
}

}  // namespace
}  // namespace Druv::Base
