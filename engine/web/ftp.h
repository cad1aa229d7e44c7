#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "engine/base/bytes.h"

namespace scenix {

struct FtpTarget {
  std::string url;  // "ftp://host:port/folder/name", also ftps
  std::string user = {};
  std::string password = {};
  bool direct = false;  // past any proxy that the system names
};

// Sends `content` to be the file at the target and gives the server's last reply, such as "226
// Transfer complete." Blocks, for as long as there is progress. Throws Error, which names the
// server but no account.
std::string StoreByFtp(const FtpTarget& target, std::span<const uint8_t> content);

// The same for a file that is there.
Bytes FetchByFtp(const FtpTarget& source);

}  // namespace scenix
