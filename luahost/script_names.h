#pragma once

#include <string>
#include <string_view>

namespace Druv::Script {

inline constexpr std::string_view kByteCodeEnd = "_luaBytes";
inline constexpr std::string_view kProtocolEnd = "_pb_bin";

// Byte code for 32-bit processes, beside the plain script.
bool IsBytesFile(std::string_view name);
std::string RemoveLuaBytesShortPostfix(const std::string& name);

// "item_pb_bin" is the set "item_pb".
std::string RemoveBinaryPBPostFix(const std::string& name);

// The preference that holds the checksum of a pack in the pack folder.
inline std::string CheckSumKey(const std::string& pack) {
  return "vfs_crc_" + pack;
}

}  // namespace Druv::Script
