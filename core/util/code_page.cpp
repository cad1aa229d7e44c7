/*
 * Converts between UTF-8 and a named encoding through two iconv converters, one for each
 * direction. The constructor opens both, so a bad name fails there and not at the first
 * conversion. Decode and Encode share one loop and differ only in how much unconvertible input
 * they drop and what they put in its place.
 */
#include "core/util/code_page.h"

#include <cerrno>
#include <cstddef>

#include <iconv.h>

#include "engine/base/error.h"
#include "engine/base/text.h"

namespace Druv::Common {

namespace {

// `passOver` gets the rest where it can't be converted, and takes at least a byte off it.
template <class PassOver>
std::string Recode(iconv_t converter, std::string_view rest, const PassOver& passOver) {
  std::string result;
  // Puts the converter back in its first state; a call before may have left it in the middle of a
  // shift sequence.
  iconv(converter, nullptr, nullptr, nullptr, nullptr);
  while (!rest.empty()) {
    char piece[512];
    char* from = const_cast<char*>(rest.data());  // only read
    char* to = piece;
    size_t left = rest.size();
    size_t room = sizeof piece;
    // E2BIG only says that `piece` is full, and the next round goes on from `from`. Other errors
    // mean a bad or cut-off character, which iconv won't get past by itself.
    const bool isStuck =
        iconv(converter, &from, &left, &to, &room) == static_cast<size_t>(-1) && errno != E2BIG;
    result.append(piece, to);
    rest = {from, left};
    // Comes after the converted part is appended, so the replacement lands in its right place.
    // `rest` must get shorter here, or the loop would never end.
    if (isStuck) result += passOver(rest);
  }
  return result;
}

}  // namespace

CodePage::CodePage(std::string_view name) {
  std::string known = scenix::ToLower(name);
  if (known == "gb2312") known = "gbk";  // what writers of documents mean by it
  const auto open = [&](const char* to, const char* from) {
    // iconv_open reports failure as -1, not as null. An empty name never gets that far and is
    // refused like an unknown one.
    const iconv_t converter = known.empty() ? reinterpret_cast<iconv_t>(-1) : iconv_open(to, from);
    if (converter == reinterpret_cast<iconv_t>(-1)) {
      throw scenix::Error("unknown text encoding \"" + std::string(name) + '"');
    }
    return scenix::SharedRef<void>(converter, &iconv_close);
  };
  decoder_ = open("utf-8", known.c_str());
  encoder_ = open(known.c_str(), "utf-8");
}

std::string CodePage::Decode(std::string_view bytes, std::string_view unknown) const {
  return Recode(decoder_.get(), bytes, [&](std::string_view& rest) {
    // Only one byte goes, and the next is tried afresh: in "ascii", 'a' 0xFF 'b' becomes 'a',
    // `unknown`, 'b'.
    rest.remove_prefix(1);
    return unknown;
  });
}

std::string CodePage::Encode(std::string_view text) const {
  return Recode(encoder_.get(), text, [](std::string_view& rest) {
    // Drops the first byte and those of the form 10xxxxxx after it, so "é" (C3 A9) in "ascii"
    // gives one "?" and not two.
    do rest.remove_prefix(1);
    while (!rest.empty() && (rest[0] & 0xC0) == 0x80);  // the character's further bytes
    return "?";
  });
}

}  // namespace Druv::Common
