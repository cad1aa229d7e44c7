/*
 * Builds the tagged lines of scripts and measures named spans of time, and hands both to the
 * engine's log. They reach the log file only through the listener, like other engine lines.
 */
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

#include <fmt/core.h>

#include "core/logging/log_debug.h"
#include "engine/frame/time.h"

namespace Druv::Base {

namespace {

// Without a tag the line has no time: "LogDebug text". With the tag "Net" it becomes "Net", the
// time and ":text"; an empty tag still counts as one.
std::string WithTag(std::string_view message, const std::optional<std::string>& tag) {
  if (!tag) return fmt::format("LogDebug {}", message);
  return fmt::format("{} {} :{}", *tag, scenix::Time::LocalTimeText(LogDebug::kTimePicture),
                     message);
}

struct Stopwatch {
  uint64_t started = 0;
  uint64_t elapsed = 0;
  bool running = false;
};

}  // namespace

void LogDebug::LogError(std::string_view message, const std::optional<std::string>& tag) {
  scenix::Log::Error(WithTag(message, tag));
}

void LogDebug::LogWarning(std::string_view message, const std::optional<std::string>& tag) {
  scenix::Log::Warning(WithTag(message, tag));
}

void LogDebug::StopwatchTime(const std::string& key, bool start) {
  static std::unordered_map<std::string, Stopwatch> watchDic;
  const uint64_t now = scenix::Time::SteadyMilliseconds();
  if (start) {
    watchDic[key] = {.started = now, .running = true};
    return;
  }
  const auto found = watchDic.find(key);
  if (found == watchDic.end()) {
    scenix::Log::Error("No key exists; key: " + key);
    return;
  }
  Stopwatch& watch = found->second;
  // Only the first stop measures. Started at 1000 and stopped at 1250 it logs 250, and a further
  // stop at 1900 logs 250 again.
  if (std::exchange(watch.running, false)) watch.elapsed = now - watch.started;
  scenix::Log::Info(fmt::format("{}: {}", key, watch.elapsed));
}

}  // namespace Druv::Base
