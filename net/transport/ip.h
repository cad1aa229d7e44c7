#pragma once

#include <string>

#include "net/texts.h"

namespace Druv::Base {

// Any thread.
class IP {
 public:
  // Whether four numbers of up to three digits stand anywhere in it, with dots between them.
  static bool IsIPAdress(const std::string& str);
  // Blocks for a look-up. The host's last address when that is IPv6, else the name; nothing for an
  // empty name and on a device without IPv6.
  static MaybeText GetIPV6Adress(const std::string& hostName);

  // Where scripts can put in addresses for IPv6-only networks; as they stand they change nothing.
  static std::string GetIpV6(const std::string& hostOrHostName);
  static std::string Url2IPv6(const std::string& url);
};

}  // namespace Druv::Base
