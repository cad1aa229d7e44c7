/*
 * Declares the bridge between the game and the SDK's Java side. Calls go down by method name and a
 * list of values, through the wrapper class, the logger class or the activity, which are looked up
 * at first need and kept; answers come back through Java proxies held as fields. What those
 * answers touch lives in a shared struct of its own, apart from the bridge. The constructor has to
 * succeed before anything else, since it reads the SDK's codes and makes most of the proxies; Init
 * then registers two of them with the activity.
 */
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/java/java_proxy.h"
#include "platform/sdk/kelvo_sdk.h"

namespace Kelvo {

using Druv::Android::JavaProxy;
using Druv::Android::JavaRef;
using Druv::Android::Locked;

// `data` is the SDK's number for the step, or its error code.
using EmailStep = scenix::Delegate<void(bool success, int32_t type, int32_t data, MaybeText msg)>;
using EmailResult =
    scenix::Delegate<void(bool success, std::string email, std::string code, std::string data)>;
using PrepareBindResult = scenix::Delegate<void(bool success, int32_t, int32_t, MaybeText msg)>;

// A packaged text that holds a JSON object. Throws Error when there is none.
scenix::Value ReadPackagedObject(std::string_view name);

// Turns each operation into a call of the SDK's Java classes; a file for each family of them.
// Scripts reach all that is public.
//
// The SDK answers through proxies (proxies.h), most of which exist once: an answer goes to the
// latest request of its kind. Bindings and purchases have a proxy each.
class KelvoSDK_Android : public IKelvoSDK {
 public:
  KelvoSDK_Android();  // throws JavaError when the package has no SDK

