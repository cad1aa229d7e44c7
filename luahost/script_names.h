#pragma once

#include <algorithm>
#include <string>
#include <string_view>

namespace Druv::Script {

inline constexpr std::string_view kByteCodeEnd = "_luaBytes";
inline constexpr std::string_view kProtocolEnd = "_pb_bin";

// Byte code for 32-bit processes, beside the plain script.
inline bool IsBytesFile(std::string_view name) {
  return name.ends_with(kByteCodeEnd);
}

inline std::string RemoveLuaBytesShortPostfix(const std::string& name) {
  return name.substr(0, name.size() - kByteCodeEnd.size());
}
// "item_pb_bin" is the set "item_pb".
inline std::string RemoveBinaryPBPostFix(const std::string& name) {
  return name.substr(0, name.size() - std::min<size_t>(name.size(), 4));
}

// The preference that holds the checksum of a pack in the pack folder.
inline std::string CheckSumKey(const std::string& pack) {
  return "vfs_crc_" + pack;
}

}  // namespace Druv::Script
