#pragma once

#include <string>

#include "ui/richtext/html/html_items.h"

namespace Druv::Script {

// Reads a small subset of HTML. Blanks inside a run of text are dropped, elements without content
// have to close themselves, and a comment ends the text. Errors go to the standard output.
// Characters are UTF-16 units.
class HtmlReader {
 public:
  // Beside these, "<", "/", "=" and ">" are their own tokens.
  enum Token { kError = -1, kEnd = 0, kIdentifier = 1, kString = 2, kSymbol = 4, kContent = 5 };
  static constexpr int kDeepestNesting = 200;

  virtual ~HtmlReader() = default;  // scripts replace the steps of a derived reader alone

  scenix::SharedRef<HtmlBody> parse(const std::string& body);  // null after an error

  // Its steps. Those that answer a token leave its text in `mLexText`.
  scenix::SharedRef<HtmlItem> pop_item();  // null when there is no further one
  scenix::SharedRef<HtmlTag> pop_tag();    // after its "<"
  int next_token();
  int pop_comment();
  int pop_symbol();
  int pop_content();
  int next_tag_token();
  int pop_string();
  int tag_ident();
  char16_t pop_char();  // 0 at the end
  void unpop();
  int error(const std::string& msg);

  // Control characters, blanks and other separators.
  static bool IsSpacing(char16_t character);

  std::string mFilePath = "input";  // for messages
  int mLineNo = 1;
  int mLinePos = 1;
  std::string mLexText;

 private:
  bool IsAtEnd() const { return mPos >= mContent.size(); }
  bool TakeUpTo(std::u16string_view end);
  bool ReadContent(HtmlTag& tag);

  std::u16string mContent;
  size_t mPos = 0;
  char16_t mCurrent = 0;
  int depth_ = 0;
  bool hasFailed_ = false;
};

}  // namespace Druv::Script
