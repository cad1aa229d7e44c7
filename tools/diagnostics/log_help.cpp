#include "tools/diagnostics/log_help.h"

#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace global {

using namespace scenix;

const SharedRef<LogHelp>& LogHelp::Instance() {
  static const scenix::SharedRef _instance = std::make_shared<LogHelp>();
  return _instance;
}

void LogHelp::Reset() {
  startTime = last = Time::UtcTicks();
}

void LogHelp::Log(const std::string& title) {
  constexpr double kTicksPerSecond = 1e7;
  const int64_t now = Time::UtcTicks();
  if (!startTime) startTime = now;
  if (cache.size() > kFull) cache.pop_front();
  cache.push_back(Format("LogHelp:{3}==now:{0} lastItvl:{1} since_start:{2}",
                         Time::LocalTimeText("HH:mm"),
                         static_cast<double>(now - last) / kTicksPerSecond,
                         static_cast<double>(now - *startTime) / kTicksPerSecond, title));
  last = now;
  scenix::Log::Info(cache.back());
}

void LogHelp::PrintAll() const {
  const std::string text = Join({cache.rbegin(), cache.rend()}, "\n");
  scenix::Log::Warning(text);
  SaveText(Format("../Log/LogHelp/{0}_{1}", Time::UtcTicks(), "Fightlog.txt"), text);
}

void LogHelp::SaveText(const std::string& path, const std::string& content) {
  WriteFileAtomic(std::filesystem::absolute(path), content);
}

std::string LogHelp::GetClipboard() {
  return Device::GetClipboard();
}

void LogHelp::SetClipboard(const std::string& text) {
  Device::SetClipboard(text);
}

namespace {
const auto kLogHelp = Register<LogHelp>()
                          .Property<&LogHelp::Instance>("Instance")
                          .Property<&LogHelp::GetClipboard, &LogHelp::SetClipboard>("clipboard")
                          .Method<&LogHelp::Reset>()
                          .Method<&LogHelp::Log>()
                          .Method<&LogHelp::PrintAll>()
                          .Method<&LogHelp::SaveText>();
}  // namespace

}  // namespace global
