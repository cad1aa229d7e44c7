#include "engine/base/log.h"

#include <atomic>
#include <cstdio>

#include <execinfo.h>

#include "engine/base/error.h"
#include "engine/object/object.h"

namespace scenix {

namespace {

std::atomic<bool> terminal{true};
thread_local bool inside_listener = false;

// Where the process was, one address a line; symbols are looked up by whoever reads the log.
std::string CurrentStack() {
  void* addresses[24];
  const int count = backtrace(addresses, 24);
  std::string text;
  for (int i = 2; i < count; ++i) text += fmt::format("{}\n", addresses[i]);
  return text;
}

}  // namespace

std::string_view ToText(LogLevel level) noexcept {
  switch (level) {
    case LogLevel::Log:
      return "Log";
    case LogLevel::Warning:
      return "Warning";
    case LogLevel::Error:
      return "Error";
    case LogLevel::Exception:
      return "Exception";
    case LogLevel::Assert:
      return "Assert";
  }
  return "Log";
}

Event<const LogLine&>& Log::Listeners() {
  static auto* listeners = new Event<const LogLine&>;  // outlives every thread that may log
  return *listeners;
}

void Log::SetTerminal(bool on) {
  terminal = on;
}

void Log::Exception(const std::exception& error, const Object* context) {
  const auto* own = dynamic_cast<const scenix::Error*>(&error);
  WriteLine(LogLevel::Exception, error.what(), own == nullptr ? std::string_view() : own->Trace(),
            context);
}

void Log::WriteLine(LogLevel level, std::string_view text, std::string_view stack,
                    const Object* context) try {
  std::string named;
  if (context != nullptr && !context->GetName().empty()) {
    named = fmt::format("{} ({})", text, context->GetName());
    text = named;
  }
  if (terminal) {
    // One call, so that lines of several threads don't mix.
    const std::string line = fmt::format("{}: {}\n{}", ToText(level), text, stack);
    std::fwrite(line.data(), 1, line.size(), level == LogLevel::Log ? stdout : stderr);
  }
  auto listeners = Listeners().Listeners();
  if (!listeners || listeners->empty() || inside_listener) return;
  std::string own;
  if (stack.empty() && level >= LogLevel::Error) stack = own = CurrentStack();
  inside_listener = true;
  for (const auto& listener : *listeners) {
    try {
      listener(LogLine{level, text, stack});
    } catch (const std::exception& error) {
      std::fprintf(stderr, "log listener failed: %s\n", error.what());
    }
  }
  inside_listener = false;
} catch (const std::exception& error) {
  std::fprintf(stderr, "log line lost: %s\n", error.what());
}

}  // namespace scenix
