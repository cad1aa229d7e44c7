#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "engine/base/delegate.h"
#include "engine/object/shared_ref.h"

namespace Druv::Script {

// errorCode 0: logged in; 1: the player cancelled; 2: failed.
using LoginAction =
    scenix::Delegate<void(int32_t errorCode, std::optional<std::string> errMsg,
                          std::optional<std::string> token, std::optional<std::string> userID,
                          std::optional<std::string> openInfo, int32_t releaseErrorCode)>;

// errCode 0: bound; 1: it was bound before; 2: failed.
using BindAction =
    scenix::Delegate<void(bool success, int32_t errCode, std::optional<std::string> msg,
                          std::optional<std::string> userInfo)>;

}  // namespace Druv::Script

namespace Kelvo {

using Druv::Script::BindAction;
using Druv::Script::LoginAction;

using Text = const std::string&;
using MaybeText = std::optional<std::string>;

using Notice = scenix::Delegate<void()>;
using CodeCallback = scenix::Delegate<void(int32_t code)>;
using FlagCallback = scenix::Delegate<void(bool success)>;
using TextCallback = scenix::Delegate<void(MaybeText text)>;
using TextResult = scenix::Delegate<void(bool success, MaybeText text)>;
using Result = scenix::Delegate<void(bool success, int32_t code, MaybeText text)>;

// The publisher's SDK: accounts, store, analytics. Main thread, where its answers come too, in a
// later frame. A failure of the SDK is logged or reported as an event; the operation then gives
// false, 0 or no text, and its callback is never called.
class IKelvoSDK {
 public:
  virtual ~IKelvoSDK() = default;

  // Life cycle. `GetExtParams` answers inside the call, with "not support" when there are none.
  virtual bool Init() = 0;
  virtual void SetDebug(bool on) = 0;
  virtual void GetExtParams(const TextCallback& callback) = 0;
  virtual void CallSDKonPauseonResume(Text onPauseonResume) = 0;
  virtual void CallSDKInit() = 0;

  // Account. `ways` names the SDK's login method, such as "guestLogin".
  virtual void Login(const LoginAction& callback, Text ways) = 0;
  virtual void Logout() = 0;
  virtual void ClearPlatformAccountCache() = 0;
  virtual void UserBind(int32_t platform, const BindAction& callback) = 0;
  virtual bool Visitor() = 0;
  virtual bool IsSimulator() = 0;
  virtual MaybeText GetUUID() = 0;
  virtual MaybeText GetImeiMD5() = 0;
  virtual MaybeText GetRadid() = 0;
  virtual MaybeText GetRsid() = 0;

  // Account operations of other editions: they log that, and never answer.
  virtual void OneKeyLogin(Text username, Text pwd, const LoginAction& callback) = 0;
  virtual void CheckRetrieveAccount(Text account, const CodeCallback& callback) = 0;
  virtual void CheckRetrieveCaptcha(Text account, Text captcha, const TextResult& callback) = 0;
  virtual void RetrievePwd(Text account, Text captcha, Text newPwd, const TextResult& callback) = 0;
  virtual void RequestRegisterCaptcha(Text phone, const TextResult& callback) = 0;
  virtual void CheckRegisterCaptcha(Text phone, Text captcha, int32_t isBind,
                                    const TextResult& callback) = 0;
  virtual void RegisterByPhone(Text phone, Text captcha, Text pwd, int32_t isBind,
                               const TextResult& callback) = 0;
  virtual void CheckUsernameExists(Text account, const TextResult& callback) = 0;
  virtual void RegisterByUsername(Text account, Text pwd, int32_t isBind,
                                  const TextResult& callback) = 0;
  virtual void IdAuth(Text name, Text idNumber, const TextResult& callback) = 0;
  virtual bool SessionValid() = 0;
  virtual void SessionLogin(const LoginAction& callback) = 0;
  virtual void BindPhone(Text phone, const TextResult& callback) = 0;
  virtual void BindPhoneConfirm(Text phone, Text captcha, const TextResult& callback) = 0;
  virtual void LoginWithBind(Text account, Text pwd, int32_t isBind,
                             const LoginAction& callback) = 0;
  virtual int32_t GetIdAuth() = 0;
  virtual void IdAuth(bool closeable, const FlagCallback& callback) = 0;

  // Store. `Pay` belongs to other editions and never answers.
  virtual void Pay(int32_t serverID, Text userId, int32_t payNum, Text orderItem, Text orderNO,
                   Text orderSign, bool noLoginPay, const Result& callback) = 0;
  virtual void ReportPayment(int32_t serverID, Text userIdStr, int32_t payNum, Text orderItem,
                             Text orderNO, Text orderSign) = 0;
  virtual void QueryGoogleProductInfoById(Text id, const Result& callback) = 0;

