#pragma once

#include <cstdint>
#include <mutex>
#include <string>
#include <unordered_set>

#include "engine/base/event.h"
#include "engine/object/json.h"
#include "engine/object/replaceable.h"
#include "engine/object/shared_ref.h"
#include "engine/object/value.h"
#include "engine/object/value_cast.h"

namespace Druv::Base {

// How ToJson writes.
enum class JsonModule { Compact = 0, Indented = 1 };

// The analytics events of the whole client, and their JSON. Scripts know all of it as members of
// the bundle manager. Any thread; the handlers run on the thread that sends.
class Analytics {
 public:
  static void TrackEvent(const std::string& ev, const scenix::SharedRef<scenix::ValueMap>& dic,
                         int32_t jsonModule = 1);
  static void TrackEvent(const std::string& ev, scenix::ValueMap dic);
  static std::string ToJson(const scenix::Value& obj, int32_t jsonModule = 1);
  // Throws Error for what is no JSON, or none of a T.
  template <class T>
  SCENIX_REPLACEABLE static T ToObj(const std::string& s) {
    return scenix::FromValue<T>(scenix::ParseJson(s));
  }
  static void SetUserUniformProperty(const std::string& key, const scenix::Value& value);
  static void ForgetUserUniformProperties();
  static void AddEventLogEgnoreFilter(const std::string& key);
  static int64_t GetTimeStamp();
  static int64_t GetFirstTimeStamp();
  static int32_t GetUserRandomClassify();

  // Raised for each analytics event of the client, by TrackEvent.
  static inline scenix::EventOf<void(const std::string& name, const std::string& json)> trackEvent;

 private:
  static const bool kMembers;

  static inline std::mutex eventLock;                    // guards the next two
  static inline scenix::ValueMap userUniformProperties;  // added to every event
  // Events that aren't logged.
  static inline std::unordered_set<std::string> eventLogIgnoreFilter = {"load_ab_internal_start"};
};

}  // namespace Druv::Base
