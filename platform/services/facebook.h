#pragma once

#include <string>

#include "engine/scene/component.h"
#include "platform/java/java_calls.h"

namespace com::kelvo::sdk {

// App events, through the publisher's Java logger. Until Init has found that, they are dropped.
// Failures are logged. Main thread.
class FacebookAndroid {
 public:
  using Text = const std::string&;

  static void Init();
  static void OpenEventLog();
  static void LogCustomEvent(Text key, Text value);
  static void logCustomEventWithRechargeValue(Text eventName, Text currency, double rechargeValue);
  static void LogAchieveLevelEvent(Text level);
  static void LogCompleteRegistrationEvent(Text registrationMethod);
  static void LogCompleteTutorialEvent(Text contentData, Text contentId, bool success);
  static void LogUnlockAchievementEvent(Text description);
};

// The same by the name that scripts use.
class Facebook : public scenix::Component, public FacebookAndroid {
 public:
  // Purchases are reported by the publisher's SDK; these do nothing.
  static void LogRechargeEvent(Text goodsId, Text price);
  static void LogPurchaseWithUSD(double amount, Text goodsId, Text currency);
  static void LogAddPaymentInfoEventWithValue(bool success, double addValue);
};

}  // namespace com::kelvo::sdk