  // Analytics. Properties are JSON objects. Any thread, but for `SetContext`.
  virtual void StartEvent(Text action, const MaybeText& msg) = 0;
  virtual void UserEvent(int32_t serverId, int32_t roleId, Text roleName, int32_t roleLevel,
                         Text user, Text action, const MaybeText& msg) = 0;
  virtual void RoleCreate(int32_t serverId, int32_t roleId, Text roleName, int32_t level,
                          Text user) = 0;
  virtual void RoleLogin(int32_t serverId, int32_t roleId, Text roleName, int32_t level,
                         Text user) = 0;
  virtual void SetRegion(int32_t regionCode) = 0;
  virtual void InitThinkingDate(Text thinkingAppId, Text serverUrl) = 0;
  virtual void TrackCreateRole(int32_t serverId, Text serverName, double roleId, Text roleName,
                               int32_t level, int32_t vipLevel, int32_t num, int32_t gameUserId,
                               Text user) = 0;
  virtual void StartTrack(int32_t gameUserId, double roleId, Text roleName, int32_t level,
                          int32_t vipLevel, int32_t serverID) = 0;
  virtual void EndTrack() = 0;
  virtual void EndTrackWithoutEvent() = 0;
  virtual void TrackUpdateTotalRevenue(int32_t num) = 0;
  virtual void TrackUpdateName(Text newName) = 0;
  virtual void TrackLevelUp(int32_t level) = 0;
  virtual void LevelUp(int32_t serverId, int32_t roleId, Text roleName, int32_t roleLevel,
                       Text user) = 0;
  virtual void TrackVipLevelUp(int32_t vipLevel) = 0;
  virtual void TrackEvent(Text eventName, Text properties) = 0;
  virtual void UserSetOnce(Text properties) = 0;
  virtual void UserSetOnceSingle(Text propertyName, Text propertyValue) = 0;
  virtual void SetSuperProperties(Text properties) = 0;
  virtual void UserSet(Text properties) = 0;
  virtual void UserSetSingle(Text propertyName, Text propertyValue) = 0;
  virtual void UserAdd(Text properties) = 0;
  virtual void UserAddSingle(Text propertyName, int64_t propertyValue) = 0;
  virtual void SetContext(Text key, Text value) = 0;
  virtual void ChannelSDKReport(Text eventName, Text properties) = 0;

  // Analytics of other editions: they only log that.
  virtual void TrackUserLoginSession(Text userId) = 0;
  virtual void TrackUserLoginSessionError(Text userId, Text error) = 0;
  virtual void TrackUpdateBegin() = 0;
  virtual void TrackUpdateEnd() = 0;
  virtual void TrackUpdateError(Text error) = 0;
  virtual void TrackSelectServer(int32_t serverId, Text userId) = 0;

  // App events that this edition passes on.
  virtual void logAddPaymentInfoEvent(bool success, double sumCents) = 0;
  virtual void logPurchaseWithUSD(double amount, Text id) = 0;

  // App events that it doesn't.
  virtual void logAchieveLevelEvent(Text level) = 0;
  virtual void logAdClickEvent(Text adType) = 0;
  virtual void logAdImpressionEvent(Text adType) = 0;
  virtual void logAddToCartEvent(Text contentData, Text contentId, Text contentType, Text currency,
                                 double price) = 0;
  virtual void logAddToCartEvent(Text contentData, Text contentId, Text contentType,
                                 double price) = 0;
  virtual void logAddToWishlistEvent(Text contentData, Text contentId, Text currency,
                                     double price) = 0;
  virtual void logAddToWishlistEvent(Text contentData, Text contentId, Text contentType,
                                     Text currency, double price) = 0;
  virtual void logCompleteRegistrationEvent(Text registrationMethod) = 0;
  virtual void logCompleteTutorialEvent(Text contentData, Text contentId, bool success) = 0;
  virtual void logContactEvent() = 0;
  virtual void logCustomizeProductEvent() = 0;
  virtual void logDonateEvent() = 0;
  virtual void logFindLocationEvent() = 0;
  virtual void logInitiateCheckoutEvent(Text contentData, Text contentId, Text contentType,
                                        int32_t numItems, bool paymentInfoAvailable, Text currency,
                                        double totalPrice) = 0;
  virtual void logRateEvent(Text contentType, Text contentData, Text contentId,
                            int32_t maxRatingValue, double ratingGiven) = 0;
  virtual void logScheduleEvent() = 0;
  virtual void logSearchEvent(Text contentType, Text contentData, Text contentId, Text searchstring,
                              bool success) = 0;
  virtual void logSpendCreditsEvent(Text contentData, Text contentId, Text contentType,
                                    double totalValue) = 0;
  virtual void logStartTrialEvent(Text orderId, Text currency, double price) = 0;
  virtual void logSubmitApplicationEvent() = 0;
  virtual void logSubscribeEvent(Text orderId, Text currency, double price) = 0;
  virtual void logUnlockAchievementEvent(Text description) = 0;
  virtual void logViewContentEvent(Text contentType, Text contentData, Text contentId,
                                   Text currency, double price) = 0;
  virtual void logPurchase(double amount, Text currency, Text id) = 0;
  virtual void logPurchaseWithRMB(double amount, Text id) = 0;
  virtual void logCustomEvent(Text eventName, Text data) = 0;

  // Pages, sharing and the device.
  virtual void OpenUrl(Text url) = 0;
  virtual void ShareFacebook(Text url) = 0;
  virtual void ChannelCustomer() = 0;
  virtual bool GetIsAgreePri() = 0;
  virtual bool CheckDevicePermission(Text permissionStr) = 0;
};

// Holds the one bridge of the process; a restart of the game leaves it as it is.
//
//   KelvoSDK.Instance:TrackEvent("level_up", '{"level": 3}')       -- in Lua
class KelvoSDK {
 public:
  // Of the packaged text "game_config".
  struct JsonInfo {
    int32_t CHANNEL_ID = 0;
    bool ENABLE_KELVO_DEBUG_MODE = false;
  };

  // The first use belongs to the main thread, later ones to any. It throws when the package has no
  // SDK, and the next one tries again. A bridge whose start fails stays: its calls go through, but
  // no answer comes back.
  static scenix::SharedRef<IKelvoSDK> Instance();
  // For those who get on without: null when the package has no SDK. Any thread; only the main one
  // makes it.
  static scenix::SharedRef<IKelvoSDK> Find();
  static bool IsEnable();

  static inline bool init = false;  // whether the bridge's start succeeded
  static inline bool debug = false;

 private:
  static void Start(IKelvoSDK& sdk);
};

}  // namespace Kelvo
