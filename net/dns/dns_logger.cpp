#include "net/dns/dns_logger.h"

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/object/register.h"

namespace Kelvo::Network::DNS {

using Level = KelvoDNSLogger::LogLevel;

void KelvoDNSLogger::LogError(const std::string& message) {
  if (CurrentLevel >= Level::Error) scenix::Log::Error("[KelvoDNS][Error] " + message);
}

void KelvoDNSLogger::LogWarning(const std::string& message) {
  if (CurrentLevel >= Level::Warning) scenix::Log::Warning("[KelvoDNS][Warning] " + message);
}

void KelvoDNSLogger::Log(const std::string& message) {
  if (CurrentLevel >= Level::Info) scenix::Log::Info("[KelvoDNS] " + message);
}

void KelvoDNSLogger::LogDebug(const std::string& message) {
  if (CurrentLevel >= Level::Debug) scenix::Log::Info("[KelvoDNS][Debug] " + message);
}

void KelvoDNSLogger::LogError(const std::string& tag, const std::string& message) {
  if (CurrentLevel >= Level::Error) scenix::Log::Error("[KelvoDNS][" + tag + "][Error] " + message);
}

void KelvoDNSLogger::LogWarning(const std::string& tag, const std::string& message) {
  if (CurrentLevel < Level::Warning) return;
  scenix::Log::Warning("[KelvoDNS][" + tag + "][Warning] " + message);
}

void KelvoDNSLogger::Log(const std::string& tag, const std::string& message) {
  if (CurrentLevel >= Level::Info) scenix::Log::Info("[KelvoDNS][" + tag + "] " + message);
}

std::string Preview(const std::string& text, size_t characters) {
  if (scenix::Utf16Length(text) <= characters) return text;
  return scenix::Utf16Substring(text, 0, characters) + "...";
}

namespace {
const bool kLevels = scenix::RegisterEnum<Level, Level::None, Level::Error, Level::Warning,
                                          Level::Info, Level::Debug>();
}

namespace {
const auto kKelvoDNSLogger =
    scenix::Register<KelvoDNSLogger>()
        .Step<scenix::Overload<void(const std::string&)>(&KelvoDNSLogger::LogError)>()
        .Step<scenix::Overload<void(const std::string&, const std::string&)>(
            &KelvoDNSLogger::LogError)>()
        .Step<scenix::Overload<void(const std::string&)>(&KelvoDNSLogger::LogWarning)>()
        .Step<scenix::Overload<void(const std::string&, const std::string&)>(
            &KelvoDNSLogger::LogWarning)>()
        .Step<scenix::Overload<void(const std::string&)>(&KelvoDNSLogger::Log)>()
        .Step<scenix::Overload<void(const std::string&, const std::string&)>(
            &KelvoDNSLogger::Log)>()
        .Step<&KelvoDNSLogger::LogDebug>();
}  // namespace

}  // namespace Kelvo::Network::DNS
