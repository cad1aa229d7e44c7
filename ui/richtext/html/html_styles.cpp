// The attributes of font and span elements.
#include <algorithm>
#include <ranges>
#include <utility>
#include <vector>

#include <fmt/core.h>

#include "engine/base/format.h"
#include "engine/base/text.h"
#include "engine/base/walk.h"
#include "ui/richtext/html/html_to_rtf.h"

namespace Druv::Script {

using namespace scenix;

namespace {

constexpr int kMediumSize = 35;
// Compared with the whole trimmed value, so that "small" can't match the beginning of "smaller"
// and the order doesn't matter. The last two are fixed sizes, whatever the text around them has.
constexpr std::pair<std::string_view, int> kNamedSizes[] = {
    {"xx-small", 15}, {"x-small", 20},  {"small", 30},   {"medium", kMediumSize}, {"large", 40},
    {"x-large", 50},  {"xx-large", 55}, {"smaller", 25}, {"larger", 45}};

// From `pos` on; empty for a place that it doesn't have.
std::u16string UnitsFrom(const std::string& text, int pos) {
  // Each call converts the whole text, not just the rest of it.
  const std::u16string units = ToUtf16(text);
  return pos >= 0 && pos < std::ssize(units) ? units.substr(pos) : u"";
}

// One "key:value" of a style, untrimmed. `next` is in UTF-16 units and is the style's length when
// nothing follows.
struct Declaration {
  std::string key;  // empty: there are no more
  std::string value;
  size_t next = 0;
};

// For "a:b;c:d" at 0 the colon is at 1 and the end at 3, which gives a, b and 4 as the next place;
// from 4 on it gives c, d and 7, the length.
Declaration ReadDeclaration(std::u16string_view style, size_t pos) {
  const size_t colon = style.find(':', pos);
  // A semicolon at the very beginning counts as part of the key.
  const size_t end = std::min(style.find(';', std::max<size_t>(pos, 1)), style.size());
  // Covers a missing colon too, as npos is past any end, and so a place beyond the text. A piece
  // without a colon ends the style: in "a;b:c" the b is never reached.
  if (colon >= end) return {"", "", style.size()};
  return {FromUtf16(style.substr(pos, colon - pos)),
          FromUtf16(style.substr(colon + 1, end - colon - 1)), std::min(end + 1, style.size())};
}

// Up to the first one without a key.
std::vector<Declaration> ReadDeclarations(const std::string& style) {
  const std::u16string units = ToUtf16(style);
  std::vector<Declaration> all;
  // The next place is read only after a push, so back() has an element. It is past the colon just
  // found, so the loop comes to an end.
  for (size_t pos = 0;; pos = all.back().next) {
    Declaration declaration = ReadDeclaration(units, pos);
    if (declaration.key.empty()) return all;
    all.push_back(std::move(declaration));
  }
}

}  // namespace

// The value goes in as it is. An empty one still makes a tag, which keeps the closing tags of a
// span in step with the opening ones.
std::string HtmlToRtf::rt_color(Text value) {
  return "<color=" + value + ">";
}

std::string HtmlToRtf::rt_size(Text value) {
  // Size 4 gives 1 * 2.5 + 34 = 36.5. What isn't a number counts as 3 and gives 34.
  return Format("<size={0}>", (ParseInt32(value).value_or(3) - 3.0) * 2.5 + 34);
}

std::string HtmlToRtf::rt_font(Tag tag) {
  std::string opening;
  for (const auto& [name, value] : Walk(tag->attributes)) {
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
  for (const auto& [name, value] : tag->attributes) {
    // Each closing tag goes in front of the earlier ones, so that the attribute opened last is
    // closed first.
    if (name == "color" || name == "size")
      closing.insert(0, "</" + name + ">");
    else
      fmt::print("Invalid font attribute : {0}\n", name);
  }
  return closing;
}

std::string HtmlToRtf::rt_span(Tag tag) {
  std::string opening;
  for (const auto& [name, value] : Walk(tag->attributes)) {
    if (name == "style")
      opening += rt_span_style(value);
    else
      fmt::print("Invalid span attribute : {0}\n", name);
  }
  return opening;
}

std::string HtmlToRtf::rt_span_close(Tag tag) {
  const std::string* style = tag->attributes.Find("style");
  return style == nullptr ? "" : rt_span_style_close(*style);
}

std::string HtmlToRtf::rt_span_style(Text style) {
  std::string opening;
  // Keys have to match exactly, blanks included: in "color:red; font-size:12px" the second key
  // starts with a blank, so it is reported and dropped.
  for (const auto& [key, value, next] : ReadDeclarations(style)) {
    if (key == "font-size")
      opening += "<size=" + font_size(value) + ">";
    else if (key == "color")
      opening += rt_color(font_color(value));
    else
      fmt::print("Span style \"{0}\" is not support.\n", key);
  }
  return opening;
}

// Reads the same declarations as rt_span_style and compares the same keys, so each opened tag gets
// its closing one; a key added there has to be added here. The order is reversed for proper
// nesting: "color:red;font-size:12px" closes size before color.
std::string HtmlToRtf::rt_span_style_close(Text style) {
  const std::vector<Declaration> declarations = ReadDeclarations(style);
  std::string closing;
  for (const Declaration& declaration : declarations | std::views::reverse) {
    if (declaration.key == "font-size") closing += "</size>";
    if (declaration.key == "color") closing += "</color>";
  }
  return closing;
}

// Converts the whole style on each call, which is why ReadDeclarations doesn't loop over it. A
// negative place becomes a huge one and finds no declaration.
int HtmlToRtf::style_pop(Text style, int pos, std::string& key, std::string& value) {
  Declaration declaration = ReadDeclaration(ToUtf16(style), static_cast<size_t>(pos));
  key = std::move(declaration.key);
  value = std::move(declaration.value);
  return static_cast<int>(declaration.next);
}

std::string HtmlToRtf::font_size(Text desc) {
  const std::string_view size = Trim(desc);
  for (const auto& [name, points] : kNamedSizes) {
    if (size == name) return std::to_string(points);
  }
  // Without any other character the search gives npos, and the digits are the whole value.
  const std::string_view digits = size.substr(0, size.find_first_not_of("0123456789"));
  const std::string_view unit = size.substr(digits.size());
  const std::optional<int64_t> number = ParseInt32(digits);
  // 12px gives 24. Digits that ParseInt32 doesn't take come back as they are, not doubled.
  if (unit == "px") return number ? std::to_string(2 * *number) : std::string(digits);
  if (unit.empty() && number) return std::to_string(*number * 5 + 20);
  // Integer division drops the fraction: 50% is 50 * 35 / 100 = 17.
  if (unit == "%" && number) return std::to_string(*number * kMediumSize / 100);
  // Only an unknown unit is reported; a missing or unusable number falls back to the medium size
  // without a line.
  if (!unit.empty() && unit != "%") fmt::print("size unit \"{0}\" is not support.\n", unit);
  return std::to_string(kMediumSize);
}

std::string HtmlToRtf::font_color(Text desc) {
  const std::string color(Trim(desc));
  // A bare "rgb" is passed on like a color name. One that starts with "rgba" comes here too and
  // fails at its a.
  if (color.size() > 3 && color.starts_with("rgb")) return RgbToHex(color);
  // Names and hex values are passed on unchecked.
  if (color.starts_with('#') || color.find(':') == color.npos) return color;
  // A style splits at its first colon, so "color:color:red" arrives here as "color:red" and gives
  // "red".
  if (constexpr std::string_view kKey = "color:"; color.starts_with(kKey)) {
    return color.substr(kKey.size());
  }
  fmt::print("coloe value \"{0}\" syntex error.\n", color);
  return "";
}

std::string HtmlToRtf::RgbToHex(Text value) {
  // Starts behind "rgb". The calls run from left to right and each moves `pos` on, so their order
  // is the grammar; "rgb( 255, 0,9 )" gives #ff0009. What follows the closing parenthesis isn't
  // looked at.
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
    // Skipped blanks count as well, so that `pos` ends up behind the character returned.
    ++pos.value;
    if (!IsSpacing(character)) return character;
  }
  return 0;
}

bool HtmlToRtf::pop_byte(Text desc, InOut<int> pos, int& val) {
  const std::u16string rest = UnitsFrom(desc, pos);
  const auto first = std::ranges::find_if_not(rest, &IsSpacing);
  auto digit = first;
  // Stops at the first value above 255, so a long row of digits can't overflow: the largest it can
  // reach is 2559.
  for (val = 0; digit != rest.end() && *digit >= '0' && *digit <= '9' && val <= 255; ++digit) {
    val = val * 10 + (*digit - '0');
  }
  // Moves past the blanks and digits read even when the answer is false.
  pos.value += static_cast<int>(digit - rest.begin());
  return digit != first && val <= 255;
}

}  // namespace Druv::Script
