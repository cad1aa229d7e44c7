/*
 * Carries answers from Java's threads to the game thread and turns exceptions into log lines and
 * analytics events. Watch does the catching, and QueueWatched applies it inside the queued task,
 * where the callback runs. LoginOutcome is filled from Java's user record and then told to the
 * script.
 */
#include "platform/sdk/proxies.h"

#include <utility>

#include "engine/object/json.h"

namespace Kelvo {

void ReportFailure(Text event, const std::exception& error) {
  KelvoSDK::Instance()->TrackEvent(event,
                                   scenix::WriteJson(scenix::ValueMap{{"message", error.what()}}));
}

void Watch(std::string_view failure, Text event, const Notice& action) {
  try {
    action();
  } catch (const std::exception& error) {
    scenix::Log::Error(failure, error.what());
    if (!event.empty()) ReportFailure(event, error);
  }
}

void QueueWatched(std::string_view failure, Text event, const Result& callback, bool success,
                  int32_t code, const MaybeText& text) {
  // The text behind the view may be gone when the task runs, so the task owns a copy.
  KelvoHelper::RunOnGameThread([=, failure = std::string(failure)] {
    Watch(failure, event, [&] { callback(success, code, text); });
  });
}

TextCallback QueueFor(scenix::SharedRef<const TextCallback> stored) {
  return [stored = std::move(stored)](const MaybeText& text) {
    KelvoHelper::RunOnGameThread([stored, text] {
      if (*stored) (*stored)(text);
    });
  };
}

LoginOutcome LoginOutcome::Of(const JavaRef& info) {
  using Druv::Android::TextOrNull;
  if (info == nullptr) throw scenix::JavaError("java.lang.NullPointerException: no user");
  return {.code = kLoggedIn,
          .token = TextOrNull(info->Call("getSession")),
          .userID = ToText(info->Call("getUserId")),
          .openInfo = TextOrNull(info->Call("getOpenInfo")),
          .emailInfo = ToText(info->Call("getEmailInfo"))};
}

void LoginOutcome::Tell(const LoginAction& callback) const {
  // A login without a token counts as failed: code 0 goes out as 2.
  if (code == kLoggedIn && !token) return callback(kFailed, "Failed to get token", {}, {}, {}, 0);
  callback(code, errMsg, token, userID, openInfo, 0);
}

}  // namespace Kelvo