  // --- The interface.
  bool Init() override;
  // KelvoSDK::Start calls it ahead of Init, so it must work on a bridge that hasn't registered
  // anything. A failed call is logged and doesn't stop the start.
  void SetDebug(bool on) override;
  void GetExtParams(const TextCallback& callback) override;
  void CallSDKonPauseonResume(Text onPauseonResume) override;
  void CallSDKInit() override;
  void Login(const LoginAction& callback, Text ways) override;
  void Logout() override;
  void ClearPlatformAccountCache() override;
  void UserBind(int32_t platform, const BindAction& callback) override;
  bool Visitor() override;
  bool IsSimulator() override;
  MaybeText GetUUID() override;
  MaybeText GetImeiMD5() override;
  // KelvoSDK::Start asks for this one and GetRsid right after Init, and sends an empty text where
  // either has none.
  MaybeText GetRadid() override;
  MaybeText GetRsid() override;
  void OneKeyLogin(Text username, Text pwd, const LoginAction& callback) override;
  void CheckRetrieveAccount(Text account, const CodeCallback& callback) override;
  void CheckRetrieveCaptcha(Text account, Text captcha, const TextResult& callback) override;
  void RetrievePwd(Text account, Text captcha, Text newPwd, const TextResult& callback) override;
  void RequestRegisterCaptcha(Text phone, const TextResult& callback) override;
  void CheckRegisterCaptcha(Text phone, Text captcha, int32_t isBind,
                            const TextResult& callback) override;
  void RegisterByPhone(Text phone, Text captcha, Text pwd, int32_t isBind,
                       const TextResult& callback) override;
  void CheckUsernameExists(Text account, const TextResult& callback) override;
  void RegisterByUsername(Text account, Text pwd, int32_t isBind,
                          const TextResult& callback) override;
  // Overloaded: three arguments choose this one, two choose the one that takes closeable. A bare
  // &IdAuth names both, so code that needs its address, such as a Method registration, has to cast
  // to one signature.
  void IdAuth(Text name, Text idNumber, const TextResult& callback) override;
  bool SessionValid() override;
  void SessionLogin(const LoginAction& callback) override;
  void BindPhone(Text phone, const TextResult& callback) override;
  void BindPhoneConfirm(Text phone, Text captcha, const TextResult& callback) override;
  void LoginWithBind(Text account, Text pwd, int32_t isBind, const LoginAction& callback) override;
  int32_t GetIdAuth() override;
  void IdAuth(bool closeable, const FlagCallback& callback) override;
  // payNum is a number here and in ReportPayment but a text in CommonPay and its relatives, so a
  // caller that moves from one to the other has to convert it.
  void Pay(int32_t serverID, Text userId, int32_t payNum, Text orderItem, Text orderNO,
           Text orderSign, bool noLoginPay, const Result& callback) override;
  void ReportPayment(int32_t serverID, Text userIdStr, int32_t payNum, Text orderItem, Text orderNO,
                     Text orderSign) override;
  void QueryGoogleProductInfoById(Text id, const Result& callback) override;
  void StartEvent(Text action, const MaybeText& msg) override;
  void UserEvent(int32_t serverId, int32_t roleId, Text roleName, int32_t roleLevel, Text user,
                 Text action, const MaybeText& msg) override;
  void RoleCreate(int32_t serverId, int32_t roleId, Text roleName, int32_t level,
                  Text user) override;
  void RoleLogin(int32_t serverId, int32_t roleId, Text roleName, int32_t level,
                 Text user) override;
  void SetRegion(int32_t regionCode) override;
  void InitThinkingDate(Text thinkingAppId, Text serverUrl) override;
  // roleId is a double here and an int32_t in RoleCreate. A double holds whole numbers exactly up
  // to 9007199254740992 (2^53), an int32_t up to 2147483647, so a role id of 3000000000 fits this
  // call but not that one.
  void TrackCreateRole(int32_t serverId, Text serverName, double roleId, Text roleName,
                       int32_t level, int32_t vipLevel, int32_t num, int32_t gameUserId,
                       Text user) override;
  // The user's id comes first and the server's last, where TrackCreateRole starts with the
  // server's. The numbers convert to one another, so a mixed-up call still compiles.
  void StartTrack(int32_t gameUserId, double roleId, Text roleName, int32_t level, int32_t vipLevel,
                  int32_t serverID) override;
  void EndTrack() override;
  void EndTrackWithoutEvent() override;
  void TrackUpdateTotalRevenue(int32_t num) override;
  void TrackUpdateName(Text newName) override;
  void TrackLevelUp(int32_t level) override;
  void LevelUp(int32_t serverId, int32_t roleId, Text roleName, int32_t roleLevel,
               Text user) override;
  void TrackVipLevelUp(int32_t vipLevel) override;
  void TrackEvent(Text eventName, Text properties) override;
  void UserSetOnce(Text properties) override;
  // The Single forms take a bare name and value; their counterparts take one text that holds a
  // JSON object, as KelvoSDK::Start builds with WriteJson.
  void UserSetOnceSingle(Text propertyName, Text propertyValue) override;
  void SetSuperProperties(Text properties) override;
  void UserSet(Text properties) override;
  void UserSetSingle(Text propertyName, Text propertyValue) override;
  void UserAdd(Text properties) override;
  // Takes a whole number where the other Single forms take a text. A fraction passed from C++
  // loses what follows the point: 1.9 adds 1.
  void UserAddSingle(Text propertyName, int64_t propertyValue) override;
  void SetContext(Text key, Text value) override;
  void ChannelSDKReport(Text eventName, Text properties) override;
  void TrackUserLoginSession(Text userId) override;
  void TrackUserLoginSessionError(Text userId, Text error) override;
  void TrackUpdateBegin() override;
  void TrackUpdateEnd() override;
  void TrackUpdateError(Text error) override;
  void TrackSelectServer(int32_t serverId, Text userId) override;
  void logAddPaymentInfoEvent(bool success, double sumCents) override;
  void logPurchaseWithUSD(double amount, Text id) override;
  void logAchieveLevelEvent(Text level) override;
  void logAdClickEvent(Text adType) override;
  void logAdImpressionEvent(Text adType) override;
  void logAddToCartEvent(Text contentData, Text contentId, Text contentType, Text currency,
                         double price) override;
  void logAddToCartEvent(Text contentData, Text contentId, Text contentType, double price) override;
  // The third text is the currency here, but the content type in the longer form below and in the
  // four-argument logAddToCartEvent. All are texts, so the compiler can't notice a mistake: ("{}",
  // "7", "USD", 5.0) is right here and wrong for the cart.
  void logAddToWishlistEvent(Text contentData, Text contentId, Text currency,
                             double price) override;
  void logAddToWishlistEvent(Text contentData, Text contentId, Text contentType, Text currency,
                             double price) override;
  void logCompleteRegistrationEvent(Text registrationMethod) override;
  void logCompleteTutorialEvent(Text contentData, Text contentId, bool success) override;
  void logContactEvent() override;
  void logCustomizeProductEvent() override;
  void logDonateEvent() override;
  void logFindLocationEvent() override;
  // numItems and paymentInfoAvailable convert to each other silently: 3 and true, passed in the
  // wrong order, arrive as 1 item and true.
  void logInitiateCheckoutEvent(Text contentData, Text contentId, Text contentType,
                                int32_t numItems, bool paymentInfoAvailable, Text currency,
                                double totalPrice) override;
  // The content type leads here, as in logSearchEvent and logViewContentEvent; the cart, checkout
  // and credits events put it third, after data and id.
  void logRateEvent(Text contentType, Text contentData, Text contentId, int32_t maxRatingValue,
                    double ratingGiven) override;
  void logScheduleEvent() override;
  void logSearchEvent(Text contentType, Text contentData, Text contentId, Text searchstring,
                      bool success) override;
  void logSpendCreditsEvent(Text contentData, Text contentId, Text contentType,
                            double totalValue) override;
  void logStartTrialEvent(Text orderId, Text currency, double price) override;
  void logSubmitApplicationEvent() override;
  void logSubscribeEvent(Text orderId, Text currency, double price) override;
  void logUnlockAchievementEvent(Text description) override;
  void logViewContentEvent(Text contentType, Text contentData, Text contentId, Text currency,
                           double price) override;
  void logPurchase(double amount, Text currency, Text id) override;
  void logPurchaseWithRMB(double amount, Text id) override;
  void logCustomEvent(Text eventName, Text data) override;
  void OpenUrl(Text url) override;
  void ShareFacebook(Text url) override;
  void ChannelCustomer() override;
  bool GetIsAgreePri() override;
  bool CheckDevicePermission(Text permissionStr) override;

