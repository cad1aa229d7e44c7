/*
 * Turns the launcher's events into JSON and passes them to the Android SDK's Java class. Callers
 * use the overload with a ValueMap, which adds the time and then calls the virtual one with the
 * finished text; the base class drops it there.
 */
#include "launch/launcher/track.h"

#include "engine/base/log.h"
#include "engine/device/java_world.h"
#include "engine/frame/time.h"
#include "engine/object/json.h"
#include "engine/object/register.h"

namespace Launch {

// The try covers the whole body, including the virtual call, so an exception from the Java side
// doesn't stop a start either.
void TrackBase::TrackEvent(const std::string& eventName, scenix::ValueMap data) try {
  data.Set("since_start_time", scenix::Time::SinceStartup());
  TrackEvent(eventName, scenix::WriteJson(std::move(data), scenix::JsonStyle::Indented));
} catch (const std::exception& error) {
  scenix::Log::Error("TrackBase.TrackEvent Exception:{0}", error.what());
}

void TrackBase::TrackEvent(const std::string&, const std::string&) {}

void TrackAndroid::TrackEvent(const std::string& eventName, const std::string& properties) {
  GetPluginInstance()->Call("trackEvent", eventName, properties);
}

scenix::SharedRef<scenix::JavaObject> TrackAndroid::GetPluginInstance() {
  // Looked up at the first event and kept; a lookup that gave nothing is repeated at the next
  // event.
  if (!pluginClass_) {
    pluginClass_ = scenix::JavaWorld::Get().FindClass("com.kelvo.support.KelvoSDKWrapper");
  }
  return pluginClass_;
}

namespace {

using scenix::Overload;

const auto kTrackBase =
    scenix::Register<TrackBase>()
        .NoHotfix()
        .Method<Overload<void(const std::string&, scenix::ValueMap)>(&TrackBase::TrackEvent)>()
        .Method<Overload<void(const std::string&, const std::string&)>(&TrackBase::TrackEvent)>();
const auto kTrackAndroid = scenix::Register<TrackAndroid, TrackBase>()
                               .NoHotfix()
                               .Method<&TrackAndroid::GetPluginInstance>();

}  // namespace

}  // namespace Launch
