/*
 * Turns chat texts from bracket tags into the sprite tags that a label displays and back, and
 * clears sprite tags that were cut. Each conversion walks from left to right, copies what lies
 * between two tags and moves past each tag, so that walk never scans a replacement again. Frame
 * counts and speeds come from the shared EmojiAdminDic, which GetOutputText and ClsBadEmoji fill
 * with defaults when it is empty. ClsBadEmoji measures a tag with the same Animation that
 * Displayed writes it with, so the two must change together.
 */
#include "ui/richtext/chat/emoji_converter.h"

#include <algorithm>

#include "engine/base/text.h"
#include "engine/object/register.h"
#include "ui/richtext/bracket_tag.h"

namespace global {

using namespace scenix;
using Druv::UI::BracketTag;

namespace {

constexpr int kMainSet = 3;  // written out as a key, it stands for a still sprite
constexpr int kUnicodeKey = 999;
// Few enough digits that the number fits an int.
constexpr size_t kMostFrameDigits = 6;
constexpr std::string_view kSpriteOpen = "<sprite name=";
constexpr std::string_view kAnimated = "tmp_bq";

// A text's piece from an opening to a closing character, with at least one character between.
struct Span {
  static std::optional<Span> Find(std::string_view text, size_t from, std::string_view open,
                                  char close) {
    const size_t begin = text.find(open, from);
    // The search skips one character after the opening, which also steps over a name's opening
    // quote when the closing character is a quote itself.
    const size_t last = begin == text.npos ? begin : text.find(close, begin + open.size() + 1);
    if (last == text.npos) return std::nullopt;
    return Span{begin, last + 1, text.substr(begin + open.size(), last - begin - open.size())};
  }

