#pragma once

#include <memory>
#include <string>

#include "engine/object/value.h"

namespace scenix {
class JavaObject;
}

namespace Launch {

// Sends the launcher's analytics events, which come before the SDK's bridge exists. Main thread.
class TrackBase {
 public:
  virtual ~TrackBase() = default;

  // Adds the time since the application's start. A failure is logged, and the event is dropped.
  void TrackEvent(const std::string& eventName, scenix::ValueMap data);
  // A finished event; `properties` is JSON. This one sends nothing.
  virtual void TrackEvent(const std::string& eventName, const std::string& properties);
};

class TrackAndroid : public TrackBase {
 public:
  using TrackBase::TrackEvent;
  void TrackEvent(const std::string& eventName, const std::string& properties) override;
  scenix::SharedRef<scenix::JavaObject> GetPluginInstance();

 private:
  scenix::SharedRef<scenix::JavaObject> pluginClass_;
};

}  // namespace Launch
