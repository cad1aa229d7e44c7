/*
 * Puts the launcher's mark and the local time before each message and hands it to the engine's
 * log, for C++ code and scripts alike.
 */
#include "launch/launcher/log.h"

#include "engine/base/log.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace Launch {

namespace {

std::string Line(std::string_view msg) {
  return scenix::Format("[launch] {0} {1}", scenix::Time::LocalTimeText("MM/dd/yyyy HH:mm:ss"),
                        msg);
}

// AnyThread matters here, as messages may come from work off the main thread.
const auto kLog = scenix::Register<Log>()
                      .AnyThread()
                      .NoHotfix()
                      .Method<&Log::LogWarning>()
                      .Method<&Log::LogError>();

}  // namespace

void Log::LogWarning(std::string_view msg) {
  scenix::Log::Warning(Line(msg));
}

void Log::LogError(std::string_view msg) {
  scenix::Log::Error(Line(msg));
}

}  // namespace Launch