  // --- Calls by name (kelvo_sdk_android.cpp). The first two report a failure as an event.
  void PluginInstCallStatic(Text methodName, const scenix::ValueList& args);
  void PluginLogInstCallStatic(Text methodName, const scenix::ValueList& args);
  JavaRef GetPluginClassInstance(Text packagePath);  // null after a log line
  // `argTypes` holds Java's letter for each argument's type, or an empty text to leave it as it is.
  void CallStatic(Text classPath, Text methodName, const std::vector<std::string>& argTypes,
                  scenix::ValueList arg);
  // Android's runOnUiThread runs the runnable at once when called on the UI thread and queues it
  // otherwise, so its work may not be done when this returns.
  void RunOnUIThread(const JavaRef& runnable);
  JavaRef CurrrentActivity();
  void RegisterAndroidDeepLink();
  void RegisterAndroidCommonCallback();  // throws JavaError

  // --- Account (account.cpp).
  void BrixLogin(const LoginAction& callback);
  void ThirdLogin(const LoginAction& callback);
  void ChannelSwitchAccount(const LoginAction& callback);
  void ChannelInitCallback(const TextCallback& switchCallback);
  void LogoutAccountAction();
  void getLatestSession(const Result& callback);
  std::string GetCurrentUser();
  MaybeText GetThirdUserInfo();
  void SetIsChannel(bool value);
  void UserBindingCallback(const BindAction& callback);
  std::string GetEmailInfo() const;  // of the last login
  void SetEmailInfo(Text info);

  // --- Account by e-mail (email.cpp). An error of any of them reaches the callback of the latest
  // request for a code.
  void EmailSendCode(Text email, int32_t type, const EmailStep& callback);
  void EmailQueryBindAndSendCode(Text email, int32_t type, const EmailStep& callback);
  void EmailSendCheck(Text email, Text code, const EmailStep& callback);
  // The two callbacks differ in what may be absent: EmailResult gets three texts that are always
  // there, if perhaps empty, while BindAction gets optional ones.
  void EmailSendBinding(Text email, Text code, int32_t email_type, const EmailResult& emailCallback,
                        const BindAction& callback);
  void EmailSendLogin(Text email, Text code, const EmailResult& emailCallback,
                      const LoginAction& callback);

