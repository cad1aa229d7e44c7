/*
 * Decodes through a code page, which is created for names other than utf-8.
 */
#include "luahost/datacenter/string_encoding.h"

#include <algorithm>

#include "engine/base/text.h"

namespace basetools {

StringEncoding::StringEncoding(std::string_view name) {
  if (scenix::ToLower(name) != "utf-8") codePage_.emplace(name);
}

std::string StringEncoding::Decode(std::string_view bytes) const {
  const auto isAscii = [](char byte) { return static_cast<unsigned char>(byte) < 0x80; };
  // ASCII bytes are returned as they are, without a conversion.
  if (!codePage_ || std::all_of(bytes.begin(), bytes.end(), isAscii)) return std::string(bytes);
  return codePage_->Decode(bytes);
}

}  // namespace basetools