  size_t begin;
  size_t end;
  std::string_view inside;
};

std::optional<Span> FindSprite(std::string_view text, size_t from) {
  return Span::Find(text, from, kSpriteOpen, '>');
}

const EmojiAdminObj* FindSet(int set) {
  const auto* found = EmojiConverter::EmojiAdminDic->Find(set);
  return found == nullptr ? nullptr : found->get();
}

std::string Animation(const EmojiAdminObj& set, int frame) {
  // First frame, last frame and speed: frame 5 in a set of 4 gives " anim=5,8,6". The sum is made
  // in 64 bits, so a huge frame number can't overflow it.
  return Format(" anim={0},{1},{2}", frame, int64_t{frame} + set.eAdminSize - 1, set.sp);
}

// Nothing for a tag that stays as it is.
std::optional<std::string> Displayed(const BracketTag& tag) {
  if (!tag.key) return std::nullopt;
  if (*tag.key == kMainSet || *tag.key == kUnicodeKey) {
    // A joined emoji is shown by its first code point: "1F468-200D-1F469" gives "1f468".
    const auto name =
        tag.name.substr(0, *tag.key == kUnicodeKey ? tag.name.find('-') : tag.name.npos);
    return ToLower(Format("<sprite name=\"{0}\">", name));
  }
  const std::vector<std::string> parts = Split(tag.name, '_');
  if (parts.size() < 2) return std::nullopt;
  const int set = *tag.key == 0 ? kMainSet : *tag.key, frame = ParseInt32(parts[1]).value_or(0);
  const EmojiAdminObj* animated = FindSet(set);
  // A set that EmojiAdminDic lacks still gets its sprite, but no animation.
  return Format("<sprite name=\"tmp_bq{0}_{1}\"{2}>", set, frame,
                animated == nullptr ? "" : Animation(*animated, frame));
}

// Of what stands in a sprite tag. Nothing when it is damaged.
std::optional<std::string> Stored(std::string_view inside) {
  const std::string lower = ToLower(inside);
  const size_t at = lower.find(kAnimated);
  if (at == lower.npos) return "[3EAB&" + Replace(inside, "\"", "") + "]";
  // A tag that lost its end reaches into the next one and so can hold two animated names; it is
  // put back as it was.
  if (lower.find(kAnimated, at + 1) != lower.npos) return Format("{0}{1}>", kSpriteOpen, inside);
  const std::vector<std::string> pieces = Split(inside.substr(at + kAnimated.size()), '_');
  const std::optional<int> set = ParseInt32(pieces[0]);
  if (!set || pieces.size() < 2 || pieces[1].empty()) return std::nullopt;
  // The digits end at the first other character, before the last one, or after six. In tmp_bq3_5"
  // anim=5,8,6 the quote ends them after one, which gives [&ej_5].
  const size_t digits =
      std::min({pieces[1].find_first_not_of("0123456789"), pieces[1].size() - 1, kMostFrameDigits});
  // Set 3 gets an empty key, as does a number below 1; set 2 keeps its own, as in [2&ej_7].
  return Format("[{0}&ej_{1}]", *set == kMainSet || *set < 1 ? "" : std::to_string(*set),
                ParseInt32(pieces[1].substr(0, digits)).value_or(0));
}

// How much of an animated tag must follow its name. Nothing when the name is damaged.
std::optional<size_t> ExpectedRest(std::string_view name) {
  // The name still has its opening quote: "tmp_bq3_5 splits into "tmp, bq3 and 5, so the pieces
  // are read from the back.
  const std::vector<std::string> pieces = Split(name, '_');
  if (pieces.size() < 2) return std::nullopt;
  const std::optional<int> frame = ParseInt32(pieces.back());
  const std::optional<int> set = ParseInt32(Replace(pieces[pieces.size() - 2], "bq", ""));
  if (!frame || !set) return std::nullopt;
  const EmojiAdminObj* animated = FindSet(*set);
  // The animation and the closing ">": with the defaults that is 12 characters for frame 5 and 14
  // for frame 12. An unknown set is measured as a default one at frame 0.
  return (animated == nullptr ? Animation({}, 0) : Animation(*animated, *frame)).size() + 1;
}

}  // namespace

void EmojiConverter::InitEmojiAdmin() {
  // Defaults go only into an empty dictionary: once SetEmojiAdmin has added any set, sets 1 to 3
  // are not filled in.
  if (!EmojiAdminDic->Empty()) return;
  for (const int set : {1, 2, 3}) EmojiAdminDic->Set(set, std::make_shared<EmojiAdminObj>(set));
}

void EmojiConverter::SetEmojiAdmin(int eId, int eAdminSize, int sp) {
  EmojiAdminDic->Set(eId, std::make_shared<EmojiAdminObj>(eId, eAdminSize, sp));
}

std::string EmojiConverter::GetOutputText(Text inputText, bool isUnicodeCode) {
  InitEmojiAdmin();
  // Typed emoji become [999&...] tags first, so that the loop below displays them like stored
  // ones.
  const std::string text = BracketTag::Modernized(
      isUnicodeCode ? ConvertEmojiToUnicodeCode(inputText, "[999&{0}]") : inputText);
  std::string output;
  size_t taken = 0;
  while (const auto tag = BracketTag::Find(text, taken, BracketTag::Values::None)) {
    output.append(text, taken, tag->begin - taken);
    output += Displayed(*tag).value_or(text.substr(tag->begin, tag->end - tag->begin));
    taken = tag->end;
  }
  return ClsBadEmoji2(output.append(text, taken));
}

std::string EmojiConverter::TMPToTextEmoji(Text inputText) {
  std::string output;
  size_t taken = 0;
  while (const auto tag = FindSprite(inputText, taken)) {
    const std::optional<std::string> stored = Stored(tag->inside);
    // One damaged tag leaves the whole text unconverted, even the tags before it.
    if (!stored) return inputText;
    output.append(inputText, taken, tag->begin - taken).append(*stored);
    taken = tag->end;
  }
  return output.append(inputText, taken);
}

std::string EmojiConverter::ClsBadEmoji(Text inputText) {
  InitEmojiAdmin();
  const std::string_view text = inputText;
  std::string output;
  size_t taken = 0;
  while (const auto name = Span::Find(text, taken, kSpriteOpen, '"')) {
    output += text.substr(taken, name->begin - taken);
    const std::string_view next = text.substr(name->end, 5);
    // Five characters are enough for " anim". Without it, a name followed by ">" is a whole still
    // tag, whose ">" is copied with the text after it; any other opening is dropped up to its
    // second quote.
    if (next.size() < 5 || next.find("anim") == next.npos) {
      if (next.starts_with('>')) output += text.substr(name->begin, name->end - name->begin);
      taken = name->end;
      continue;
    }
    const std::optional<size_t> rest = ExpectedRest(name->inside);
    if (!rest) return inputText;
    // The text ends before the tag could, so everything from its "<" on is dropped.
    if (name->end + *rest > text.size()) return output;
    // A character of several bytes is not cut in two.
    for (taken = name->end + *rest; taken < text.size() && (text[taken] & 0xC0) == 0x80;) ++taken;
    const std::string_view tag = text.substr(name->begin, taken - name->begin);
    if (FindSprite(tag, 0)) output += tag;
  }
  return output.append(text.substr(taken));
}

std::string EmojiConverter::ClsBadEmoji2(Text inputText) {
  std::string output;
  size_t taken = 0;
  while (const auto tag = Span::Find(inputText, taken, kSpriteOpen.substr(1), '>')) {
    // Without its "<" the piece is left out up to its ">": from hi sprite name="x"> you, only "hi
    // " and " you" remain.
    const bool isWhole = tag->begin > 0 && inputText[tag->begin - 1] == '<';
    output.append(inputText, taken, (isWhole ? tag->end : tag->begin) - taken);
    taken = tag->end;
  }
  return output.append(inputText, taken);
}

int EmojiConverter::DeductEmojiLength(Text inputText) {
  int sum = 0;
  for (auto tag = FindSprite(inputText, 0); tag; tag = FindSprite(inputText, tag->end)) {
    // <sprite name="1f600"> has 13 + 7 + 1 = 21 units and adds 20, which leaves 1. A tag of 40 or
    // more adds nothing and so counts in full.
    const size_t length = kSpriteOpen.size() + Utf16Length(tag->inside) + 1;
    if (length < EmojiMaxLength) sum += static_cast<int>(length) - 1;
  }
  return sum;
}

bool EmojiConverter::CheckOneEmoji(Text inputText) {
  const std::optional<Span> tag = FindSprite(inputText, 0);
  // A tag ends at the first ">", so two tags in a row are not one emoji.
  return tag && tag->begin == 0 && tag->end == inputText.size();
}

namespace {
const auto kEmojiAdminObj = Register<EmojiAdminObj>()
                                .Field<&EmojiAdminObj::eId>()
                                .Field<&EmojiAdminObj::eAdminSize>()
                                .Field<&EmojiAdminObj::sp>();
const auto kEmojiConverter = Register<EmojiConverter>()
                                 .Constant<&EmojiConverter::EmojiMaxLength>()
                                 .Field<&EmojiConverter::EmojiAdminDic>()
                                 .Method<&EmojiConverter::InitEmojiAdmin>()
                                 .Method<&EmojiConverter::SetEmojiAdmin>(4, 6)
                                 .Method<&EmojiConverter::ConvertEmojiToUnicodeCode>(Value())
                                 .Method<&EmojiConverter::GetOutputText>(false)
                                 .Method<&EmojiConverter::TMPToTextEmoji>()
                                 .Method<&EmojiConverter::ClsBadEmoji>()
                                 .Method<&EmojiConverter::ClsBadEmoji2>()
                                 .Method<&EmojiConverter::DeductEmojiLength>()
                                 .Method<&EmojiConverter::CheckOneEmoji>()
                                 .Method<&EmojiConverter::IsEmoji>()
                                 .Method<&EmojiConverter::IsEmojiModifier>()
                                 .Method<&EmojiConverter::IsRegionalIndicator>()
                                 .Method<&EmojiConverter::IsDingbatsEmoji>();
}  // namespace

}  // namespace global