  // --- Store (payment.cpp).
  void CommonPay(int32_t serverID, Text userIdStr, Text payNum, Text orderItem, Text orderNO,
                 Text orderSign, bool noLoginPay, int32_t level, const Result& callback,
                 Text roleId, Text currencyType, Text extParams);
  // Takes CommonPay's parameters without extParams. PayOrder leaves out currencyType as well, and
  // PayOrderWithExtParam has the full list in CommonPay's order.
  void PayOrderNew(int32_t serverID, Text userIdStr, Text payNum, Text orderItem, Text orderNO,
                   Text orderSign, bool noLoginPay, int32_t level, const Result& callback,
                   Text roleId, Text currencyType);
  void PayOrder(int32_t serverID, Text userIdStr, Text payNum, Text orderItem, Text orderNO,
                Text orderSign, bool noLoginPay, int32_t level, const Result& callback,
                Text roleId);
  void PayOrderWithExtParam(int32_t serverID, Text userIdStr, Text payNum, Text orderItem,
                            Text orderNO, Text orderSign, bool noLoginPay, int32_t level,
                            const Result& callback, Text roleId, Text currencyType, Text extParams);
  // The last text is notifyUrl, where CommonPay and PayOrderWithExtParam have extParams. The rest
  // of the list is the same, so a call moved between them compiles with another meaning.
  void BrixPay(int32_t serverID, Text userIdStr, Text payNum, Text orderItem, Text orderNO,
               Text orderSign, bool noLoginPay, int32_t level, const Result& callback, Text roleId,
               Text currencyType, Text notifyUrl);
  // The callback gets the products' information, or the SDK's error text.
  void SetProductIds(Text productIdsListParm, const TextCallback& callback);
  std::optional<std::vector<std::string>> GetProductIds();
  void RequestGooglePoints(Text actorId, int32_t serverId);
  void RegisterOnGooglePointData(const Notice& action);
  void OnGooglePointData();

  // --- Analytics (tracking.cpp).
  void TrackCreateRoleWithUniqueId(int32_t serverId, Text serverName, double roleId, Text roleName,
                                   int32_t level, int32_t vipLevel, int32_t num, int32_t gameUserId,
                                   Text user, Text uniqueId);
  void StartTrackWithUniqueId(int32_t gameUserId, double roleId, Text roleName, int32_t level,
                              int32_t vipLevel, int32_t serverID, Text uniqueId);
  // The role's id is a text here, against an int32_t in RoleLogin and a double in StartTrack, so
  // the same id has to be converted between them.
  void ReportGameLogin(Text roleId, Text roleName, int32_t roleLevel);
  void ReportOldRoleOnlineTime();
  void TrackFeedBack(Text action, const MaybeText& msg);
  void ChannelFirebaseReport(Text eventName, Text properties);
  void ChannelAppsflyerReport(Text eventName, Text properties);
  int32_t GetLocalRegionID();
  void SaveLocalRegionID(int32_t regionCode);

  // --- Customer service (customer_service.cpp). `callback` tells that it is ready, `msgCallback`
  // how many messages are unread.
  bool AIHelpInit(Text _appKey, Text _domain, Text _appId, const Notice& callback,
                  const CodeCallback& msgCallback);
  void AIHelpUnReadMsgListen(Text userId);
  void AIHelpShowConversation(int32_t type, Text storyNodeUserSay, Text welcomeHelp,
                              bool alwaysShowHumanSupportButtonInBotPage);
  void AIHelpConversation(int32_t type);
  void AIHelpUpdateUserInfo(Text userId);
  // vipLevel comes before serverId, both int32_t, here and in AIHelpLogin, while AIHelpCreateRole
  // has serverId alone in that place. A swapped pair compiles.
  void AIHelpUserInfo(Text gameUserId, int32_t roleId, Text roleName, int32_t vipLevel,
                      int32_t serverId, Text ip, Text device, Text totalRecharge, Text tag);
  void AIHelpCreateRole(Text gameUserId, int32_t roleId, Text roleName, int32_t serverId, Text ip,
                        Text device, Text createRoleTime, Text tag);
  void AIHelpLogin(Text gameUserId, int32_t roleId, Text roleName, int32_t vipLevel,
                   int32_t serverId, Text ip, Text device, Text tag);
  void AIHelpHelpEnableDebug(bool isDebug);
  void AIHelpUpdateLanguage(Text lan);
  void AIHelpSetUploadLogPath(Text logPath);

