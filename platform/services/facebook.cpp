/*
 * Forwards app events to a Java logger class that Init looks up and keeps in one shared reference.
 * Most events pass through Send, which drops them while that reference is null and otherwise makes
 * the call inside Try. Init must therefore come first, and events sent before it aren't kept for
 * later. Scripts reach these static methods through Facebook, which is registered as a component.
 */
#include "platform/services/facebook.h"

#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"

namespace com::kelvo::sdk {

using Druv::Android::Try;
using scenix::Log;

namespace {

Druv::Android::JavaRef j_FbEventsLogger;  // null until Init has found it

// Lets go of the Java class in the loop's Reset phase; events are dropped from then on until Init
// runs again. The constant exists only so that the step is added during static initialisation.
const bool kEndsWithTheLoop = (scenix::FrameLoop::AddStep(scenix::FrameLoop::Phase::Reset,
                                                          [] { j_FbEventsLogger = nullptr; }),
                               true);

void Send(std::string_view method, const scenix::ValueList& arguments,
          std::string_view failure = "{0}") {
  if (j_FbEventsLogger) Try(failure, [&] { j_FbEventsLogger->CallWith(method, arguments); });
}

}  // namespace

void FacebookAndroid::Init() {
  Try("{0}",
      [] { j_FbEventsLogger = Druv::Android::FindClass("com.kelvo.Facebook.FacebookLogger"); });
}

void FacebookAndroid::OpenEventLog() {
  // The call goes to the activity, yet it still depends on Init having found the logger.
  if (j_FbEventsLogger == nullptr) return;
  Log::Info("__OpenFbEventLog__");
  Try("FacebookAndroid.OpenFbEventLog() Exception:{0}",
      [] { Druv::Android::CurrentActivity()->Call("OpenFbEventLog"); });
}

void FacebookAndroid::LogCustomEvent(Text key, Text value) {
  Send("logCustomEvent", {key, value}, "FacebookAndroid LogCustomEvent Exception:{0}");
}

void FacebookAndroid::logCustomEventWithRechargeValue(Text eventName, Text currency,
                                                      double rechargeValue) {
  // Joins both values into one text: "USD" and 4.99 give "fb_currency:USD,_valueToSum:4.99". A
  // comma or colon in the currency isn't escaped.
  const std::string parameters =
      scenix::Format("fb_currency:{0},_valueToSum:{1}", currency, rechargeValue);
  // Logged before the logger is checked, so this line doesn't prove that the event was sent.
  Log::Info("Facebook logCustomEventWithRechargeValue() _params = " + parameters);
  LogCustomEvent(eventName, parameters);
}

void FacebookAndroid::LogAchieveLevelEvent(Text level) {
  Send("logAchieveLevelEvent", {level});
}

void FacebookAndroid::LogCompleteRegistrationEvent(Text registrationMethod) {
  Send("logCompleteRegistrationEvent", {registrationMethod});
}

void FacebookAndroid::LogCompleteTutorialEvent(Text contentData, Text contentId, bool success) {
  Send("logCompleteTutorialEvent", {contentData, contentId, success});
}

void FacebookAndroid::LogUnlockAchievementEvent(Text description) {
  Send("logUnlockAchievementEvent", {description});
}

void Facebook::LogRechargeEvent(Text, Text) {}
void Facebook::LogPurchaseWithUSD(double, Text, Text) {}
void Facebook::LogAddPaymentInfoEventWithValue(bool, double) {}

namespace {
const auto kFacebook = scenix::Register<Facebook, scenix::Component>()
                           .Method<&Facebook::Init>()
                           .Method<&Facebook::OpenEventLog>()
                           .Method<&Facebook::LogCustomEvent>()
                           .Method<&Facebook::logCustomEventWithRechargeValue>()
                           .Method<&Facebook::LogAchieveLevelEvent>()
                           .Method<&Facebook::LogCompleteRegistrationEvent>()
                           .Method<&Facebook::LogCompleteTutorialEvent>()
                           .Method<&Facebook::LogUnlockAchievementEvent>()
                           .Method<&Facebook::LogRechargeEvent>()
                           .Method<&Facebook::LogPurchaseWithUSD>()
                           .Method<&Facebook::LogAddPaymentInfoEventWithValue>();
}  // namespace

}  // namespace com::kelvo::sdk
