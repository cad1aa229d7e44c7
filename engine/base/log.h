#pragma once

#include <atomic>
#include <exception>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/base/format.h"

namespace scenix {

class Object;

enum class LogLevel { Log, Warning, Error, Exception, Assert };

// The name that log files carry: "Log", "Warning", "Error", "Exception" or "Assert".
std::string_view ToText(LogLevel level) noexcept;

// Where the calling thread is, one address a line; symbols are looked up by whoever reads it.
std::string CallStack();

// One line of the log as its listeners get it. `stack` is the traceback of the script that it is
// about, or else, for errors and exceptions, one "file+offset" a line, which addr2line turns into
// names. Other lines have none.
struct LogLine {
  LogLevel level;
  std::string_view text;
  std::string_view stack;
};

// Who gets the lines. Add and Remove are safe from any thread, also from a listener; a line that is
// on its way on another thread may still reach one just removed. Changes are rare and lines are
// not, so a list once published is never freed: threads that log walk it without a lock.
class LogListeners {
 public:
  using Listener = Delegate<void(const LogLine&)>;
  using List = std::vector<Listener>;

  void Add(Listener listener);
  bool Remove(const Listener& listener);  // the latest equal one; false when there is none

 private:
  friend class Log;
  void Publish(List list);

  std::mutex mutex_;
  std::vector<std::unique_ptr<const List>> published_;
  std::atomic<const List*> current_{nullptr};  // null when nobody listens
};

// The engine's log. Every call may come from any thread, never throws and never waits for a disk.
// Lines go to standard error and to the listeners, which run on the thread that logged. What a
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

  static LogListeners& Listeners();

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
