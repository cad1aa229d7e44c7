#pragma once

#include <map>
#include <string>
#include <vector>

#include "assets/bundles/track_events.h"
#include "engine/object/json.h"

namespace Druv::Base {

// For tests: the analytics events of its lifetime that the test's own thread sends.
class EventRecorder {
 public:
  EventRecorder() { Analytics::trackEvent.Add(listener_); }
  ~EventRecorder() { Analytics::trackEvent.Remove(listener_); }
  EventRecorder(const EventRecorder&) = delete;

  // The properties of the latest event of that name; none when there was none.
  const scenix::Value& operator[](const std::string& event) const {
    static const scenix::Value kNone;
    const auto found = events_.find(event);
    return found == events_.end() ? kNone : found->second.back();
  }
  size_t Count(const std::string& event) const {
    const auto found = events_.find(event);
    return found == events_.end() ? 0 : found->second.size();
  }

 private:
  std::map<std::string, std::vector<scenix::Value>> events_;
  const scenix::Delegate<void(const std::string&, const std::string&)> listener_ =
      [this](const std::string& event, const std::string& json) {
        events_[event].push_back(scenix::ParseJson(json));
      };
};

}  // namespace Druv::Base
