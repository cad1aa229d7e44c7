/*
 * Reads a UTF-16 copy of the text by recursive descent: parse collects items until there is none,
 * next_token tells text, entities and tags apart, and pop_tag reads the inside of a tag with a
 * tokenizer of its own. An element that isn't closed takes the following items as its content
 * until its end tag comes. The steps share the position and mLexText, which the next token
 * overwrites, so its text has to be used or copied before reading on. An error prints a line and
 * sets a flag, and the null items that follow from it end the reading.
 */
#include "ui/richtext/html/html_reader.h"

#include <clocale>
#include <cwctype>

#include <fmt/core.h>

#include "engine/base/text.h"
#include "engine/object/register.h"

namespace Druv::Script {

using namespace scenix;

namespace {

const std::string kSyntaxError = "syntex error.";

// Of any script, whatever the process's locale.
bool IsLetter(char16_t character) {
  // Made once and kept for the life of the process. Where this locale can't be had, newlocale
  // gives null and the process's own locale decides instead.
  static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  return unicode != nullptr ? iswalpha_l(character, unicode) != 0 : std::iswalpha(character) != 0;
}

}  // namespace

bool HtmlReader::IsSpacing(char16_t c) {
  return c <= 0x20 || (c >= 0x7F && c <= 0xA0) || c == 0x1680 || (c >= 0x2000 && c <= 0x200A) ||
         c == 0x2028 || c == 0x2029 || c == 0x202F || c == 0x205F || c == 0x3000;
}

SharedRef<HtmlBody> HtmlReader::parse(const std::string& body) {
  // One reader serves many texts, so all that the last one left is reset. A failure flag left
  // standing would make every later parse give null.
  mContent = ToUtf16(body);
  mPos = 0;
  mLineNo = mLinePos = 1;
  mLexText.clear();
  depth_ = 0;
  hasFailed_ = false;
  auto tree = std::make_shared<HtmlBody>();
  while (auto item = pop_item()) tree->content.push_back(std::move(item));
  // A failed step ends the loop with a null item just as the end of the text does; only the flag
  // tells the two apart.
  return hasFailed_ ? nullptr : tree;
}

SharedRef<HtmlItem> HtmlReader::pop_item() {
  const int token = next_token();
  if (token == kSymbol) {
    const auto symbol = std::make_shared<HtmlSymbol>();
    symbol->symbol = mLexText;
    return symbol;
  }
  if (token == kContent) {
    const auto run = std::make_shared<HtmlContent>();
    run->content = mLexText;
    return run;
  }
  // Neither kEnd nor kError is the opening bracket, so both end up as a null item. A closed tag
  // has no content to read and is returned at once.
  const auto tag = token == '<' ? pop_tag() : nullptr;
  if (!tag || tag->closed || ReadContent(*tag)) return tag;
  // The null makes each enclosing element fail and print its own line too: 100,000 opened b
  // elements print 201 lines, one for the element beyond the limit and 200 for those around it.
  error("error syntex tag " + tag->ident + " not closed.");
  return nullptr;
}

// False when the items run out before its end tag.
bool HtmlReader::ReadContent(HtmlTag& tag) {
  // Bounds the recursion between pop_item and this method, and with it the depth of the tree. 200
  // elements can be open at once; the next one counts as not closed.
  if (depth_ >= kDeepestNesting) return false;
  ++depth_;
  SharedRef<HtmlItem> item;
  while ((item = pop_item())) {
    const auto* end = dynamic_cast<const HtmlTag*>(item.get());
    // An end tag of another name doesn't end this element but becomes one of its items.
    if (end != nullptr && end->closed && end->ident == tag.ident) break;
    tag.content.push_back(item);
  }
  --depth_;
  return item != nullptr;
}

SharedRef<HtmlTag> HtmlReader::pop_tag() {
  int token = next_tag_token();
  // An opening bracket as the last character of the text ends the items without an error.
  if (token == kEnd) return nullptr;
  auto tag = std::make_shared<HtmlTag>();
  for (; token != kEnd && token != '>'; token = next_tag_token()) {
    // A copy, because reading the equals sign and the value of an attribute overwrites mLexText.
    const std::string name = mLexText;
    // A slash before the name or after it has the same effect, so end tags and elements that close
    // themselves both come out closed.
    if (token == '/') {
      tag->closed = true;
    } else if (token == kIdentifier && tag->ident.empty()) {
      tag->ident = name;
    } else if (token == kIdentifier && next_tag_token() == '=' && next_tag_token() == kString) {
      // The condition has read on to the value by now, so mLexText holds that and no longer the
      // name. An attribute without a quoted value is an error.
      tag->attributes.Set(name, mLexText);
    } else {
      error(kSyntaxError);
      return nullptr;
    }
  }
  return tag;
}

int HtmlReader::next_token() {
  if (IsAtEnd()) return kEnd;
  const char16_t first = pop_char();
  if (first == '&') return pop_symbol();
  if (first != '<') return pop_content();
  // mPos is at the character after the bracket, the exclamation mark of a comment, so the two
  // after that one are compared.
  return mPos + 2 < mContent.size() && mContent.compare(mPos + 1, 2, u"--") == 0 ? pop_comment()
                                                                                 : '<';
}

int HtmlReader::pop_comment() {
  pop_char();
  pop_char();
  // Answering kEnd makes pop_item give null. At the top level parse then returns what came before
  // the comment, while an element around it counts as not closed.
  return TakeUpTo(u"-->") ? kEnd : error("comment syntex error.");
}

int HtmlReader::pop_symbol() {
  // The name isn't checked here: all that stands before the next semicolon becomes the symbol, and
  // without a semicolon the whole text fails.
  return TakeUpTo(u";") ? kSymbol : error(kSyntaxError);
}

int HtmlReader::pop_content() {
  // Starts with the character that next_token has already taken, so the run is never empty. Blanks
  // are dropped only from the characters after it: "a b" gives "ab".
  std::u16string run(1, mCurrent);
  while (!IsAtEnd() && mContent[mPos] != '<' && mContent[mPos] != '&') {
    const char16_t c = pop_char();
    if (c != '\r' && c != '\n' && c != '\t' && c != ' ') run += c;
  }
  mLexText = FromUtf16(run);
  return kContent;
}

int HtmlReader::next_tag_token() {
  if (IsAtEnd()) return kEnd;
  while (IsSpacing(pop_char())) {
    // The end right after a token is kEnd, but blanks with nothing behind them are an error.
    if (IsAtEnd()) return error(kSyntaxError);
  }
  if (mCurrent == '"') return pop_string();
  // The character code serves as the token; these three are all above the values of Token.
  if (mCurrent == '/' || mCurrent == '=' || mCurrent == '>') return mCurrent;
  return IsLetter(mCurrent) || mCurrent == '_' ? tag_ident() : error(kSyntaxError);
}

int HtmlReader::pop_string() {
  // The value is kept as it stands, with entities in it unresolved.
  return TakeUpTo(u"\"") ? kString : error("syntex error, string not close.");
}

int HtmlReader::tag_ident() {
  const auto belongs = [](char16_t c) { return IsLetter(c) || c == '_' || (c >= '0' && c <= '9'); };
  std::u16string name(1, mCurrent);
  while (!IsAtEnd() && belongs(mContent[mPos])) name += pop_char();
  mLexText = FromUtf16(name);
  return kIdentifier;
}

// Takes what comes before `end` as the token's text, and passes `end`.
bool HtmlReader::TakeUpTo(std::u16string_view end) {
  const size_t at = mContent.find(end, mPos);
  // Nothing has moved yet, so an error message names the place reached before the search.
  if (at == mContent.npos) return false;
  mLexText = FromUtf16(std::u16string_view(mContent).substr(mPos, at - mPos));
  mLinePos += static_cast<int>(at + end.size() - mPos);
  mPos = at + end.size();
  return true;
}

char16_t HtmlReader::pop_char() {
  if (IsAtEnd()) return mCurrent = 0;
  mCurrent = mContent[mPos++];
  if (mCurrent == '\n') {
    ++mLineNo;
    // The increment below makes this 1, the first place of the next line. The place is that of the
    // next unread character: after a line break and a four-character br tag it is (2,5).
    mLinePos = 0;
  }
  ++mLinePos;
  return mCurrent;
}

void HtmlReader::unpop() {
  // Steps back in the text alone; mCurrent and the place for messages stay as they are.
  if (mPos > 0) --mPos;
}

// Always answers kError, so that a step can return the call itself. It doesn't stop the reading;
// that is up to the callers.
int HtmlReader::error(const std::string& msg) {
  fmt::print("{0} ({1},{2}) error: {3}\n", mFilePath, mLineNo, mLinePos, msg);
  hasFailed_ = true;
  return kError;
}

namespace {
const auto kHtmlReader = Register<HtmlReader>()
                             .Field<&HtmlReader::mFilePath>()
                             .Field<&HtmlReader::mLineNo>()
                             .Field<&HtmlReader::mLinePos>()
                             .Field<&HtmlReader::mLexText>()
                             .Method<&HtmlReader::parse>()
                             .Method<&HtmlReader::pop_item>()
                             .Method<&HtmlReader::pop_tag>()
                             .Method<&HtmlReader::next_token>()
                             .Method<&HtmlReader::pop_comment>()
                             .Method<&HtmlReader::pop_symbol>()
                             .Method<&HtmlReader::pop_content>()
                             .Method<&HtmlReader::next_tag_token>()
                             .Method<&HtmlReader::pop_string>()
                             .Method<&HtmlReader::tag_ident>()
                             .Method<&HtmlReader::pop_char>()
                             .Method<&HtmlReader::unpop>()
                             .Method<&HtmlReader::error>();
}  // namespace

}  // namespace Druv::Script
