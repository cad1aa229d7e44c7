#pragma once

#include <memory>
#include <string>

#include "engine/base/delegate.h"
#include "engine/frame/routine.h"
#include "engine/object/value.h"

namespace Druv::Res {

// What SplitServerConfigMgr and SplitServerConfigRequest have in common. Failures are logged, and
// the caller gets none or false. Main thread.
class SplitServerConfigStore {
 public:
  using Map = scenix::SharedRef<scenix::ValueMap>;
  using Callback = scenix::Delegate<void(const scenix::Value& result)>;
  using Saved = scenix::Delegate<void(bool isSaved)>;
  using EventSender = void (*)(const std::string& eventName, const Map& dic);

 protected:
  // Writes `content`, or without one the map as it is now, on a thread of its own.
  static void Save(const Map& splitServerInfo, const std::string& content, const Saved& onResult,
                   EventSender send);
  // Hands an event to the bundle manager's listeners as it is.
  static void SendEvent(const std::string& eventName, const scenix::Value& values);

  // --- Steps of the requests.
  static void StartRequest(scenix::Routine request, const std::string& url,
                           const Callback& onResult);
  // Throws Error for what is none.
  static Map ParseUpdateFile(const std::string& text);
  static Map InfoEvent(const std::string& url, int32_t timeout, const scenix::Value& info,
                       const std::string& errorMsg, double startTime);
  static Map UpdateEvent(const std::string& url, const std::string& savePath, const Map& updateInfo,
                         bool isWriteSuccess, const std::string& errorMsg, double startTime);
};

// An error that leaves the callback is logged, and the request goes on to its event.
void Answer(const SplitServerConfigStore::Callback& onResult, const scenix::Value& result);

}  // namespace Druv::Res