  // --- Pictures and consent (sharing.cpp).
  void UploadImage(Text url, Text _appId, Text _pid, Text _serverId, Text _actorId, Text _actorName,
                   int32_t _limitMemorySize, Text _imageId, bool _isCropper,
                   const Result& callback);
  // Result carries no image id, and the proxy for these answers exists once, so two requests under
  // way can't be told apart by what comes back.
  void GetImageReviewStatus(Text _imageId, const Result& callback);
  bool SaveImageToGallery(const scenix::Bytes& bytes, int32_t length);
  // These two answer with the player's choice, or with the SDK's error text.
  void OpenProlicy(const TextCallback& _prolicyCb);
  void OpenCMP(const TextCallback& _CMPCb);

  // --- Pages and the device (activity.cpp).
  void OpenH5Url(Text url);
  void OpenH5Url_IsFullScreen(Text url, bool showTitle);
  bool isSupportH5Url();
  void OpenUrlLoading(Text url, bool closable, bool loadable);
  void requestRateView();
  bool GetPushNotifiState();
  void OpenNotificationSetting();
  std::string GetPackageName();
  bool IsV3();
  void RegisterOnUserActivity(const Notice& action);  // the link itself is in DeepLink
  void OnUserActivity(Text msg);
  void RegisterOnConfigurationChanged(const Notice& action);
  void OnConfigurationChanged();

  // --- Of other editions (other_editions.cpp).
  void PrepareBind(Text account, const PrepareBindResult& callback);
  void BindCheck(Text account, Text captcha, const TextResult& callback);
  void BindConfirm(Text account, Text captcha, Text pw, const TextResult& callback);
  void isOpenEmailTest();
  void QuerySkuDetailsAsync(Text sku);

  // Has no default: the constructor reads it from the SDK's own class. It is public and registered
  // as a field, so scripts can read the number instead of repeating it.
  int32_t KELVO_PAY_SUCCESS;
  bool isEnableAIHelp = true;
  bool isSupportTwitter = true;

  // Only named here. As nested classes they may use the bridge's private parts, Answered among
  // them. Code that makes a proxy needs the full class, which is why kelvo_sdk_android.cpp
  // includes proxies.h for the constructor's MakeAll.
  class KelvoSDKLoginCallback;
  class KelvoSdkLastSessionCallback;
  class KelvoBindingCallback;
  class KelvoSDKEmailCallback;
  class KelvoSdkPayCallback;
  class QueryDetailCallback;
  class KelvoSdkProductsInfoCallback;
  class KelvoSdkAIHelpInitCallBack;
  class KelvoSdkAIHelpUnReadMsgCallBack;
  class KelvoSDKShareCallback;
  class KelvoSdkUploadImageCallback;
  class KelvoSdkImageStatusResultCallback;
  class KelvoPrivacyCallback;
  class KelvoCMPCallback;
  class DeepLinkCallback;
  class CommonCallback;

 private:
  // What answers read and write; they may come after the bridge's end.
  struct Answered {
    Locked<std::string> userIDStr{"0"};  // of the last login by one of the SDK's own ways
    Locked<std::string> emailInfo;
    // These three aren't Locked, unlike the texts above: the interface puts requests and answers
    // on the main thread, and code that touches them has to stay there.
    TextCallback _GetProductsInfoCallback;
    TextCallback _OpenPrivacyCallback;
    TextCallback _OpenCMPCallback;
  };

