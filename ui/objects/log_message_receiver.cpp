/*
 * Passes log lines on to a script's delegate. Start adds a listener that drops lines from other
 * threads and forwards the rest through OnLogCallback; OnDestroy takes it out again.
 */
#include "ui/objects/log_message_receiver.h"

#include <thread>

#include "engine/base/guard.h"
#include "engine/object/register.h"

namespace Druv::UI {

using namespace scenix;

void LogMessageReceiver::OnLogCallback(const std::string& condition, const std::string& stackTrace,
                                       LogLevel type) {
  if (onRecive) onRecive(condition, stackTrace, type);
}

void LogMessageReceiver::Start() {
  // The thread that runs Start is the one whose lines pass. The reference lets the listener notice
  // that the component is gone.
  listener_ = [self = Ref<LogMessageReceiver>(this),
               main = std::this_thread::get_id()](const LogLine& line) {
    if (std::this_thread::get_id() != main || !self) return;
    Guard(
        [&] { self->OnLogCallback(std::string(line.text), std::string(line.stack), line.level); });
  };
  Log::Listeners().Add(listener_);
}

void LogMessageReceiver::OnDestroy() {
  // Without a Start there is no listener to remove.
  if (listener_) Log::Listeners().Remove(listener_);
  onRecive = nullptr;
}

namespace {
const auto kLogMessageReceiver = Register<LogMessageReceiver, Component>()
                                     .Field<&LogMessageReceiver::onRecive>()
                                     .Method<&LogMessageReceiver::OnLogCallback>();
}  // namespace

}  // namespace Druv::UI
