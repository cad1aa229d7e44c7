#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "core/util/code_page.h"

namespace basetools {

enum EN_STRING_ENCODING : uint32_t {
  enStringEncoding_gbk = 0,
  enStringEncoding_utf8 = 1,
  enStringEncoding_max = 2,
};

// Turns bytes of one encoding into the client's UTF-8 texts. Bytes that mean nothing in the
// encoding become U+FFFD; those of UTF-8 are taken as they are. One thread at a time.
class StringEncoding {
 public:
  // By the name that documents declare: "utf-8", "gbk", "iso-8859-1", in any letter case. Throws
  // Error for one that the platform doesn't know.
  explicit StringEncoding(std::string_view name);

  std::string Decode(std::string_view bytes) const;

 private:
  std::optional<Druv::Common::CodePage> codePage_;  // none for UTF-8
};

}  // namespace basetools
