#include "engine/base/log.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdint>
#include <cstdio>
#include <exception>
#include <iterator>
#include <utility>

#include <dlfcn.h>
#include <execinfo.h>
#include <fmt/core.h>
#include <link.h>

#include "engine/base/error.h"
#include "engine/object/object.h"

namespace scenix {

namespace {

std::atomic<bool> terminal{true};
thread_local bool inside_listener = false;

// The failure whose trace this thread has logged last. The log is used after the thread's own
// objects have ended, too.
thread_local bool has_told_ended = false;
struct Told {
  ~Told() { has_told_ended = true; }
  std::exception_ptr failure;
};
thread_local Told told;

// The trace of the failure that the caller is handling, for the first line that tells of it: many
// log its text alone, among words of their own.
std::string_view TakeTrace(std::string_view text) {
  const std::exception_ptr handled = std::current_exception();
  if (handled == nullptr || has_told_ended || handled == told.failure) return {};
  try {
    std::rethrow_exception(handled);
  } catch (const Error& error) {
    if (error.Trace().empty() || text.find(error.what()) == text.npos) return {};
    told.failure = handled;
    return error.Trace();
  } catch (...) {
    return {};
  }
}

}  // namespace

// From the caller of the log on. Looking up names here would take longer than everything else that
// an error does.
std::string CallStack() {
  constexpr int kOwnFrames = 2;
  void* addresses[24];
  const int count = backtrace(addresses, 24);
  std::string text;
  for (int i = kOwnFrames; i < count; ++i) {
    dl_find_object found;
    if (_dl_find_object(addresses[i], &found) != 0) continue;
    std::string_view file = found.dlfo_link_map->l_name;
    if (file.empty()) file = program_invocation_name;
    file.remove_prefix(file.find_last_of('/') + 1);
    const auto offset = reinterpret_cast<uintptr_t>(addresses[i]) - found.dlfo_link_map->l_addr;
    fmt::format_to(std::back_inserter(text), "{}+{:#x}\n", file, offset);
  }
  return text;
}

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

void LogListeners::Publish(List list) {
  if (list.empty()) {
    current_ = nullptr;
    return;
  }
  // Listeners that come and go, as at every restart, don't add up.
  auto same = std::ranges::find_if(published_, [&](const auto& old) { return *old == list; });
  if (same == published_.end()) {
    same = published_.insert(same, std::make_unique<const List>(std::move(list)));
  }
  current_ = same->get();
}

void LogListeners::Add(Listener listener) {
  if (!listener) return;
  std::lock_guard lock(mutex_);
  List next = current_ == nullptr ? List() : *current_;
  next.push_back(std::move(listener));
  Publish(std::move(next));
}

bool LogListeners::Remove(const Listener& listener) {
  std::lock_guard lock(mutex_);
  if (current_ == nullptr) return false;
  List next = *current_;
  const auto found = std::find(next.rbegin(), next.rend(), listener);
  if (found == next.rend()) return false;
  next.erase(std::prev(found.base()));
  Publish(std::move(next));
  return true;
}

LogListeners& Log::Listeners() {
  static auto* listeners = new LogListeners;  // outlives every thread that may log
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
  const std::string_view trace = TakeTrace(text);
  if (stack.empty()) stack = trace;
  if (terminal.load(std::memory_order_relaxed)) {
    // One call, so that lines of several threads don't mix.
    const std::string_view below = text.find(stack) == text.npos ? stack : std::string_view();
    const bool endsLine = below.empty() || below.ends_with('\n');
    const std::string line =
        fmt::format("{}: {}\n{}{}", ToText(level), text, below, endsLine ? "" : "\n");
    std::fwrite(line.data(), 1, line.size(), stderr);
  }
  const LogListeners::List* listeners = Listeners().current_.load(std::memory_order_acquire);
  if (listeners == nullptr || inside_listener) return;
  std::string own;
  if (stack.empty() && level >= LogLevel::Error) stack = own = CallStack();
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
