#pragma once

#include <string>

#include "engine/base/log.h"
#include "engine/scene/component.h"

namespace Druv::UI {

// Hands the main thread's log lines to a script, from its start to its end. What the script logs
// then doesn't come back to it.
class LogMessageReceiver : public scenix::Component {
 public:
  void OnLogCallback(const std::string& condition, const std::string& stackTrace,
                     scenix::LogLevel type);

  void Start() override;
  void OnDestroy() override;

  scenix::Delegate<void(const std::string& condition, const std::string& stackTrace,
                        scenix::LogLevel type)>
      onRecive;

 private:
  scenix::LogListeners::Listener listener_;
};

}  // namespace Druv::UI
