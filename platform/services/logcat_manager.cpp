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
  std::unique_lock lock(patternMutex_);
  if (std::ranges::count(patternList, p) > 0) return;
  patternList.push_back(p);
  lock.unlock();
  Log::Info("AddPattern:" + p);
}

void LogcatManager::RemovePattern(const std::string& p) {
  std::unique_lock lock(patternMutex_);
  std::erase(patternList, p);
  lock.unlock();
  Log::Info("RemovePattern:" + p);
}

void LogcatManager::ClearPattern() {
  std::unique_lock lock(patternMutex_);
  patternList.clear();
  lock.unlock();
  Log::Info("ClearPattern");
}

bool LogcatManager::IsWanted(const std::string& info) {
  const std::lock_guard lock(patternMutex_);
  const auto occurs = [&](const std::string& pattern) { return info.find(pattern) != info.npos; };
  return patternList.empty() || std::ranges::any_of(patternList, occurs);
}

void LogcatManager::LogCallback(const std::string& info) {
  if (!logMessageReceivedThreaded.Empty() && IsWanted(info)) logMessageReceivedThreaded(info);
}

namespace {

const auto kCallback = scenix::Register<LogcatManager::LogcatCallback>()
                           .Method<&LogcatManager::LogcatCallback::onReceiveLog>();

const auto kManager = scenix::Register<LogcatManager>()
                          .Property<&LogcatManager::Instance>()

                          .Field<&LogcatManager::logMessageReceivedThreaded>()
                          .Method<&LogcatManager::isEnable>()
                          .Method<&LogcatManager::Start>()
                          .Method<&LogcatManager::Destroy>()
                          .Method<&LogcatManager::AddPattern>()
                          .Method<&LogcatManager::RemovePattern>()
                          .Method<&LogcatManager::ClearPattern>()
                          .Method<&LogcatManager::LogCallback>();

}  // namespace

const bool LogcatManager::kPatterns = scenix::Extend<LogcatManager>()
                                          .Field<&LogcatManager::patternList>()
                                          .Locked<&LogcatManager::patternMutex_>();

}  // namespace com::vuro::logcat
