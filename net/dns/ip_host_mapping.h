#pragma once

#include <mutex>
#include <string>

#include "net/texts.h"

namespace Kelvo::Network::DNS {

// Which address was used for which host, for diagnosis. Any thread.
class IpHostMappingManager {
 public:
  static IpHostMappingManager& Instance();

  void RecordMapping(const std::string& ip, const std::string& host);
  Druv::TextMap GetAllMappings() const;  // hosts by address
  void ClearAllMappings();
  void PrintAllMappings() const;

 private:
  mutable std::mutex mutex_;
  Druv::TextMap hostByIp_;
  Druv::TextMap ipByHost_;  // the latest
};

}  // namespace Kelvo::Network::DNS
