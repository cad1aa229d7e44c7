/*
 * Stamps notes with the milliseconds since the clock was first asked, and either logs them at once
 * or collects them as steps. Whichever function asks first sets the zero for all the others. Log
 * and Reset move the mark from which the next step is measured, and PrintAll joins the collected
 * steps into one line of the log. The switch bPrintT rules the three message functions but not the
 * steps.
 */
#include "core/logging/log_help_base.h"

#include <atomic>
#include <utility>

#include <fmt/core.h>

#include "core/logging/log_debug.h"
#include "core/logging/string_ex.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

using Druv::Base::LogDebug;
using scenix::Time;

namespace global {

namespace {

// At 1530 ms the message "ready" becomes "1530-ready"; an empty value is written as "null".
std::string WithMilliseconds(const scenix::Value& message) {
  return fmt::format("{}-{}", LogHelpBase::mTimeSinceStartMiliSecond(),
                     message.IsNone() ? "null" : ToText(message));
}

float Seconds(int64_t milliseconds) {
  return static_cast<float>(milliseconds) / 1000;
}

}  // namespace

const scenix::SharedRef<LogHelpBase>& LogHelpBase::Instance() {
  static const auto* instance = new scenix::SharedRef(std::make_shared<LogHelpBase>());
  return *instance;
}

int64_t LogHelpBase::mTimeSinceStartMiliSecond() {
  constexpr int64_t kUnset = -1;
  static std::atomic<int64_t> startTick = kUnset;
  const auto now = static_cast<int64_t>(Time::SteadyMilliseconds());
  int64_t start = kUnset;
  // Of several first callers one swaps its tick in and logs the start. For the others the exchange
  // fails and loads the stored tick into `start`, which the subtraction below needs: 5000 stored
  // and 6200 now give 1200.
  if (startTick.compare_exchange_strong(start, now)) {
    scenix::Log::Info("mStartTick:" + Time::UtcTimeText(LogDebug::kTimePicture));
    return 0;
  }
  return now - start;
}

void LogHelpBase::LogMessage(const scenix::Value& message) {
  if (bPrintT) scenix::Log::Info(WithMilliseconds(message));
}

void LogHelpBase::LogError(const scenix::Value& message) {
  if (bPrintT) scenix::Log::Error(WithMilliseconds(message));
}

void LogHelpBase::LogErrorFormat(const scenix::Value& message, const scenix::ValueList& ps) {
  // The stamp joins the pattern before formatting, which is harmless because digits and a hyphen
  // hold no placeholders.
  if (bPrintT) scenix::Log::Error(FormatValues(WithMilliseconds(message), ps));
}

void LogHelpBase::Log(const std::string& title) {
  // Asked before the lock is taken, since the first call logs a line and that shouldn't happen
  // under lock_.
  const int64_t now = mTimeSinceStartMiliSecond();
  const std::string time = Time::UtcTimeText(LogDebug::kTimePicture);
  std::lock_guard lock(lock_);
  // With the last step at 2000 and now at 3500, the interval is 1.5 and the time since start 3.5
  // seconds.
  std::string line = scenix::Format("LogHelp:{3}==now:{0} lastItvl:{1} since_start:{2}", time,
                                    Seconds(now - last_), Seconds(now), title);
  if (cache_.size() > kFull) cache_.pop_front();
  cache_.push_back(std::move(line));
  last_ = now;
}

void LogHelpBase::Reset() {
  const int64_t now = mTimeSinceStartMiliSecond();
  std::lock_guard lock(lock_);
  last_ = now;
}

void LogHelpBase::ForgetSteps() {
  std::lock_guard lock(lock_);
  cache_.clear();
}

void LogHelpBase::PrintAll() {
  std::string lines;
  {
    // Held only while the lines are joined; the logging below runs without it, so other threads
    // can add steps meanwhile.
    std::lock_guard lock(lock_);
    for (auto line = cache_.rbegin(); line != cache_.rend(); ++line) {
      if (!lines.empty()) lines += '\n';
      lines += *line;
    }
  }
  scenix::Log::Warning(lines);
}

namespace {

// AnyThread names only the three static message functions. ForgetSteps has no entry and is for C++
// callers.
const auto kLogHelpBase =
    scenix::Register<LogHelpBase>()
        .Property<&LogHelpBase::Instance>("Instance")
        .Property<&LogHelpBase::mTimeSinceStartMiliSecond>()
        .Property<&scenix::Device::GetClipboard, &scenix::Device::SetClipboard>("clipboard")
        .Property<+[] { return LogHelpBase::bPrintT.load(); },
                  +[](bool on) { LogHelpBase::bPrintT = on; }>("bPrintT")
        .Method<&LogHelpBase::LogMessage>()
        .Method<&LogHelpBase::LogError>()
        .Method<&LogHelpBase::LogErrorFormat>()
        .Method<&LogHelpBase::Log>()
        .Method<&LogHelpBase::Reset>()
        .Method<&LogHelpBase::PrintAll>()
        .AnyThread({"LogMessage", "LogError", "LogErrorFormat"});

}  // namespace

}  // namespace global
