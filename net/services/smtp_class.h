#pragma once

#include <string>
#include <vector>

#include "net/texts.h"

namespace Druv::Script {

class SmtpClass {
 public:
  // The login at a mail server, the same for every kind of authentication.
  struct NetworkCredentialHost {
    std::string account;
    std::string pwd;
    std::string dom;
  };

  // Sends a plain-text mail and blocks until the server has taken it. `AttachFile` gives the path
  // of a text file for each attachment's name. False without recipients, and, with a log line, when
  // a file can't be read or the mail isn't taken. Throws Error for an address that is none.
  static bool SendMail(const std::string& mailSvr, const std::string& addr,
                       const std::string& account, const std::string& pwd,
                       const std::vector<std::string>& ReciveAddrList, const std::string& Subject,
                       const std::string& Content, const TextMap& AttachFile);
};

}  // namespace Druv::Script
