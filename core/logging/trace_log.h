#pragma once

#include <exception>
#include <string>
#include <string_view>

#include "engine/base/delegate.h"

namespace Druv::Base {

// Log lines that end in "||" and the scripts' traceback, when there is one. GameObjectPool inherits
// them, and there the scripts find them. Any thread; the traceback is that of the main thread, so
// other threads go without it.
class TraceLog {
 public:
  static std::string PrintError(std::string_view str);  // returns the line
  static void PrintWarning(std::string_view str);
  static void PrintLog(std::string_view str);

  // What an error says, and below it the script traceback that it brings.
  static std::string TextOf(const std::exception& error);

  // Gives the current traceback. The scripts' host sets it once they run.
  static inline scenix::Delegate<std::string()> PrintTraceBack;
};

}  // namespace Druv::Base
