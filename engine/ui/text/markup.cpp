/*
 * Parses tagged text into letters that each carry their size, colour, style and link. The reader
 * walks the UTF-16 units once: TakeTag tries an opening bracket, Open and Close change the current
 * state, and Add stamps that state on a letter. What isn't a known tag stays in the text as it was
 * typed. GetVisibleText runs the same reader and copies the source units of its letters.
 */
#include "engine/ui/text/markup.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "engine/base/text.h"
#include "engine/math/color.h"
#include "engine/math/scalar.h"

namespace scenix {

namespace {

constexpr float kLargestSize = 1000;

// The number that the text begins with.
std::optional<float> ReadSize(std::string_view text) {
  float size = 0;
  // What follows the number is ignored and exponents aren't read, so 50% gives 50 and 1e3 gives 1.
  const auto result = std::from_chars(text.begin(), text.end(), size, std::chars_format::fixed);
  if (result.ec != std::errc() || !(size >= 0)) return std::nullopt;
  return std::min(size, kLargestSize);
}

std::optional<float> ReadAttribute(std::string_view tag, std::string_view key) {
  const size_t at = tag.find(key);
  return at == tag.npos ? std::nullopt : ReadSize(tag.substr(at + key.size()));
}

SpriteTag ReadSprite(std::string_view tag) {
  constexpr std::string_view kName = " name=", kAnimation = " anim=";
  SpriteTag sprite;
  if (const size_t at = tag.find(kName); at != tag.npos) {
    std::string_view name = tag.substr(at + kName.size());
    const bool isQuoted = name.starts_with('"');
    if (isQuoted) name.remove_prefix(1);
    sprite.name = name.substr(0, name.find(isQuoted ? '"' : ' '));
  }
  if (const size_t at = tag.find(kAnimation); at != tag.npos) {
    const std::vector<std::string> parts = Split(tag.substr(at + kAnimation.size()), ',');
    if (parts.size() == 3) {
      sprite.first = ParseInt32(parts[0]).value_or(0);
      sprite.last = ParseInt32(parts[1]).value_or(0);
      sprite.speed = ReadSize(parts[2]).value_or(0);
    }
  }
  return sprite;
}

std::string_view Unquoted(std::string_view value) {
  // The length check keeps a lone quote from counting as both.
  const bool isQuoted = value.size() >= 2 && value.front() == '"' && value.back() == '"';
  return isQuoted ? value.substr(1, value.size() - 2) : value;
}

class MarkupReader {
 public:
  MarkupReader(Markup markup, const Letter& plain)
      : markup_(markup), plainStyle_(plain.style), sizes_{plain.size}, colors_{plain.color} {}

  MarkedUpText Read(std::u16string_view text) && {
    result_.length = text.size();
    result_.letters.reserve(text.size());
    while (at_ < text.size()) {
      // A bracket that begins no tag is read as a character, so at_ rises in every round.
      if (text[at_] != '<' || markup_ == Markup::None || !TakeTag(text)) TakeCharacter(text);
    }
    return std::move(result_);
  }

 private:
  void TakeCharacter(std::u16string_view text) {
    const bool isPair = (text[at_] & 0xFC00) == 0xD800 && at_ + 1 < text.size() &&
                        (text[at_ + 1] & 0xFC00) == 0xDC00;
    // The pair D83D DE00 becomes 0x10000 + 0xF600 = 0x1F600. Half a pair on its own is kept as it
    // is.
    Add(isPair ? 0x10000 + ((text[at_] & 0x3FF) << 10 | (text[at_ + 1] & 0x3FF)) : text[at_]);
    at_ += isPair ? 2 : 1;
  }

  bool TakeTag(std::u16string_view text) {
    // Another opening bracket before the closing one makes this one plain text.
    const size_t end = text.find_first_of(u"<>", at_ + 1);
    if (end == text.npos || text[end] != '>') return false;
    const std::string tag = FromUtf16(text.substr(at_ + 1, end - at_ - 1));
    if (!(tag.starts_with('/') ? Close(std::string_view(tag).substr(1)) : Open(tag))) return false;
    // Moved only now: Add, called by Open, notes at_ as the letter's source, and a refused tag
    // must leave it in place.
    at_ = end + 1;
    return true;
  }

