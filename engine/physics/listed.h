#pragma once

#include <cstdint>
#include <map>

#include "engine/scene/component.h"

namespace scenix {

// A component that is listed while it is enabled on an active object.
template <class T>
class Listed : public Component {
 public:
  // By instance id, so the earlier made comes first.
  static const std::map<int32_t, T*>& Running() noexcept { return running_; }

  void OnEnable() override { running_[GetInstanceId()] = static_cast<T*>(this); }
  void OnDisable() override { running_.erase(GetInstanceId()); }

 private:
  static inline std::map<int32_t, T*> running_;
};

}  // namespace scenix
