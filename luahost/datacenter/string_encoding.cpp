#include "luahost/datacenter/string_encoding.h"

#include <algorithm>
#include <cerrno>
#include <cstddef>

#include <iconv.h>

#include "engine/base/error.h"
#include "engine/base/text.h"

namespace basetools {

StringEncoding::StringEncoding(std::string_view name) {
  std::string known = scenix::ToLower(name);
  if (known == "utf-8") return;
  if (known == "gb2312") known = "gbk";  // what writers of documents mean by it
  const iconv_t converter = iconv_open("utf-8", known.c_str());
  if (converter == reinterpret_cast<iconv_t>(-1)) {
    throw scenix::Error("unknown text encoding \"" + std::string(name) + '"');
  }
  converter_ = std::shared_ptr<void>(converter, &iconv_close);
}

std::string StringEncoding::Decode(std::string_view bytes) const {
  const auto isAscii = [](char byte) { return static_cast<unsigned char>(byte) < 0x80; };
  if (converter_ == nullptr || std::all_of(bytes.begin(), bytes.end(), isAscii)) {
    return std::string(bytes);
  }
  std::string text;
  char* from = const_cast<char*>(bytes.data());  // only read
  size_t rest = bytes.size();
  iconv(converter_.get(), nullptr, nullptr, nullptr, nullptr);
  while (rest > 0) {
    char piece[512];
    char* to = piece;
    size_t room = sizeof piece;
    const size_t status = iconv(converter_.get(), &from, &rest, &to, &room);
    text.append(piece, to);
    if (status != static_cast<size_t>(-1) || errno == E2BIG) continue;
    // The Euro sign is a single byte beyond the standard that everybody writes.
    text += *from == '\x80' ? "€" : "\uFFFD";
    ++from, --rest;
  }
  return text;
}

}  // namespace basetools
