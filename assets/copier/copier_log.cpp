/*
 * Sends each message two ways that don't depend on each other: to the engine's log if the switches
 * allow it, and into a bounded queue in memory if CacheEnabled is set. The queue and its limit
 * share one lock, while the switches are separate atomics. Queries copy the queue under the lock
 * and then filter, cut or print the copy. The tables at the end make the class and its entries
 * known to scripts.
 */
#include "assets/copier/copier_log.h"

#include <algorithm>
#include <deque>
#include <mutex>
#include <utility>

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"
#include "engine/object/enum_name.h"
#include "engine/object/register.h"

namespace Druv::Caching {

using Entries = CLogger::Entries;
using Level = CLogger::LogLevel;

namespace {

std::mutex s_CacheLock;  // guards the next two
// New entries go in at the back and old ones leave at the front, which gives the queries their
// order.
std::deque<LogEntry> cache;
// Not below 0, as SetMaxCacheCount sees to; 0 keeps nothing.
int32_t maxCacheCount = 1000;

// The caller holds s_CacheLock. With 1003 entries and a limit of 1000, the three oldest go.
void Trim() {
  while (std::ssize(cache) > maxCacheCount) cache.pop_front();
}

// The entry is built before the lock is taken, so other threads wait only for the push and the
// trim. Two threads may therefore push in another order than that of their timestamps, and code
// that reads the queue can't count on sorted times.
void Keep(Level level, std::string_view message, std::string stackTrace = {}) {
  if (!CLogger::CacheEnabled) return;
  LogEntry entry{scenix::Time::UtcTicks(), scenix::Time::LocalTimeText("yyyy-MM-dd HH:mm:ss.fff"),
                 level, std::string(message), std::move(stackTrace)};
  std::lock_guard lock(s_CacheLock);
  cache.push_back(std::move(entry));
  Trim();
}

// The switches decide about the engine's log alone; Keep runs in either case. An instance id of 0
// means no context, and then the object isn't looked up.
void Write(Level level, scenix::LogLevel engineLevel, std::string_view message,
           CLogger::Context context) {
  // Only the main thread may look an object up, and only it has one to give.
  if (CLogger::ShouldLog(level))
    scenix::Log::WriteLine(engineLevel, message, {},
                           context.GetInstanceId() == 0 ? nullptr : context.Get());
  Keep(level, message);
}

// Null for a value outside the enum: SetLogLevelEnabled then does nothing, and IsLogLevelEnabled
// answers false.
std::atomic<bool>* SwitchOf(Level level) {
  if (level == Level::Log) return &CLogger::LogEnabled;
  if (level == Level::Warning) return &CLogger::WarningEnabled;
  return level == Level::Error ? &CLogger::ErrorEnabled : nullptr;
}

// The global switch is on when at least one level is. After DisableAll it is off, so
// SetLogLevelEnabled(Error, true) alone doesn't bring errors back outside the editor;
// GlobalEnabled has to be set as well. The four stores are separate, so another thread may see
// some of them before the rest.
void SetSwitches(bool log, bool warning, bool error) {
  CLogger::GlobalEnabled = log || warning || error;
  CLogger::LogEnabled = log;
  CLogger::WarningEnabled = warning;
  CLogger::ErrorEnabled = error;
}

// Looks at each entry, since the times may be out of order. With 10 and 20 as the ends, entries at
// 10 and at 20 stay; a start after the end leaves nothing.
Entries Between(Entries entries, int64_t start, int64_t end) {
  std::erase_if(entries, [&](const LogEntry& entry) {
    return entry.Timestamp < start || entry.Timestamp > end;
  });
  return entries;
}

// Erases from the front what exceeds the count. Of 5 entries, a count of 2 erases 3, a count of 9
// is cut to 5 and erases none, and a negative one counts as 0 and erases all.
Entries Newest(Entries entries, int32_t count) {
  entries.erase(entries.begin(),
                entries.end() - std::clamp<ptrdiff_t>(count, 0, std::ssize(entries)));
  return entries;
}

// Each entry ends its line, the last one too, and a stack trace follows its entry on lines of its
// own. No entries give an empty text.
std::string Dump(const Entries& entries, bool includeStackTrace) {
  std::string text;
  for (const LogEntry& entry : entries) {
    text += entry.ToString() + '\n';
    if (includeStackTrace && !entry.StackTrace.empty()) text += entry.StackTrace + '\n';
  }
  return text;
}

}  // namespace

// Prints the local time taken when the entry was made; Timestamp serves the queries by time.
std::string LogEntry::ToString() const {
  return scenix::Format("[{0}] [{1}] {2}", localTime, scenix::ToUpper(scenix::EnumName(Level)),
                        Message);
}

void CLogger::Log(std::string_view message, Context context) {
  Write(Level::Log, scenix::LogLevel::Log, message, context);
}

void CLogger::LogWarning(std::string_view message, Context context) {
  Write(Level::Warning, scenix::LogLevel::Warning, message, context);
}

void CLogger::LogError(std::string_view message, Context context) {
  Write(Level::Error, scenix::LogLevel::Error, message, context);
}

// The text is put together even when the level is switched off, because the queue may still keep
// it.
void CLogger::LogFormat(std::string_view format, const scenix::ValueList& args) {
  Log(FormatValues(format, args));
}

void CLogger::LogWarningFormat(std::string_view format, const scenix::ValueList& args) {
  LogWarning(FormatValues(format, args));
}

void CLogger::LogErrorFormat(std::string_view format, const scenix::ValueList& args) {
  LogError(FormatValues(format, args));
}

// Only the engine's own Error carries a trace; another exception is logged and kept with an empty
// one.
void CLogger::LogException(const std::exception& exception, Context context) {
  const auto* traced = dynamic_cast<const scenix::Error*>(&exception);
  LogException(exception.what(), traced == nullptr ? "" : traced->Trace(), context);
}

// Doesn't go through Write, as the trace has to reach both the engine's log and the queue. The
// entry counts as an error in queries and statistics.
void CLogger::LogException(const std::string& message, const std::string& stackTrace,
                           Context context) {
  if (ShouldLog(Level::Error)) {
    scenix::Log::Exception(scenix::Error(message, stackTrace),
                           context.GetInstanceId() == 0 ? nullptr : context.Get());
  }
  Keep(Level::Error, message, stackTrace);
}

void CLogger::EnableAll() {
  SetSwitches(true, true, true);
}

void CLogger::DisableAll() {
  SetSwitches(false, false, false);
}

void CLogger::EnableErrorOnly() {
  SetSwitches(false, false, true);
}

void CLogger::EnableWarningAndError() {
  SetSwitches(false, true, true);
}

void CLogger::SetLogLevelEnabled(LogLevel level, bool enabled) {
  if (std::atomic<bool>* own = SwitchOf(level)) *own = enabled;
}

bool CLogger::IsLogLevelEnabled(LogLevel level) {
  const std::atomic<bool>* own = SwitchOf(level);
  return own != nullptr && *own;
}

// In the editor, ForceEnableInEditor outranks the other switches, so lines appear there even after
// DisableAll. Elsewhere the global switch and the level's own must both be on.
bool CLogger::ShouldLog(LogLevel level) {
  if (ForceEnableInEditor && scenix::Device::Profile().isEditor) return true;
  return GlobalEnabled && IsLogLevelEnabled(level);
}

int32_t CLogger::GetMaxCacheCount() {
  std::lock_guard lock(s_CacheLock);
  return maxCacheCount;
}

// A lower limit drops the oldest entries at once, not with the next message. A count of -5 becomes
// 0, which empties the queue and lets each new entry go as soon as it is pushed.
void CLogger::SetMaxCacheCount(int32_t count) {
  std::lock_guard lock(s_CacheLock);
  maxCacheCount = std::max(count, 0);
  Trim();
}

int32_t CLogger::GetCacheCount() {
  std::lock_guard lock(s_CacheLock);
  return static_cast<int32_t>(cache.size());
}

void CLogger::ClearCache() {
  std::lock_guard lock(s_CacheLock);
  cache.clear();
}

// The copy lets callers filter without the lock, and log meanwhile.
Entries CLogger::GetLogs() {
  std::lock_guard lock(s_CacheLock);
  return {cache.begin(), cache.end()};
}

Entries CLogger::GetLogs(LogLevel level) {
  Entries entries = GetLogs();
  std::erase_if(entries, [&](const LogEntry& entry) { return entry.Level != level; });
  return entries;
}

Entries CLogger::GetLogs(int64_t startTime, int64_t endTime) {
  return Between(GetLogs(), startTime, endTime);
}

Entries CLogger::GetLogs(LogLevel level, int64_t startTime, int64_t endTime) {
  return Between(GetLogs(level), startTime, endTime);
}

Entries CLogger::GetRecentLogs(int32_t count) {
  return Newest(GetLogs(), count);
}

// The level is sorted out first: a count of 2 for errors gives the last two errors, however many
// other lines came after them.
Entries CLogger::GetRecentLogs(LogLevel level, int32_t count) {
  return Newest(GetLogs(level), count);
}

std::string CLogger::GetAllLogsAsString(bool includeStackTrace) {
  return Dump(GetLogs(), includeStackTrace);
}

std::string CLogger::GetLogsAsString(LogLevel level, bool includeStackTrace) {
  return Dump(GetLogs(level), includeStackTrace);
}

std::string CLogger::GetAllErrorLogsAsString(bool includeStackTrace) {
  return GetLogsAsString(Level::Error, includeStackTrace);
}

// One lock spans the four counts, so they describe the same moment. GetCacheCount takes that lock
// itself and can't be called in here.
void CLogger::GetLogStatistics(int32_t& totalCount, int32_t& logCount, int32_t& warningCount,
                               int32_t& errorCount) {
  std::lock_guard lock(s_CacheLock);
  const auto count = [](Level level) {
    return static_cast<int32_t>(std::ranges::count(cache, level, &LogEntry::Level));
  };
  totalCount = static_cast<int32_t>(cache.size());
  logCount = count(Level::Log);
  warningCount = count(Level::Warning);
  errorCount = count(Level::Error);
}

namespace {

using scenix::Overload;

// Makes a plain getter, and below a setter, for the switch whose address is the template argument,
// because Property takes functions and not atomics.
template <std::atomic<bool>* kSwitch>
bool Get() {
  return *kSwitch;
}
template <std::atomic<bool>* kSwitch>
void Set(bool on) {
  *kSwitch = on;
}

// The registrations run as these constants are initialised, from top to bottom, so the enum comes
// before the two classes that use it.
const bool kLevels = scenix::RegisterEnum<Level, Level::Log, Level::Warning, Level::Error>();

// The local time is no field here; scripts get it as part of ToString.
const auto kEntry = scenix::Register<LogEntry>()
                        .AnyThread()
                        .Field<&LogEntry::Timestamp>()
                        .Field<&LogEntry::Level>()
                        .Field<&LogEntry::Message>()
                        .Field<&LogEntry::StackTrace>()
                        .Method<&LogEntry::ToString>();

// Overload names one signature where several functions share a name. Of the two forms of
// LogException, scripts get the one that takes texts.
const auto kLogger =
    scenix::Register<CLogger>()
        .AnyThread()
        .Property<&Get<&CLogger::GlobalEnabled>, &Set<&CLogger::GlobalEnabled>>("GlobalEnabled")
        .Property<&Get<&CLogger::LogEnabled>, &Set<&CLogger::LogEnabled>>("LogEnabled")
        .Property<&Get<&CLogger::WarningEnabled>, &Set<&CLogger::WarningEnabled>>("WarningEnabled")
        .Property<&Get<&CLogger::ErrorEnabled>, &Set<&CLogger::ErrorEnabled>>("ErrorEnabled")
        .Property<&Get<&CLogger::ForceEnableInEditor>, &Set<&CLogger::ForceEnableInEditor>>(
            "ForceEnableInEditor")
        .Property<&Get<&CLogger::CacheEnabled>, &Set<&CLogger::CacheEnabled>>("CacheEnabled")
        .Property<&CLogger::GetMaxCacheCount, &CLogger::SetMaxCacheCount>("MaxCacheCount")
        .Property<&CLogger::GetCacheCount>("CacheCount")
        .Method<&CLogger::Log>(scenix::Value())
        .Method<&CLogger::LogWarning>(scenix::Value())
        .Method<&CLogger::LogError>(scenix::Value())
        .Method<Overload<Entries()>(&CLogger::GetLogs)>()
        .Method<Overload<Entries(Level)>(&CLogger::GetLogs)>()
        .Method<Overload<Entries(int64_t, int64_t)>(&CLogger::GetLogs)>()
        .Method<Overload<Entries(Level, int64_t, int64_t)>(&CLogger::GetLogs)>()
        .Method<Overload<Entries(int32_t)>(&CLogger::GetRecentLogs)>()
        .Method<Overload<Entries(Level, int32_t)>(&CLogger::GetRecentLogs)>()
        .Method<&CLogger::LogFormat>()
        .Method<&CLogger::LogWarningFormat>()
        .Method<&CLogger::LogErrorFormat>()
        .Method<Overload<void(const std::string&, const std::string&, CLogger::Context)>(
            &CLogger::LogException)>(std::string(), scenix::Value())
        .Method<&CLogger::EnableAll>()
        .Method<&CLogger::DisableAll>()
        .Method<&CLogger::EnableErrorOnly>()
        .Method<&CLogger::EnableWarningAndError>()
        .Method<&CLogger::SetLogLevelEnabled>()
        .Method<&CLogger::IsLogLevelEnabled>()
        .Method<&CLogger::ShouldLog>()
        .Method<&CLogger::ClearCache>()
        .Method<&CLogger::GetAllLogsAsString>()
        .Method<&CLogger::GetLogsAsString>()
        .Method<&CLogger::GetAllErrorLogsAsString>()
        .Method<&CLogger::GetLogStatistics>();

}  // namespace

}  // namespace Druv::Caching
