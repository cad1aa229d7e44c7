#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/base/bytes.h"
#include "engine/base/error.h"

namespace scenix {

struct FtpTarget {
  std::string url;  // "ftp://host:port/folder/name", also ftps
  std::string user = {};
  std::string password = {};
  bool direct = false;  // past any proxy that the system names
};

// A failed exchange, with the code of the server's last reply; 0 when there was none.
class FtpError : public Error {
 public:
  FtpError(const std::string& message, long reply) : Error(message), reply_(reply) {}
  long GetReply() const noexcept { return reply_; }

 private:
  long reply_;
};

// Sends `content` to be the file at the target and gives the server's last reply, such as "226
// Transfer complete." Blocks, for as long as there is progress. Throws FtpError, which names the
// server but no account.
std::string StoreByFtp(const FtpTarget& target, std::span<const uint8_t> content);

// The same for a file that is there.
Bytes FetchByFtp(const FtpTarget& source);
int64_t MeasureByFtp(const FtpTarget& file);

// The same for a folder, whose address ends in "/": its listing as the server words it, and
// commands that run in it, such as "MKD logs". A command with a line break is refused.
enum class FtpListing { Names, Details };
std::string ListByFtp(const FtpTarget& folder, FtpListing listing);
void CommandByFtp(const FtpTarget& folder, const std::vector<std::string>& commands);

}  // namespace scenix
