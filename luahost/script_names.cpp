#include "luahost/script_names.h"

#include <algorithm>

namespace Druv::Script {

bool IsBytesFile(std::string_view name) {
  return name.ends_with(kByteCodeEnd);
}

std::string RemoveLuaBytesShortPostfix(const std::string& name) {
  return name.substr(0, name.size() - kByteCodeEnd.size());
}

std::string RemoveBinaryPBPostFix(const std::string& name) {
  return name.substr(0, name.size() - std::min<size_t>(name.size(), 4));
}

}  // namespace Druv::Script
