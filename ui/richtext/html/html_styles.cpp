// The attributes of font and span elements.
#include <algorithm>
#include <utility>

#include <fmt/core.h>

#include "engine/base/format.h"
#include "engine/base/text.h"
#include "engine/object/given.h"
#include "ui/richtext/html/html_to_rtf.h"

namespace Druv::Script {

using namespace scenix;

namespace {

constexpr int kMediumSize = 35;
constexpr std::pair<std::string_view, int> kNamedSizes[] = {
    {"xx-small", 15}, {"x-small", 20},  {"small", 30},   {"medium", kMediumSize}, {"large", 40},
    {"x-large", 50},  {"xx-large", 55}, {"smaller", 25}, {"larger", 45}};

// From `pos` on; empty for a place that it doesn't have.
std::u16string UnitsFrom(const std::string& text, int pos) {
  const std::u16string units = ToUtf16(text);
  return pos >= 0 && pos < std::ssize(units) ? units.substr(pos) : u"";
}

}  // namespace

std::string HtmlToRtf::rt_color(Text value) {
  return "<color=" + value + ">";
}

std::string HtmlToRtf::rt_size(Text value) {
  return Format("<size={0}>", (ParseInt32(value).value_or(3) - 3.0) * 2.5 + 34);
}

std::string HtmlToRtf::rt_font(Tag tag) {
  std::string opening;
  for (const auto& [name, value] : Given(tag).attributes) {
    if (name == "color")
      opening += rt_color(value);
    else if (name == "size")
      opening += rt_size(value);
    else
      fmt::print("Invalid font attribute : {0}\n", name);
  }
  return opening;
}

std::string HtmlToRtf::rt_font_close(Tag tag) {
  std::string closing;
  for (const auto& [name, value] : Given(tag).attributes) {
    if (name == "color" || name == "size")
      closing.insert(0, "</" + name + ">");
    else
      fmt::print("Invalid font attribute : {0}\n", name);
  }
  return closing;
}

std::string HtmlToRtf::rt_span(Tag tag) {
  std::string opening;
  for (const auto& [name, value] : Given(tag).attributes) {
    if (name == "style")
      opening += rt_span_style(value);
    else
      fmt::print("Invalid span attribute : {0}\n", name);
  }
  return opening;
}

std::string HtmlToRtf::rt_span_close(Tag tag) {
  const std::string* style = Given(tag).attributes.Find("style");
  return style == nullptr ? "" : rt_span_style_close(*style);
}

std::string HtmlToRtf::rt_span_style(Text style) {
  std::string opening, key, value;
  for (int pos = style_pop(style, 0, key, value); !key.empty();
       pos = style_pop(style, pos, key, value)) {
    if (key == "font-size")
      opening += "<size=" + font_size(value) + ">";
    else if (key == "color")
      opening += rt_color(font_color(value));
    else
      fmt::print("Span style \"{0}\" is not support.\n", key);
  }
  return opening;
}

std::string HtmlToRtf::rt_span_style_close(Text style) {
  std::string closing, key, value;
  for (int pos = style_pop(style, 0, key, value); !key.empty();
       pos = style_pop(style, pos, key, value)) {
    if (key == "font-size") closing.insert(0, "</size>");
    if (key == "color") closing.insert(0, "</color>");
  }
  return closing;
}

int HtmlToRtf::style_pop(Text style, int pos, std::string& key, std::string& value) {
  const std::u16string rest = UnitsFrom(style, pos);
  const size_t colon = rest.find(':');
  size_t end = rest.find(';');
  if (pos == 0 && end == 0) end = rest.find(';', 1);  // a leading one counts as part of the key
  key.clear();
  value.clear();
  if (colon == rest.npos || end < colon) return static_cast<int>(Utf16Length(style));
  key = FromUtf16(rest.substr(0, colon));
  value = FromUtf16(rest.substr(colon + 1, end - colon - 1));
  return pos + static_cast<int>(end == rest.npos ? rest.size() : end + 1);
}

std::string HtmlToRtf::font_size(Text desc) {
  const std::string_view size = Trim(desc);
  for (const auto& [name, points] : kNamedSizes) {
    if (size == name) return std::to_string(points);
  }
  const std::string_view digits = size.substr(0, size.find_first_not_of("0123456789"));
  const std::string_view unit = size.substr(digits.size());
  const std::optional<int64_t> number = ParseInt32(digits);
  if (unit == "px") return number ? std::to_string(2 * *number) : std::string(digits);
  if (unit.empty() && number) return std::to_string(*number * 5 + 20);
  if (unit == "%" && number) return std::to_string(*number * kMediumSize / 100);
  if (!unit.empty() && unit != "%") fmt::print("size unit \"{0}\" is not support.\n", unit);
  return std::to_string(kMediumSize);
}

std::string HtmlToRtf::font_color(Text desc) {
  const std::string color(Trim(desc));
  if (color.size() > 3 && color.starts_with("rgb")) return RgbToHex(color);
  if (color.starts_with('#') || color.find(':') == color.npos) return color;
  if (constexpr std::string_view kKey = "color:"; color.starts_with(kKey)) {
    return color.substr(kKey.size());
  }
  fmt::print("coloe value \"{0}\" syntex error.\n", color);
  return "";
}

std::string HtmlToRtf::RgbToHex(Text value) {
  int pos = 3, red = 0, green = 0, blue = 0;
  if (pop_char(value, pos) == '(' && pop_byte(value, pos, red) && pop_char(value, pos) == ',' &&
      pop_byte(value, pos, green) && pop_char(value, pos) == ',' && pop_byte(value, pos, blue) &&
      pop_char(value, pos) == ')') {
    return fmt::format("#{:02x}{:02x}{:02x}", red, green, blue);
  }
  fmt::print("color value \"{0}\" syntex error\n", value);
  return "";
}

char16_t HtmlToRtf::pop_char(Text value, InOut<int> pos) {
  for (const char16_t character : UnitsFrom(value, pos)) {
    ++pos.value;
    if (!IsSpacing(character)) return character;
  }
  return 0;
}

bool HtmlToRtf::pop_byte(Text desc, InOut<int> pos, int& val) {
  const std::u16string rest = UnitsFrom(desc, pos);
  const auto first = std::ranges::find_if_not(rest, &IsSpacing);
  auto digit = first;
  for (val = 0; digit != rest.end() && *digit >= '0' && *digit <= '9' && val <= 255; ++digit) {
    val = val * 10 + (*digit - '0');
  }
  pos.value += static_cast<int>(digit - rest.begin());
  return digit != first && val <= 255;
}

}  // namespace Druv::Script
