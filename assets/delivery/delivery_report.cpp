/*
 * Builds the values of an analytics event from texts that may be absent and sends the events that
 * are about no one pack. The three factories end in the same constructor, which fills the gaps,
 * and ReportSetUp and ReportStep differ just in the isInit they send.
 */
#include "assets/delivery/delivery_report.h"

#include "assets/delivery/asset_delivery_manager.h"

namespace com::assetdelivery {

DeliveryReport::DeliveryReport(Text resourceId, bool isInitSuccess, bool isSuccess,
                               Text timeConsuming, Text message)
    : ResourceId(resourceId.value_or("")),
      IsInitSuccess(isInitSuccess),
      IsSuccess(isSuccess),
      TimeConsuming(timeConsuming.value_or("0")),
      Message(message.value_or("")) {}

// A report about a pack takes initialisation for granted; FromInitReport is the one that can say
// false.
DeliveryReport DeliveryReport::FromGoogleReport(Text assetPackName, bool isDone, Text timeConsuming,
                                                Text message) {
  return {assetPackName, true, isDone, timeConsuming, message};
}

DeliveryReport DeliveryReport::FromODRReport(Text tagName, bool isDone, Text timeConsuming,
                                             Text message) {
  return {tagName, true, isDone, timeConsuming, message};
}

DeliveryReport DeliveryReport::FromInitReport(Text resourceId, bool isInitSuccess, bool isSuccess,
                                              Text timeConsuming, Text message) {
  return {resourceId, isInitSuccess, isSuccess, timeConsuming, message};
}

// The time passed here is empty, not absent, so it stays empty and does not become "0".
void ReportSetUp(const std::string& eventName, const std::string& message) {
  AssetDeliveryManager::ReportTrackEvent(
      eventName, DeliveryReport::FromInitReport("", false, false, "", message));
}

void ReportStep(const std::string& eventName, const std::string& message) {
  AssetDeliveryManager::ReportTrackEvent(
      eventName, DeliveryReport::FromInitReport("", true, false, "", message));
}

}  // namespace com::assetdelivery
