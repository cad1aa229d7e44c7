#include "engine/object/type_info.h"

#include "engine/object/name_of.h"

namespace scenix {

std::string detail::TypeName(std::string_view text) {
  text.remove_prefix(text.find("T = ") + 4);
  text = text.substr(0, text.find_first_of(";]"));
  if (constexpr std::string_view kGlobal = "global::"; text.starts_with(kGlobal)) {
    text.remove_prefix(kGlobal.size());
  }
  std::string name;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text.substr(i, 2) == "::") {
      name += '.';
      ++i;
    } else {
      name += text[i];
    }
  }
  return name;
}

std::string TypeInfo::GetName() const {
  return detail::TypeName(spelled);
}

}  // namespace scenix
