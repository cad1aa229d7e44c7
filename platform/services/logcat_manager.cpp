#include "platform/services/logcat_manager.h"

#include <algorithm>

#include "engine/device/preferences.h"
#include "engine/object/register.h"

namespace com::vuro::logcat {

using Druv::Android::FindClass;
using Druv::Android::JavaRef;
using Druv::Android::Try;
using scenix::Log;

namespace {

constexpr std::string_view kReaderClass = "com.kelvo.sample.logcat.LogcatManager";

JavaRef Reader() {
  return Druv::Android::ObjectOrNull(FindClass(kReaderClass)->Call("getInstance"));
}

}  // namespace

LogcatManager::LogcatCallback::LogcatCallback(const LogcatCallbackDelegate& callback)
    : logMessageReceivedThreaded(callback) {}

void LogcatManager::LogcatCallback::onReceiveLog(const std::string& info) {
  if (logMessageReceivedThreaded) logMessageReceivedThreaded(info);
}

bool LogcatManager::isEnable() {
  if (scenix::Preferences::GetInt("LogcatMgrOff") != 0) return false;
  return Try("{0}", [] { return FindClass(kReaderClass) != nullptr; });
}

void LogcatManager::Start() {
  Try("{0}", [] {
    const JavaRef reader = Reader();
    if (reader == nullptr) return;
    const auto filter = scenix::Bind<&LogcatManager::LogCallback>(Instance());
    reader->Call("start", Druv::Android::JavaProxy<LogcatCallback>::Make(filter));
  });
}

void LogcatManager::Destroy() {
  Try("{0}", [] {
    if (const JavaRef reader = Reader()) reader->Call("destroy");
  });
}

void LogcatManager::AddPattern(const std::string& p) {
  std::vector<std::string> patterns = patternList.Get();
  if (std::ranges::count(patterns, p) > 0) return;
  patterns.push_back(p);
  patternList.Set(std::move(patterns));
  Log::Info("AddPattern:" + p);
}

void LogcatManager::RemovePattern(const std::string& p) {
  std::vector<std::string> patterns = patternList.Get();
  std::erase(patterns, p);
  patternList.Set(std::move(patterns));
  Log::Info("RemovePattern:" + p);
}

void LogcatManager::ClearPattern() {
  patternList.Set({});
  Log::Info("ClearPattern");
}

std::vector<std::string> LogcatManager::GetPatternList() const {
  return patternList.Get();
}

void LogcatManager::LogCallback(const std::string& info) {
  if (logMessageReceivedThreaded.Empty()) return;
  const std::vector<std::string> patterns = patternList.Get();
  const auto occurs = [&](const std::string& pattern) { return info.find(pattern) != info.npos; };
  if (patterns.empty() || std::ranges::any_of(patterns, occurs)) logMessageReceivedThreaded(info);
}

namespace {

const auto kCallback = scenix::Register<LogcatManager::LogcatCallback>()
                           .Method<&LogcatManager::LogcatCallback::onReceiveLog>();

const auto kManager = scenix::Register<LogcatManager>()
                          .Property<&LogcatManager::Instance>()
                          .Property<&LogcatManager::GetPatternList>("patternList")
                          .Field<&LogcatManager::logMessageReceivedThreaded>()
                          .Method<&LogcatManager::isEnable>()
                          .Method<&LogcatManager::Start>()
                          .Method<&LogcatManager::Destroy>()
                          .Method<&LogcatManager::AddPattern>()
                          .Method<&LogcatManager::RemovePattern>()
                          .Method<&LogcatManager::ClearPattern>()
                          .Method<&LogcatManager::LogCallback>();

}  // namespace

}  // namespace com::vuro::logcat
