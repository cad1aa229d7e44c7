#pragma once

#include <string>
#include <utility>
#include <vector>

namespace scenix {

// "Ann <ann@example.com>" or the bare address.
class MailAddress {
 public:
  explicit MailAddress(const std::string& text);  // throws Error for what is none

  const std::string& GetMailbox() const noexcept { return mailbox_; }
  std::string ToHeader() const;

 private:
  std::string name_;
  std::string mailbox_;
};

// All texts are plain UTF-8.
struct Mail {
  MailAddress from;
  std::vector<MailAddress> to = {};
  std::string subject = {};
  std::string body = {};
  std::vector<std::pair<std::string, std::string>> attachments = {};  // name and text
};

struct MailServer {
  std::string host;  // port 25, unless it says "host:port"
  std::string user = {};
  std::string password = {};
};

// Blocks until the server has taken the mail. Goes over to TLS before the login when the server
// offers it, and then checks its certificate (authorities.h). Any thread. Throws Error.
void SendBySmtp(const MailServer& server, const Mail& mail);

}  // namespace scenix
