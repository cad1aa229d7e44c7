// Analytics: nothing is answered, and a lost event is not sent again.

#include "engine/object/register.h"
#include "platform/sdk/kelvo_sdk_android.h"

namespace Kelvo {

using Druv::Android::JavaErrorLine;
using scenix::Log;
using scenix::ToValue;
using Sdk = KelvoSDK_Android;

// --- Events.

void Sdk::TrackEvent(Text eventName, Text properties) {
  // Writes no log line and touches no member here; it is the one method registered below for any
  // thread, so keep unguarded state out of it.
  CallWrapper(JavaErrorLine("TrackEvent"), "trackEvent", {eventName, properties});
}

void Sdk::StartEvent(Text action, const MaybeText& msg) {
  // The placeholder is for the log alone. Java gets ToValue(msg), made from the optional itself,
  // so a missing message isn't sent as the words "msg is null".
  Log::Warning("startEvent: {0} {1}", action, msg.value_or("msg is null"));
  CallWrapper(JavaErrorLine("StartEvent"), "startEvent", {action, ToValue(msg)});
}

// The role's id is an int32_t here, as in RoleCreate and LevelUp, while TrackCreateRole and
// StartTrack take a double, which holds whole numbers exactly up to 2^53.
void Sdk::UserEvent(int32_t serverId, int32_t roleId, Text roleName, int32_t roleLevel, Text user,
                    Text action, const MaybeText& msg) {
  Log::Warning("userEvent: {0} {1} {2} {3} {4} {5} {6}", serverId, roleId, roleName, roleLevel,
               user, action, msg.value_or("msg is null"));
  CallWrapper(JavaErrorLine("UserEvent"), "userEvent",
              {serverId, roleId, roleName, roleLevel, user, action, ToValue(msg)});
}

void Sdk::TrackFeedBack(Text action, const MaybeText& msg) {
  Log::Warning("trackFeedBack: {0} {1}", action, msg.value_or("value is null"));
  // As in StartEvent, the missing message goes to Java through ToValue and not as the logged
  // placeholder.
  CallWrapper(JavaErrorLine("TrackFeedBack"), "trackFeedBack", {action, ToValue(msg)});
}

void Sdk::InitThinkingDate(Text thinkingAppId, Text serverUrl) {
  Log::Warning("initThinkingDate: {0} {1}", thinkingAppId, serverUrl);
  CallWrapper(JavaErrorLine("InitThinkingDate"), "initThinkingDate", {thinkingAppId, serverUrl});
}

// --- A role's milestones.

void Sdk::RoleCreate(int32_t serverId, int32_t roleId, Text roleName, int32_t level, Text user) {
  // Takes the same five values in the same order as RoleLogin and LevelUp; only the Java method
  // differs. Unlike LevelUp, these two leave no log line when called.
  CallWrapper(JavaErrorLine("RoleCreate"), "roleCreate", {serverId, roleId, roleName, level, user});
}

void Sdk::RoleLogin(int32_t serverId, int32_t roleId, Text roleName, int32_t level, Text user) {
  CallWrapper(JavaErrorLine("RoleLogin"), "roleLogin", {serverId, roleId, roleName, level, user});
}

void Sdk::TrackCreateRole(int32_t serverId, Text serverName, double roleId, Text roleName,
                          int32_t level, int32_t vipLevel, int32_t num, int32_t gameUserId,
                          Text user) {
  Log::Warning("trackCreateRole: {0} {1} {2} {3} {4} {5} {6} {7} {8}", serverId, serverName, roleId,
               roleName, level, vipLevel, num, gameUserId, user);
  // The nine parameters are followed by an empty text, because Java's trackCreateRole is called
  // with ten arguments, the last being the unique id. A change to the list must be made in
  // TrackCreateRoleWithUniqueId as well.
  CallWrapper(JavaErrorLine("TrackCreateRole"), "trackCreateRole",
              {serverId, serverName, roleId, roleName, level, vipLevel, num, gameUserId, user, ""});
}

// Reaches the same Java method as TrackCreateRole, with the caller's id in the tenth place. The
// error line carries this method's own name, so a failure in the log shows which of the two was
// used.
void Sdk::TrackCreateRoleWithUniqueId(int32_t serverId, Text serverName, double roleId,
                                      Text roleName, int32_t level, int32_t vipLevel, int32_t num,
                                      int32_t gameUserId, Text user, Text uniqueId) {
  Log::Warning("TrackCreateRoleWithUniqueId: {0} {1} {2} {3} {4} {5} {6} {7} {8} {9}", serverId,
               serverName, roleId, roleName, level, vipLevel, num, gameUserId, user, uniqueId);
  CallWrapper(
      JavaErrorLine("TrackCreateRoleWithUniqueId"), "trackCreateRole",
      {serverId, serverName, roleId, roleName, level, vipLevel, num, gameUserId, user, uniqueId});
}

// The number goes to Java as given; nothing is added up on this side, nor is an earlier value
// remembered.
void Sdk::TrackUpdateTotalRevenue(int32_t num) {
  Log::Warning("trackUpdateTotalRevenue: {0}", num);
  CallWrapper(JavaErrorLine("TrackUpdateTotalRevenue"), "trackUpdateTotalRevenue", {num});
}

void Sdk::TrackUpdateName(Text newName) {
  Log::Warning("trackUpdateName: {0}", newName);
  CallWrapper(JavaErrorLine("TrackUpdateName"), "trackUpdateName", {newName});
}

// Sends the level alone, without saying whose it is. LevelUp is a separate report that names the
// server, role and user, and neither method calls the other.
void Sdk::TrackLevelUp(int32_t level) {
  Log::Warning("trackLevelUp: {0}", level);
  CallWrapper(JavaErrorLine("TrackLevelUp"), "trackLevelUp", {level});
}

void Sdk::LevelUp(int32_t serverId, int32_t roleId, Text roleName, int32_t roleLevel, Text user) {
  Log::Warning("LevelUp: {0}  {1}  {2}  {3}  {4}", serverId, roleId, roleName, roleLevel, user);
  CallWrapper(JavaErrorLine("LevelUp"), "levelUp", {serverId, roleId, roleName, roleLevel, user});
}

void Sdk::TrackVipLevelUp(int32_t vipLevel) {
  Log::Warning("trackVipLevelUp: {0}", vipLevel);
  CallWrapper(JavaErrorLine("TrackVipLevelUp"), "trackVipLevelUp", {vipLevel});
}

// --- A session of play.

void Sdk::StartTrack(int32_t gameUserId, double roleId, Text roleName, int32_t level,
                     int32_t vipLevel, int32_t serverID) {
  // The log has another order than the call: gameUserId comes last here but first in Java's
  // arguments. With gameUserId 9 and serverID 3 the line ends in "3 9", while the call begins with
  // 9 and has 3 just before the unique id.
  Log::Warning("startTrack: {0} {1} {2} {3} {4} {5}", roleId, roleName, level, vipLevel, serverID,
               gameUserId);
  // The empty text fills the seventh place, where StartTrackWithUniqueId passes its id to the same
  // Java method. The server comes late in this list, whereas trackCreateRole has it first.
  CallWrapper(JavaErrorLine("StartTrack"), "startTrack",
              {gameUserId, roleId, roleName, level, vipLevel, serverID, ""});
}

void Sdk::StartTrackWithUniqueId(int32_t gameUserId, double roleId, Text roleName, int32_t level,
                                 int32_t vipLevel, int32_t serverID, Text uniqueId) {
  Log::Warning("StartTrackWithUniqueId: {0} {1} {2} {3} {4} {5} {6}", roleId, roleName, level,
               vipLevel, serverID, gameUserId, uniqueId);
  CallWrapper(JavaErrorLine("StartTrackWithUniqueId"), "startTrack",
              {gameUserId, roleId, roleName, level, vipLevel, serverID, uniqueId});
}

// Passes no role or id, so nothing here ties the end to a particular StartTrack.
void Sdk::EndTrack() {
  Log::Warning("endTrack");
  CallWrapper(JavaErrorLine("EndTrack"), "endTrack");
}

// Calls a Java method of its own instead of passing a flag to endTrack, so a caller has to choose
// one of the two.
void Sdk::EndTrackWithoutEvent() {
  Log::Warning("endTrackWithoutEvent");
  CallWrapper(JavaErrorLine("EndTrackWithoutEvent"), "endTrackWithoutEvent");
}

// The role's id is a text in this report, not a number as in the milestones above, so callers have
// to convert it themselves.
void Sdk::ReportGameLogin(Text roleId, Text roleName, int32_t roleLevel) {
  Log::Warning("reportGameLogin: {0} {1} {2}", roleId, roleName, roleLevel);
  CallWrapper(JavaErrorLine("reportGameLogin"), "reportGameLogin", {roleId, roleName, roleLevel});
}

void Sdk::ReportOldRoleOnlineTime() {
  CallWrapper(JavaErrorLine("reportOldRoleOnlineTime"), "reportOldRoleOnlineTime");
}

// --- Properties of the user.

void Sdk::UserSetOnce(Text properties) {
  // Takes the properties as one text, which is JSON when the SDK's start reports the first channel
  // through the same Java method. The text isn't checked here.
  Log::Warning("UserSetOnce: {0}", properties);
  CallWrapper(JavaErrorLine("UserSetOnce"), "userSetOnce", {properties});
}

void Sdk::UserSetOnceSingle(Text propertyName, Text propertyValue) {
  Log::Warning("UserSetOnceSingle: {0} {1}", propertyName, propertyValue);
  // The same Java name as in UserSetOnce, but with two arguments, so it is the argument list that
  // selects the form for a single property. UserSetSingle and UserAddSingle follow the same
  // pattern.
  CallWrapper(JavaErrorLine("UserSetOnceSingle"), "userSetOnce", {propertyName, propertyValue});
}

void Sdk::SetSuperProperties(Text properties) {
  Log::Warning("setSuperProperties: {0}", properties);
  CallWrapper(JavaErrorLine("SetSuperProperties"), "setSuperProperties", {properties});
}

void Sdk::UserSet(Text properties) {
  Log::Warning("userSet: {0}", properties);
  CallWrapper(JavaErrorLine("UserSet"), "userSet", {properties});
}

void Sdk::UserSetSingle(Text propertyName, Text propertyValue) {
  // Begins with the same "userSet:" as the line of UserSet; only the error line tells the two
  // apart by name.
  Log::Warning("userSet: {0} {1}", propertyName, propertyValue);
  CallWrapper(JavaErrorLine("UserSetSingle"), "userSet", {propertyName, propertyValue});
}

void Sdk::UserAdd(Text properties) {
  Log::Warning("userAdd: {0}", properties);
  CallWrapper(JavaErrorLine("UserAdd"), "userAdd", {properties});
}

// The value is a 64-bit integer, not a text as in UserSetSingle. Its type is part of what Java
// receives, so changing it changes the call.
void Sdk::UserAddSingle(Text propertyName, int64_t propertyValue) {
  Log::Warning("userAdd: {0} {1}", propertyName, propertyValue);
  CallWrapper(JavaErrorLine("UserAddSingle"), "userAdd", {propertyName, propertyValue});
}

void Sdk::SetContext(Text key, Text value) {
  // Stays on this side: no Java call is made. A key that is set again gets the new value, so "a"
  // set to "1" and then to "2" leaves "2".
  userContextData[key] = value;
}

// --- The player's region.

void Sdk::SetRegion(int32_t regionCode) {
  // Leaves before both calls, so in such a build the region is neither reported nor saved; the
  // DistributorsBuild test relies on this.
  if (isMajia) return;
  Log::Warning("setRegion: {0}", regionCode);
  CallWrapper(JavaErrorLine("SetRegion"), "setRegion", {regionCode});
  // Uses the same method of the activity as SaveLocalRegionID, so the code is stored as well as
  // reported to the wrapper.
  CurrrentActivity()->Call("saveLocalRegionID", regionCode);
}

int32_t Sdk::GetLocalRegionID() {
  // The activity's answer is read as an integer and narrowed to the int32_t that SetRegion and
  // SaveLocalRegionID take.
  return static_cast<int32_t>(CallActivity("GetLocalRegionID: {0}", "getSaveRegionID").ToInt());
}

// Only stores the code. The wrapper isn't told, and isMajia isn't consulted, so this is no
// substitute for SetRegion.
void Sdk::SaveLocalRegionID(int32_t regionCode) {
  CallActivity("saveLocalRegionID: {0}", "saveLocalRegionID", {regionCode});
}

// --- Reports to the channel's own services, and app events.

void Sdk::ChannelSDKReport(Text eventName, Text properties) {
  // This report and the two below go to the activity, not to the wrapper that serves the events
  // above, so their Java methods must exist there.
  CallActivity("ChannelSDKReport error: {0}", "channelSDKReport", {eventName, properties});
}

void Sdk::ChannelFirebaseReport(Text eventName, Text properties) {
  CallActivity("ChannelFirebaseReport error: {0}", "channelFirebaseReport",
               {eventName, properties});
}

void Sdk::ChannelAppsflyerReport(Text eventName, Text properties) {
  CallActivity("ChannelAppsflyerReport error: {0}", "channelAppsflyerReport",
               {eventName, properties});
}

// The sum is passed on without conversion: 499 arrives as 499, not as 4.99.
void Sdk::logAddPaymentInfoEvent(bool success, double sumCents) {
  PluginLogInstCallStatic("logAddPaymentInfoEvent", {success, sumCents});
}

void Sdk::logPurchaseWithUSD(double amount, Text id) {
  PluginLogInstCallStatic("logPurchaseWithUSD", {amount, id});
}

namespace {
// Calls from other threads are allowed for TrackEvent alone. SetContext, for one, writes to
// userContextData without a lock, so it can't join that list as it stands.
const auto kTracking =
    scenix::Extend<Sdk>()
        .Method<&Sdk::TrackEvent>()
        .AnyThread({"TrackEvent"})  // as the listeners of the client's events are
        .Method<&Sdk::StartEvent>()
        .Method<&Sdk::UserEvent>()
        .Method<&Sdk::TrackFeedBack>()
        .Method<&Sdk::InitThinkingDate>()
        .Method<&Sdk::RoleCreate>()
        .Method<&Sdk::RoleLogin>()
        .Method<&Sdk::TrackCreateRole>()
        .Method<&Sdk::TrackCreateRoleWithUniqueId>()
        .Method<&Sdk::TrackUpdateTotalRevenue>()
        .Method<&Sdk::TrackUpdateName>()
        .Method<&Sdk::TrackLevelUp>()
        .Method<&Sdk::LevelUp>()
        .Method<&Sdk::TrackVipLevelUp>()
        .Method<&Sdk::StartTrack>()
        .Method<&Sdk::StartTrackWithUniqueId>()
        .Method<&Sdk::EndTrack>()
        .Method<&Sdk::EndTrackWithoutEvent>()
        .Method<&Sdk::ReportGameLogin>()
        .Method<&Sdk::ReportOldRoleOnlineTime>()
        .Method<&Sdk::UserSetOnce>()
        .Method<&Sdk::UserSetOnceSingle>()
        .Method<&Sdk::SetSuperProperties>()
        .Method<&Sdk::UserSet>()
        .Method<&Sdk::UserSetSingle>()
        .Method<&Sdk::UserAdd>()
        .Method<&Sdk::UserAddSingle>()
        .Method<&Sdk::SetContext>()
        .Method<&Sdk::SetRegion>()
        .Method<&Sdk::GetLocalRegionID>()
        .Method<&Sdk::SaveLocalRegionID>()
        .Method<&Sdk::ChannelSDKReport>()
        .Method<&Sdk::ChannelFirebaseReport>()
        .Method<&Sdk::ChannelAppsflyerReport>()
        .Method<&Sdk::logAddPaymentInfoEvent>()
        .Method<&Sdk::logPurchaseWithUSD>();
}  // namespace

}  // namespace Kelvo
