#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Kelvo::Network::DNS {

struct DNSAnswer {
  std::string name;
  int32_t type = 0;
  int32_t TTL = 0;
  std::string data;
};

struct DNSResponse {
  int32_t Status = 0;
  std::vector<DNSAnswer> Answer;
};

// Reads a resolver's JSON by looking for the first place of each key, so that it also takes answers
// that a strict parser refuses. What it doesn't find stays empty; it never fails.
DNSResponse ParseDNSResponseManual(std::string_view text);

}  // namespace Kelvo::Network::DNS