  bool Open(std::string_view tag) {
    const std::string_view name = tag.substr(0, tag.find_first_of("= "));
    const bool hasValue = name.size() < tag.size() && tag[name.size()] == '=';
    const std::string_view value = hasValue ? Unquoted(tag.substr(name.size() + 1)) : "";
    if (tag == "b") {
      ++bold_;
    } else if (tag == "i") {
      ++italic_;
    } else if (name == "color" && hasValue) {
      // An unreadable value repeats the current one, so that the closing tag takes away this entry
      // and not an outer one.
      colors_.push_back(ParseColor(value).value_or(colors_.back()));
    } else if (name == "size" && hasValue) {
      sizes_.push_back(ReadSize(value).value_or(sizes_.back()));
    } else if (name == "quad") {
      Letter& room = Add(Letter::kRoom);
      room.size = ReadAttribute(tag, " size=").value_or(room.size);
      // In a text of size 20, size=30 with width=2 makes room 60 wide; without the size it would
      // be 40.
      room.width = room.size * ReadAttribute(tag, " width=").value_or(1);
    } else if (markup_ == Markup::Label && name == "sprite") {
      Letter& room = Add(Letter::kRoom);
      room.width = room.size;
      room.sprite = static_cast<int>(result_.sprites.size());
      result_.sprites.push_back(ReadSprite(tag));
    } else if (markup_ == Markup::Label && name == "link" && hasValue) {
      // Links don't nest: a new one replaces the open one, and the next closing tag ends it.
      link_ = static_cast<int>(result_.links.size());
      result_.links.emplace_back(value);
    } else {
      return false;
    }
    return true;
  }

  // Tags may close in any order, as each kind has its own state, and a surplus one is swallowed
  // without effect.
  bool Close(std::string_view name) {
    if (name == "b")
      bold_ = std::max(bold_ - 1, 0);
    else if (name == "i")
      italic_ = std::max(italic_ - 1, 0);
    else if (name == "color")
      CloseLast(colors_);
    else if (name == "size")
      CloseLast(sizes_);
    else if (name == "link" && markup_ == Markup::Label)
      link_ = -1;
    else
      return false;
    return true;
  }

  // The first one is the text's own.
  template <class T>
  static void CloseLast(std::vector<T>& values) {
    if (values.size() > 1) values.pop_back();
  }

  Letter& Add(char32_t character) {
    // Bold is 1 and italic 2 in FontStyle, so both bits together give BoldAndItalic, 3.
    const int style = static_cast<int>(plainStyle_) | (bold_ > 0 ? 1 : 0) | (italic_ > 0 ? 2 : 0);
    Color color = colors_.back();
    // Only under a colour tag: the text's own colour has its alpha already, and 0.5 would become
    // 0.25.
    if (colors_.size() > 1) color.a *= colors_.front().a;  // a text fades as a whole
    return result_.letters.emplace_back(
        Letter{character, sizes_.back(), 0, color, static_cast<FontStyle>(style), link_, -1, at_});
  }

  const Markup markup_;
  const FontStyle plainStyle_;
  std::vector<float> sizes_;
  std::vector<Color> colors_;
  int bold_ = 0;
  int italic_ = 0;
  int link_ = -1;
  size_t at_ = 0;
  MarkedUpText result_;
};

}  // namespace

MarkedUpText ReadMarkup(std::string_view text, Markup markup, const Letter& plain) {
  return MarkupReader(markup, plain).Read(ToUtf16(text));
}

std::string GetVisibleText(std::string_view text, Markup markup) {
  const std::u16string units = ToUtf16(text);
  std::u16string visible;
  for (const Letter& letter : MarkupReader(markup, {}).Read(units).letters) {
    if (letter.IsBlank()) continue;
    // The source of a room is its tag's opening bracket, which must not show up, so the room's own
    // character stands for it.
    if (letter.character == Letter::kRoom)
      visible += static_cast<char16_t>(Letter::kRoom);
    else
      visible.append(units, letter.source, letter.character > 0xFFFF ? 2 : 1);
  }
  return FromUtf16(visible);
}

}  // namespace scenix
