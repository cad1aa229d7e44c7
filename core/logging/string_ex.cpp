#include "core/logging/string_ex.h"

#include <bit>

#include <fmt/core.h>

#include "engine/base/guard.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace Druv::Base {

using scenix::Log;
using scenix::Time;
using scenix::Value;
using scenix::ValueList;

namespace {

std::string Line(double seconds, const ValueList& args) {
  return fmt::format("{}:{}", scenix::ToText(seconds), StringEx::GetLogStr(args));
}

double SecondsSinceFirstPrint() {
  static const double tN = Time::SinceStartup();
  return Time::SinceStartup() - tN;
}

}  // namespace

std::string StringEx::GetLogStr(const ValueList& args) {
  std::string text;
  for (const Value& arg : args) {
    if (&arg != &args.front()) text += '\t';
    text += arg.IsAbsent() ? "null" : ToText(arg);
  }
  return text;
}

void StringEx::print(const Value&, const ValueList& args) {
  Log::Info(fmt::format("{}:{}", scenix::ToText(Time::Now()), GetLogStr(args)));
}

void StringEx::printA(const Value&, const ValueList& args) {
  ValueList texts;  // as they are now
  for (const Value& arg : args) texts.emplace_back(GetLogStr({arg}));
  scenix::Dispatcher::Post([texts = std::move(texts)] { print({}, texts); });
}

void StringEx::PrintError(const Value&, const ValueList& args) {
  Log::Error(Line(SecondsSinceFirstPrint(), args));
}

void StringEx::PrintLuaError(const Value& ob, const ValueList& args) {
  ValueList withStack = args;
  withStack.emplace_back();
  if (GetluaStack) scenix::Guard([&] { withStack.back() = GetluaStack(); });
  PrintError(ob, withStack);
}

void StringEx::PrintThread(const Value&, const ValueList& args) {
  Log::Info(Line(SecondsSinceFirstPrint(), args));
}

void StringEx::PrintEditor(const Value& ob, const ValueList& args) {
  if (scenix::Device::Profile().isEditor) PrintError(ob, args);
}

std::optional<std::string> StringEx::Format(const std::optional<std::string>& format,
                                            const std::optional<ValueList>& args) {
  if (!format || !args) return format;
  return FormatValues(*format, *args);
}

bool StringEx::IsNullOrWhiteSpace(std::string_view str) {
  constexpr std::u16string_view kSpaces =
      u"\t\n\v\f\r \u0085\u00A0\u1680\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009"
      u"\u200A\u2028\u2029\u202F\u205F\u3000";
  return scenix::ToUtf16(str).find_first_not_of(kSpaces) == std::u16string::npos;
}

int32_t StringEx::ToInt(std::string_view str) {
  return scenix::ParseInt32(str).value_or(0);
}

std::string StringEx::Append(std::string_view str, std::string_view v1) {
  return Append(str, v1, {});
}

std::string StringEx::Append(std::string_view str, std::string_view v1, std::string_view v2) {
  std::string text;
  text.reserve(str.size() + v1.size() + v2.size());
  return text.append(str).append(v1).append(v2);
}

bool StringEx::CEndsWith(std::string_view str, std::string_view value) {
  return !value.empty() && str.ends_with(value);
}

bool StringEx::IsUTFBOM(const scenix::Bytes& ss) {
  return ss.size() > 2 && ss[0] == 0xEF && ss[1] == 0xBB && ss[2] == 0xBF;
}

std::optional<std::string> StringEx::GetEncode(const scenix::Bytes& ss) {
  if (IsUTF8Bytes(ss) || IsUTFBOM(ss)) return "utf-8";
  if (ss.size() < 3) return std::nullopt;
  if (ss[0] == 0xFF && ss[1] == 0xFE && ss[2] == 0x41) return "utf-16";
  if (ss[0] == 0xFE && ss[1] == 0xFF && ss[2] == 0x00) return "utf-16BE";
  return std::nullopt;
}

bool StringEx::IsUTF8Bytes(const scenix::Bytes& data) {
  int expected = 0;  // further bytes of the present sequence
  for (const uint8_t byte : data) {
    const int ones = std::countl_one(byte);
    if (expected > 0) {
      if (ones != 1) return false;
      --expected;
    } else if (ones > 0) {
      if (ones == 1 || ones > 6) return false;
      expected = ones - 1;
    }
  }
  if (expected > 0) throw scenix::Error("非预期的byte格式");
  return true;
}

namespace {

const auto kStringEx =
    scenix::Register<StringEx>()
        .Property<+[] { return StringEx::frameCount.load(); },
                  +[](int32_t count) { StringEx::frameCount = count; }>("frameCount")
        .Property<+[] { return StringEx::realtimeSinceStartup.load(); },
                  +[](float seconds) { StringEx::realtimeSinceStartup = seconds; }>(
            "realtimeSinceStartup")
        .Field<&StringEx::GetluaStack>()
        .Method<&StringEx::print>()
        .Method<&StringEx::printA>()
        .Method<&StringEx::PrintError>()
        .Method<&StringEx::PrintLuaError>()
        .Method<&StringEx::PrintThread>()
        .Method<&StringEx::PrintEditor>()
        .Extensions()
        .Method<&StringEx::GetLogStr>()
        .Method<&StringEx::Format>()
        .Method<&StringEx::IsNullOrWhiteSpace>()
        .Method<&StringEx::ToInt>()
        .Method<scenix::Overload<std::string(std::string_view, std::string_view)>(
            &StringEx::Append)>()
        .Method<scenix::Overload<std::string(std::string_view, std::string_view, std::string_view)>(
            &StringEx::Append)>()
        .Method<&StringEx::CEndsWith>()
        .Method<&StringEx::IsUTFBOM>()
        .Method<&StringEx::GetEncode>()
        .Method<&StringEx::IsUTF8Bytes>()
        .AnyThread({"frameCount", "realtimeSinceStartup", "printA", "PrintError", "PrintThread",
                    "PrintEditor", "GetLogStr", "Format", "IsNullOrWhiteSpace", "ToInt", "Append",
                    "CEndsWith", "IsUTFBOM", "GetEncode", "IsUTF8Bytes"});

}  // namespace

}  // namespace Druv::Base
