#include "engine/object/json.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <nlohmann/json.hpp>
#include <utility>
#include <vector>

#include <fmt/core.h>
#include <simdjson.h>

#include "engine/base/text.h"

namespace scenix {

namespace {

constexpr size_t kDeepest = 512;  // lists and maps inside of each other

// Builds Values straight from the reader's events, so that keys keep their order.
class Builder {
 public:
  using number_integer_t = int64_t;
  using number_unsigned_t = uint64_t;
  using number_float_t = double;
  using string_t = std::string;
  using binary_t = nlohmann::json::binary_t;

  bool null() { return Add({}); }
  bool boolean(bool value) { return Add(value); }
  bool number_integer(int64_t value) { return Add(value); }
  bool number_unsigned(uint64_t value) {
    if (value > INT64_MAX) return Add(static_cast<double>(value));
    return Add(static_cast<int64_t>(value));
  }
  bool number_float(double value, const std::string&) { return Add(value); }
  bool string(std::string& value) { return Add(std::move(value)); }
  bool binary(binary_t&) { return false; }
  bool start_object(size_t) { return Open(Value(ValueMap())); }
  bool start_array(size_t) { return Open(Value(ValueList())); }
  bool end_object() { return Close(); }
  bool end_array() { return Close(); }
  bool key(std::string& key) {
    keys_.back() = std::move(key);
    return true;
  }
  bool parse_error(size_t, const std::string&, const nlohmann::detail::exception& error) {
    reason = error.what();
    return false;
  }

  Value result;
  std::string reason;

 private:
  bool Add(Value value) {
    if (open_.empty())
      result = std::move(value);
    else if (ValueList* list = open_.back().AsList())
      list->push_back(std::move(value));
    else
      open_.back().AsMap()->Set(keys_.back(), std::move(value));
    return true;
  }
  bool Open(Value container) {
    if (open_.size() == kDeepest) return reason = "nested deeper than 512 levels", false;
    Add(container);
    open_.push_back(std::move(container));
    keys_.emplace_back();
    return true;
  }
  bool Close() {
    open_.pop_back();
    keys_.pop_back();
    return true;
  }

  std::vector<Value> open_;
  std::vector<std::string> keys_;
};

// The text with a mark in place of whatever no reader of UTF-8 takes, such as half a character.
std::string Mended(std::string_view text) {
  std::u16string units = ToUtf16(text);
  for (size_t i = 0; i < units.size(); ++i) {
    const bool isHalf = units[i] >= 0xD800 && units[i] < 0xE000;
    const bool isPair = units[i] < 0xDC00 && i + 1 < units.size() && units[i + 1] >= 0xDC00 &&
                        units[i + 1] < 0xE000;
    if (isHalf && isPair)
      ++i;
    else if (isHalf)
      units[i] = 0xFFFD;
  }
  return FromUtf16(units);
}

void WriteText(std::string& out, std::string_view text) {
  if (!simdjson::validate_utf8(text)) return WriteText(out, Mended(text));
  out += '"';
  for (const char c : text) {
    switch (c) {
      case '"':
        out += "\\\"";
        break;
      case '\\':
        out += "\\\\";
        break;
      case '\n':
        out += "\\n";
        break;
      case '\r':
        out += "\\r";
        break;
      case '\t':
        out += "\\t";
        break;
      case '\b':
        out += "\\b";
        break;
      case '\f':
        out += "\\f";
        break;
      default:
        if (static_cast<uint8_t>(c) < 0x20)
          out += fmt::format("\\u{:04x}", static_cast<int>(c));
        else
          out += c;
    }
  }
  out += '"';
}

class Writer {
 public:
  explicit Writer(JsonStyle style) : indented_(style == JsonStyle::Indented) {}

  void Write(const Value& value) {
    switch (value.GetKind()) {
      case Value::Kind::None:
        out += "null";
        return;
      case Value::Kind::Bool:
        out += value.ToBool() ? "true" : "false";
        return;
      case Value::Kind::Int32:
      case Value::Kind::UInt32:
      case Value::Kind::Int64:
      case Value::Kind::UInt64:
        out += ToText(value);
        return;
      case Value::Kind::Float:
      case Value::Kind::Double:
        return WriteReal(value);
      case Value::Kind::Bytes:
        return WriteItems('[', *value.AsBytes(), ']', [&](uint8_t byte) { out += ToText(byte); });
      case Value::Kind::List:
        return WriteItems('[', *value.AsList(), ']', [&](const Value& item) { Write(item); });
      case Value::Kind::Map:
        return WriteItems('{', *value.AsMap(), '}', [&](const auto& entry) {
          WriteText(out, entry.first);
          out += indented_ ? ": " : ":";
          Write(entry.second);
        });
      default:
        if (value.AsScript() != nullptr) {
          if (const Value data = value.ToData(); data.AsScript() == nullptr) return Write(data);
        }
        return WriteText(out, ToText(value));
    }
  }

  std::string out;

 private:
  void WriteReal(const Value& value) {
    if (!std::isfinite(value.ToDouble())) {
      out += "null";
      return;
    }
    const std::string text = ToText(value);
    out += text;
    if (text.find_first_of(".E") == std::string::npos) out += ".0";
  }

  template <class Items, class WriteItem>
  void WriteItems(char open, const Items& items, char close, WriteItem write) {
    // Lists and maps are shared, so one can hold itself.
    if (open_.size() == kDeepest || std::ranges::find(open_, &items) != open_.end()) {
      out += "null";
      return;
    }
    out += open;
    open_.push_back(&items);
    bool first = true;
    for (const auto& item : items) {
      if (!first) out += ',';
      first = false;
      NewLine();
      write(item);
    }
    open_.pop_back();
    if (!first) NewLine();
    out += close;
  }

  void NewLine() {
    if (indented_) out.append(1, '\n').append(2 * open_.size(), ' ');
  }

  bool indented_;
  std::vector<const void*> open_;  // the lists and maps around what is written
};

std::optional<Value> Parse(std::string_view text, std::string& reason) {
  Builder builder;
  if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
  if (nlohmann::json::sax_parse(text.begin(), text.end(), &builder))
    return std::move(builder.result);
  reason = std::move(builder.reason);
  return std::nullopt;
}

}  // namespace

Value ParseJson(std::string_view text) {
  std::string reason;
  if (auto value = Parse(text, reason)) return std::move(*value);
  throw Error("not JSON: " + reason);
}

std::optional<Value> TryParseJson(std::string_view text) {
  std::string reason;
  return Parse(text, reason);
}

std::string WriteJson(const Value& value, JsonStyle style) {
  Writer writer(style);
  writer.Write(value);
  return std::move(writer.out);
}

}  // namespace scenix
