/*
 * Completes the client's analytics events, writes them as JSON and hands them to the handlers of
 * trackEvent. TrackEvent adds the start time, the version and the shared user properties to the
 * caller's map, then logs and raises once eventLock is released. The first event with a map fills
 * those properties, if they are still empty, from two numbers kept in Preferences. eventLock isn't
 * recursive, so code that holds it must not call GetFirstTimeStamp or GetUserRandomClassify.
 */
#include "assets/bundles/track_events.h"

#include <cstdint>
#include <exception>
#include <memory>
#include <mutex>
#include <string>
#include <utility>

#include "core/config/config.h"
#include "engine/base/log.h"
#include "engine/base/numbers.h"
#include "engine/device/preferences.h"
#include "engine/frame/time.h"
#include "engine/object/json.h"

namespace Druv::Base {

using scenix::Log;
using scenix::Preferences;
using scenix::Value;

void Analytics::TrackEvent(const std::string& ev, scenix::ValueMap dic) {
  TrackEvent(ev, std::make_shared<scenix::ValueMap>(std::move(dic)));
}

// The caller's own map is changed, and shared properties replace values of the same key in it. A
// null map gets none of this and is written as null.
void Analytics::TrackEvent(const std::string& ev, const scenix::SharedRef<scenix::ValueMap>& dic,
                           int32_t jsonModule) {
  // Nothing that a script may replace is called under the lock.
  const auto hasCommonValues = [] {
    std::lock_guard lock(eventLock);
    return !userUniformProperties.Empty();
  };
  scenix::ValueMap first;
  if (dic) {
    dic->Set("since_start_time",
             static_cast<double>(static_cast<float>(scenix::Time::SinceStartup())));
    dic->Set("curExternalVersion", Config::GetConfigValue("curExternalVersion", ""));
    if (!hasCommonValues()) {
      // Worked out before the lock is taken below, since GetFirstTimeStamp takes it too.
      first = {{"utc0_timestamp", GetFirstTimeStamp()}, {"random_ver", GetUserRandomClassify()}};
    }
  }
  bool isLogged = true;
  {
    std::lock_guard lock(eventLock);
    // Asked again, as another thread may have filled the properties since hasCommonValues; this
    // thread's values are then dropped.
    if (userUniformProperties.Empty()) userUniformProperties = std::move(first);
    if (dic) {
      for (const auto& [key, value] : userUniformProperties) dic->Set(key, value);
    }
    isLogged = !eventLogIgnoreFilter.contains(ev);
  }
  const std::string json = ToJson(dic ? Value(dic) : Value(), jsonModule);
  if (isLogged) Log::Warning("ABTrackEvent:" + ev + json);
  trackEvent.RaiseReporting([](const std::exception& error) { Log::Error(error.what()); }, ev,
                            json);
}

std::string Analytics::ToJson(const Value& obj, int32_t jsonModule) {
  if (jsonModule == static_cast<int32_t>(JsonModule::Compact)) return scenix::WriteJson(obj);
  if (jsonModule != static_cast<int32_t>(JsonModule::Indented)) {
    // An unknown number costs an error in the log, not the event.
    Log::Error("there is no JSON writer {0}; the indented one is used", jsonModule);
  }
  return scenix::WriteJson(obj, scenix::JsonStyle::Indented);
}

void Analytics::SetUserUniformProperty(const std::string& key, const Value& value) {
  Value data = value.ToData();  // any thread sends events
  std::lock_guard lock(eventLock);
  userUniformProperties.Set(key, std::move(data));
}

void Analytics::ForgetUserUniformProperties() {
  std::lock_guard lock(eventLock);
  userUniformProperties.Clear();
}

void Analytics::AddEventLogEgnoreFilter(const std::string& key) {
  std::lock_guard lock(eventLock);
  eventLogIgnoreFilter.insert(key);
}

int64_t Analytics::GetTimeStamp() {
  return scenix::Time::UnixSeconds();
}

int64_t Analytics::GetFirstTimeStamp() {
  const int64_t now = GetTimeStamp();
  std::lock_guard lock(eventLock);  // two first events agree
  // Text that is no int64 counts as absent and is overwritten below.
  if (const auto stored = scenix::ParseInt64(Preferences::GetText("utc0_timestamp")))
    return *stored;
  Preferences::SetText("utc0_timestamp", scenix::ToText(now));
  return now;
}

int32_t Analytics::GetUserRandomClassify() {
  const int32_t stored = Preferences::GetInt("random_classify", -1);
  if (stored != -1) return stored;
  // A first time of 1700012345 gives 2345. Once stored, the number no longer follows the time.
  const auto number = static_cast<int32_t>(GetFirstTimeStamp() % 10000);
  Preferences::SetInt("random_classify", number);
  return number;
}

}  // namespace Druv::Base
