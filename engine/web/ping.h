#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>

namespace scenix {

// One ICMP echo to an IPv4 or IPv6 address, sent by the constructor. The system notes when the
// answer arrives, so its time doesn't depend on when it is asked for. Main thread.
class Ping {
 public:
  static constexpr int32_t kFailed = -1;  // no address, no right to ping, or no way there

  explicit Ping(const std::string& address);
  ~Ping();
  Ping(const Ping&) = delete;
  Ping& operator=(const Ping&) = delete;

  // The round trip in milliseconds, or kFailed; nothing while no answer has come.
  std::optional<int32_t> GetTime();

  // Answers in the network's place while it is set, where there is no ICMP.
  static inline std::function<std::optional<int32_t>(const std::string& address)> standIn;

 private:
  bool Send(const std::string& address);

  int fd_ = -1;
  bool isIPv6_ = false;
  uint64_t token_ = 0;  // comes back in the answer
  std::chrono::system_clock::time_point sentAt_;
  std::optional<int32_t> time_;
};

}  // namespace scenix
