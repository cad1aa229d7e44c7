#pragma once

#include <exception>
#include <string>
#include <string_view>

#include "engine/base/event.h"
#include "engine/base/format.h"

namespace scenix {

class Object;

enum class LogLevel { Log, Warning, Error, Exception, Assert };

// The name that log files carry: "Log", "Warning", "Error", "Exception" or "Assert".
std::string_view ToText(LogLevel level) noexcept;

// One line of the log as its listeners get it. `stack` is empty but for errors and exceptions.
struct LogLine {
  LogLevel level;
  std::string_view text;
  std::string_view stack;
};

// The engine's log. Every call may come from any thread, never throws and never waits for a disk.
// Lines go to the terminal and to the listeners, which run on the thread that logged. What a
// listener logs itself goes to the terminal only.
//
//   Log::Warning("pool {0} holds {1} objects", name, count);
//
// A text without further arguments is taken as it stands, braces included.
class Log {
 public:
  template <class... A>
  static void Info(std::string_view text, const A&... arguments) {
    Write(LogLevel::Log, text, arguments...);
  }
  template <class... A>
  static void Warning(std::string_view text, const A&... arguments) {
    Write(LogLevel::Warning, text, arguments...);
  }
  template <class... A>
  static void Error(std::string_view text, const A&... arguments) {
    Write(LogLevel::Error, text, arguments...);
  }
  // A failure that a callback boundary caught. `context` is the object it concerns, or null.
  static void Exception(const std::exception& error, const Object* context = nullptr);

  static void WriteLine(LogLevel level, std::string_view text, std::string_view stack = {},
                        const Object* context = nullptr);

  static Event<const LogLine&>& Listeners();

  // Whether lines are also printed to the terminal. On at start.
  static void SetTerminal(bool on);

 private:
  template <class... A>
  static void Write(LogLevel level, std::string_view text, const A&... arguments) {
    if constexpr (sizeof...(A) == 0) {
      WriteLine(level, text);
    } else {
      WriteLine(level, Format(text, arguments...));
    }
  }
};

}  // namespace scenix
