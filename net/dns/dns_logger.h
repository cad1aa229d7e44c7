#pragma once

#include <atomic>
#include <cstdint>
#include <string>

namespace Kelvo::Network::DNS {

// The log of the HTTP-DNS kit: lines of the engine's log, as far as one level lets them through.
// Any thread.
class KelvoDNSLogger {
 public:
  enum class LogLevel : int32_t { None, Error, Warning, Info, Debug };

  static inline std::atomic<LogLevel> CurrentLevel = LogLevel::Info;

  static void LogError(const std::string& message);
  static void LogWarning(const std::string& message);
  static void Log(const std::string& message);
  static void LogDebug(const std::string& message);

  static void LogError(const std::string& tag, const std::string& message);
  static void LogWarning(const std::string& tag, const std::string& message);
  static void Log(const std::string& tag, const std::string& message);
};

// The first `characters` of a text, and "..." when it has more.
std::string Preview(const std::string& text, size_t characters);

}  // namespace Kelvo::Network::DNS
