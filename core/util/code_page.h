#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/object/shared_ref.h"

namespace Druv::Common {

// Between the client's UTF-8 and an encoding that the platform knows. One thread at a time.
class CodePage {
 public:
  // "gbk", "ascii", "iso-8859-1", "CP936", in any letter case. Throws Error for an unknown name.
  explicit CodePage(std::string_view name);

  // A byte that means nothing in the encoding becomes `unknown`.
  std::string Decode(std::string_view bytes, std::string_view unknown = "\uFFFD") const;
  // A character that the encoding lacks becomes "?".
  std::string Encode(std::string_view text) const;

 private:
  scenix::SharedRef<void> decoder_;
  scenix::SharedRef<void> encoder_;
};

}  // namespace Druv::Common
