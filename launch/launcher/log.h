#pragma once

#include <string_view>

namespace Launch {

// The launcher's lines in the engine's log, marked and with the local time: warnings tell its
// progress, errors its failures. Any thread.
class Log {
 public:
  static void LogWarning(std::string_view msg);
  static void LogError(std::string_view msg);
};

}  // namespace Launch
