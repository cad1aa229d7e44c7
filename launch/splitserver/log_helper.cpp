/*
 * Stamps log lines with a time and either writes them at once or keeps them for one later block.
 * LogWarning and LogError go out directly through Line; CacheLog and CacheError end in CacheMsg,
 * where a mutex guards the lines and the time of the last one. PrintCacheMsg empties the cache.
 * The second half binds these functions for scripts, which pass a list of values in place of
 * template arguments.
 */
#include "launch/splitserver/log_helper.h"

#include <deque>
#include <mutex>

#include "engine/base/log.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace Druv::Res {

namespace {

// Atomic because workers read it in IsOutputLog while SetLogLevel may change it. At 5, the levels
// from 0 to 4 all pass.
std::atomic<int32_t> currentLevel = 5;

struct Cache {
  std::mutex mutex;  // guards what follows
  std::deque<std::string> lines;
  int64_t lastTime = -1;  // of the last line
};

Cache& TheCache() {
  static auto& cache = *new Cache;  // workers may still write while the process ends
  return cache;
}

std::string Line(std::string_view msg) {
  return scenix::Format("{0}, msg:{1}, time: {2}ms", SplitLog::LogTag, msg,
                        SplitLog::timeSinceStartMilliSecond());
}

}  // namespace

void SplitServerLogHelper::SetLogLevel(int32_t logLevel) {
  currentLevel = logLevel;
}

bool SplitServerLogHelper::IsOutputLog(int32_t level) {
  return currentLevel >= level;
}

void SplitServerLogHelper::LogWarning(std::string_view msg) {
  scenix::Log::Warning(Line(msg));
}

void SplitServerLogHelper::LogWarning(int32_t level, std::string_view msg) {
  if (IsOutputLog(level)) LogWarning(msg);
}

void SplitServerLogHelper::CacheLog(int32_t level, std::string_view msg) {
  if (IsOutputLog(level)) CacheMsg(msg, "Log");
}

void SplitServerLogHelper::LogError(std::string_view msg) {
  scenix::Log::Error(Line(msg));
}

// No level is asked, so errors are kept even when the log is turned down.
void SplitServerLogHelper::CacheError(std::string_view msg) {
  CacheMsg(msg, "Error");
}

void SplitServerLogHelper::CacheMsg(std::string_view msg, std::string_view tag) {
  // Comes before the lock, because InitLastTime takes the same mutex, which a thread can't lock
  // twice.
  InitLastTime();
  Cache& cache = TheCache();
  std::lock_guard lock(cache.mutex);
  // Taken under the lock, so that times don't fall from line to line: 1200 and then 1250 give an
  // interval of 50. At the limit the oldest lines go first; with a limit of 0 the newest still
  // stays.
  const int64_t now = timeSinceStartMilliSecond();
  while (!cache.lines.empty() && std::ssize(cache.lines) >= CacheMaxCount) cache.lines.pop_front();
  cache.lines.push_back(scenix::Format("{0}, msg:{1}, curTime:{2}ms, intervalTime:{3}ms", tag, msg,
                                       now, now - cache.lastTime));
  cache.lastTime = now;
}

void SplitServerLogHelper::InitLastTime() {
  std::lock_guard lock(TheCache().mutex);
  // -1 stands for no line yet. Without this step the first interval would be counted from -1.
  if (TheCache().lastTime == -1) TheCache().lastTime = timeSinceStartMilliSecond();
}

void SplitServerLogHelper::PrintCacheMsg() {
  std::deque<std::string> lines;
  {
    std::lock_guard lock(TheCache().mutex);
    // Swapped out under the lock and printed after it, so workers don't wait for the log.
    lines.swap(TheCache().lines);
  }
  if (lines.empty()) return;
  std::string block = LogTag;
  for (const std::string& line : lines) block.append("\n").append(line);
  scenix::Log::Warning(block);
}

int64_t SplitServerLogHelper::timeSinceStartMilliSecond() {
  static const uint64_t start = scenix::Time::SteadyMilliseconds();
  return static_cast<int64_t>(scenix::Time::SteadyMilliseconds() - start);
}

namespace {

using L = SplitServerLogHelper;

// Without parameters the text is taken as it is, so braces in a plain message aren't read as
// places to fill.
std::string Fill(std::string_view format, const scenix::ValueList& parameters) {
  return parameters.empty() ? std::string(format) : scenix::FormatValues(format, parameters);
}

// A message alone, or a level, a format and its parameters.
void WarnForScript(const scenix::Value& first, const std::optional<std::string>& format,
                   const scenix::ValueList& parameters) {
  // Without a format, first is the message and no level is asked. With one, Fill does its work
  // before the level is tested, unlike in the templates.
  if (!format)
    L::LogWarning(scenix::ToText(first));
  else
    L::LogWarning(static_cast<int32_t>(first.ToInt()), Fill(*format, parameters));
}

void CacheForScript(int32_t level, std::string_view format, const scenix::ValueList& parameters) {
  L::CacheLog(level, Fill(format, parameters));
}

// The casts pick the plain overloads, since the name alone also stands for the template.
constexpr auto kWarnAtLevel = static_cast<void (*)(int32_t, std::string_view)>(&L::LogWarning);
constexpr auto kCacheAtLevel = static_cast<void (*)(int32_t, std::string_view)>(&L::CacheLog);

int32_t GetCacheMaxCount() {
  return L::CacheMaxCount;
}

void SetCacheMaxCount(int32_t count) {
  L::CacheMaxCount = count;
}

const auto kLog = scenix::Register<L>()
                      .Property<&GetCacheMaxCount, &SetCacheMaxCount>("CacheMaxCount")
                      .Field<&L::LogTag>()
                      .Property<&L::timeSinceStartMilliSecond>()
                      .Method<&L::SetLogLevel>()
                      .Method<&L::IsOutputLog>()
                      .Step<kWarnAtLevel>("LogWarning")
                      .MethodNamed<&WarnForScript>("LogWarning")
                      .Step<static_cast<void (*)(std::string_view)>(&L::LogWarning)>("LogWarning")
                      .Method<&L::LogError>()
                      .Step<kCacheAtLevel>("CacheLog")
                      .MethodNamed<&CacheForScript>("CacheLog")
                      .Method<&L::CacheError>()
                      .Method<&L::CacheMsg>()
                      .Method<&L::PrintCacheMsg>()
                      .Method<&L::InitLastTime>();

}  // namespace

}  // namespace Druv::Res