  // The next three throw JavaError.
  JavaRef Wrapper();
  JavaRef Logger();
  // handle has to be a field under handlesLock_, since the lock is what keeps two threads from
  // filling it at once. It is passed by reference so that the class, once found, stays for the
  // next call.
  JavaRef OpenClass(JavaRef& handle, std::string_view name);
  JavaRef CachedActivity();  // may be null

  // The method's result. None after a failure, which is logged: see Druv::Android::Try.
  scenix::Value CallWrapper(std::string_view failure, std::string_view method,
                            const scenix::ValueList& args = {});
  // Follows CallWrapper's rules with the activity as the target. The activity is fetched inside
  // the guarded call, so a failure to find it is handled too.
  scenix::Value CallActivity(std::string_view failure, std::string_view method,
                             const scenix::ValueList& args = {});
  // A failure is sent as the event.
  void CallWrapperReported(Text event, std::string_view method, const scenix::ValueList& args);
  void CallAIHelp(std::string_view failure, std::string_view method, const scenix::ValueList& args);

  // A new proxy that answers `callback`, with `userInfo()` after a success.
  static JavaProxy<KelvoBindingCallback> MakeBinding(const BindAction& callback,
                                                     scenix::Delegate<std::string()> userInfo);
  // {"user": <the user's id>, key: value}, with the id as it is at the call.
  scenix::Delegate<std::string()> UserWith(std::string key, scenix::Value value) const;
  void RequestEmailCode(std::string_view name, Text method, Text email, int32_t type,
                        const EmailStep& callback);

  // const fixes the pointer, not what it points to: a proxy that keeps a copy of it shares this
  // very struct, and the struct lives until the last copy goes.
  const scenix::SharedRef<Answered> answered_ = std::make_shared<Answered>();
  std::map<std::string, std::string> userContextData;
  int32_t KELVO_LOGIN_CANCEL;
  // Init decides it; until then, or when Init throws before the lookup, it reads false.
  bool isMajia = false;  // a build for a distributor, which has no regions

  // Not recursive: code that holds it must not call Wrapper, Logger, CachedActivity or
  // CurrrentActivity, which take it themselves, or the thread blocks itself.
  std::mutex handlesLock_;  // guards the next three
  JavaRef pluginClass;
  JavaRef pluginClass2;
  // Written in two places: OpenClass replaces it when it opens a class for the first time,
  // CurrrentActivity fills it only when it is null.
  JavaRef activity;
  // Keyed by the class's full Java name and separate from the two handles above: CallStatic with
  // the wrapper's own name keeps a second reference here.
  std::map<std::string, JavaRef> pluginClassSet;

  JavaProxy<KelvoSDKLoginCallback> kelvocallback;
  JavaProxy<KelvoSdkPayCallback> paycallback;  // of the latest purchase
  JavaProxy<KelvoSdkLastSessionCallback> sessionCallback;
  JavaProxy<KelvoSDKShareCallback> shareCallback;
  JavaProxy<QueryDetailCallback> detailCallback;
  JavaProxy<DeepLinkCallback> deepLinkCallback;
  JavaProxy<KelvoSdkProductsInfoCallback> getProductsInfoCallback;
  JavaProxy<CommonCallback> commonCallback;
  JavaProxy<KelvoPrivacyCallback> kelvoprivacyCallback;
  JavaProxy<KelvoCMPCallback> kelvoCMPCallback;
  JavaProxy<KelvoSdkUploadImageCallback> uploadCallback;
  JavaProxy<KelvoSdkImageStatusResultCallback> resultCallback;
  JavaProxy<KelvoSDKEmailCallback> kelvosdkEmailCallback;
  // Together with paycallback these two are left out of the constructor's MakeAll, so they are
  // empty until something assigns them; code that passes one to Java has to make it first.
  JavaProxy<KelvoSdkAIHelpUnReadMsgCallBack> aihelpUnReadMsgCallback;
  JavaProxy<KelvoSdkAIHelpInitCallBack> aihelpInitCallback;

  // Notice takes no arguments: these tell only that something happened, and the listener has to
  // fetch the details itself.
  Notice onUserActivity;
  Notice onConfigurationChanged;
  Notice onGooglePointData;
};

}  // namespace Kelvo
