// The Java libraries of the application package, for a machine without them: a phone on which
// everything succeeds. A device's profile changes single answers; see scripted_java.h.

#include <string_view>

#include "engine/device/scripted_java.h"

namespace Druv::Android {
namespace {

constexpr std::string_view kPublisher = R"json({
  "com.kelvo.sdk.callback.KelvoCallBackCode": {
    "fields": {"KELVO_LOGIN_CANCEL": 1001, "KELVO_PAY_SUCCESS": 2000}
  },
  "com.kelvo.sdk.UserInfo": {
    "fields": {"session": "session-1", "userId": 10001, "openInfo": "{}", "emailInfo": ""},
    "methods": {
      "getSession": {"returns": {"field": "session"}},
      "getUserId": {"returns": {"field": "userId"}},
      "getOpenInfo": {"returns": {"field": "openInfo"}},
      "getEmailInfo": {"returns": {"field": "emailInfo"}}
    }
  },
  "com.kelvo.support.KelvoSDKWrapper": {
    "fields": {"user": {"new": "com.kelvo.sdk.UserInfo"}},
    "methods": {
      "init": {"returns": true}, "setLogcat": {}, "onPause": {}, "onResume": {},
      "getSPStr": {"returns": ""},

      "guestLogin": {"calls": [{"method": "onLogin", "arguments": [{"field": "user"}]}]},
      "brixLogin": {"calls": [{"method": "onLogin", "arguments": [{"field": "user"}]}]},
      "thridLogin": {"calls": [{"method": "onLogin", "arguments": [{"field": "user"}]}]},
      "channelSwitchAccount": {"calls": [{"method": "onLogin", "arguments": [{"field": "user"}]}]},
      "getLatestSession": {"calls": [{"method": "success", "arguments": ["session-1"]}]},
      "userBind": {"calls": [{"method": "onSuccess", "arguments": [{"field": "user"}]}]},
      "userBindingCallback": {}, "initSDKCallback": {}, "isChannel": {},
      "logout": {}, "logoutAccountAction": {}, "clearCache": {},
      "currentUserOpenInfo": {"returns": "{}"}, "getThirdUserInfo": {"returns": "{}"},
      "visitor": {"returns": true}, "isEmulator": {"returns": false},
      "uuid": {"returns": {"device": "uniqueId"}}, "imeiMD5": {"returns": ""},
      "radid": {"returns": "organic"}, "rsid": {"returns": "default"},

      "emailSending": {
        "calls": [{"method": "onEmailSendCodeSuccess", "arguments": [true, {"argument": 1}, 0, ""]}]
      },
      "emailQueryBindAndSending": {
        "calls": [{"method": "onEmailSendCodeSuccess", "arguments": [true, {"argument": 1}, 0, ""]}]
      },
      "emailCheck": {
        "calls": [{"method": "onEmailCheckSuccess", "arguments": [true, {"argument": 2}, 0, ""]}]
      },
      "emailBinding": {"calls": [{"method": "onSuccess", "arguments": [{"field": "user"}]}]},
      "emailLogin": {"calls": [{"method": "onLogin", "arguments": [{"field": "user"}]}]},

      "pay": {"calls": [{"method": "onResponse", "arguments": [2000, {"argument": 4}]}]},
      "brixPay": {"calls": [{"method": "onResponse", "arguments": [2000, {"argument": 4}]}]},
      "queryGoogleProductInfoById": {"calls": [{"method": "success", "arguments": ["{}"]}]},
      "SetProductIds": {"calls": [{"method": "onSuccess", "arguments": ["[]"]}]},
      "getProductIds": {"returns": []}, "reportPayment": {}, "requestGooglePoints": {},

      "startEvent": {}, "userEvent": {}, "roleCreate": {}, "roleLogin": {}, "levelUp": {},
      "setRegion": {}, "initThinkingDate": {}, "trackCreateRole": {}, "startTrack": {},
      "endTrack": {}, "endTrackWithoutEvent": {}, "trackUpdateTotalRevenue": {},
      "trackUpdateName": {}, "trackLevelUp": {}, "trackVipLevelUp": {}, "trackEvent": {},
      "userSetOnce": {}, "setSuperProperties": {}, "userSet": {}, "userAdd": {},
      "reportGameLogin": {}, "reportOldRoleOnlineTime": {}, "trackFeedBack": {},

      "aiHelpInit": {"calls": [{"method": "onInitialized"}]},
      "aiHelpInitializedCallback": {}, "aiHelpShowConversation": {}, "aiHelpUpdateUserInfo": {},
      "aiHelpUserInfo": {}, "aiHelpCreateRole": {}, "aiHelpLogin": {}, "aiHelpEnableDebug": {},
      "aiHelpUpdateLanguage": {}, "aiHelpSetUploadLogPath": {}, "showCustomerService": {},

      "facebookShareUrL": {"calls": [{"method": "onSuccess"}]},
      "uploadImage": {"calls": [{"method": "onSuccess", "arguments": ["{}"]}]},
      "getImageReviewStatus": {"calls": [{"method": "onSuccess", "arguments": ["{}"]}]},
      "OpenPrivacyPolicy": {"calls": [{"method": "onSuccess", "arguments": ["agree"]}]},
      "OpenCMP": {"calls": [{"method": "onSuccess", "arguments": ["{}"]}]},
      "saveImageToGallery": {"returns": true}, "getPushNotifiState": {"returns": true},
      "openUrl": {}, "openH5Url": {}, "openUrlAddLoading": {}, "requestRateView": {},
      "openNotificationSetting": {}
    }
  },
  "com.kelvo.sdk.KelvoPlatformSDK": {},
  "com.kelvo.androidtools.AndroidUtils": {
    "methods": {
      "copyTextToClipboard": {"copies": {"argument": 1}},
      "getTextFromClipboard": {"returns": {"device": "clipboard"}}
    }
  },
  "com.kelvo.common.util.MetaUtils": {
    "methods": {
      "getInt(String,int)": {"returns": {"argument": 1}},
      "getLong(String,long)": {"returns": {"argument": 1}},
      "getBoolean(String,boolean)": {"returns": {"argument": 1}},
      "getString(String,String)": {"returns": {"argument": 1}}
    }
  },
  "com.kelvo.sample.logcat.LogcatManager": {
    "fields": {"instance": {"new": "com.kelvo.sample.logcat.LogcatManager"}},
    "methods": {"getInstance": {"returns": {"field": "instance"}}, "start": {}, "destroy": {}}
  },
  "org.scenix.GameActivity": {
    "methods": {
      "RegisterDeepLink": {}, "RegisterCommonCallback": {},
      "checkDevicePermission": {"returns": true},
      "getSaveRegionID": {"returns": 0}, "saveLocalRegionID": {},
      "channelSDKReport": {}, "channelFirebaseReport": {}, "channelAppsflyerReport": {},
      "OpenFbEventLog": {}, "toastMessage": {}, "reboot": {}, "installApk": {},
      "gotoAppSetting": {},
      "getLocalLanguage": {"returns": "en"}, "getCountryZipCode": {"returns": "US"},
      "getTimezoneStr": {"returns": "GMT+00:00"},
      "getScreenHeight": {"returns": {"device": "screenHeight"}},
      "getScreenWidth": {"returns": {"device": "screenWidth"}},
      "getDisplayHeight": {"returns": {"device": "screenHeight"}},
      "getDisplayWidth": {"returns": {"device": "screenWidth"}},
      "getStatusbarHeight": {"returns": 0},
      "GetKeyboardHeight": {"returns": {"device": "keyboardHeight"}},
      "GetWindowVisibleBottom": {"returns": {"device": "visibleHeight"}}
    }
  }
})json";

constexpr std::string_view kOutsideServices = R"json({
  "com.kelvo.support.AdjustProxy": {"methods": {"trackEvent": {}}},
  "com.kelvo.Facebook.FacebookLogger": {
    "methods": {
      "logCustomEvent": {}, "logAchieveLevelEvent": {}, "logCompleteRegistrationEvent": {},
      "logCompleteTutorialEvent": {}, "logUnlockAchievementEvent": {},
      "logAddPaymentInfoEvent": {}, "logPurchaseWithUSD": {}
    }
  },
  "com.kelvo.Firebase.FirebaseProxy": {
    "methods": {"InitSdk": {}, "LogEvent": {}, "SetConsent": {}, "GetToken": {"returns": "push-1"}}
  },
  "com.firebase.client.App": {
    "methods": {"checkAndFixDependencies": {"calls": [{"method": "onSuccess", "arguments": [0]}]}}
  },
  "com.firebase.client.CrashReports": {"methods": {"setUserId": {}, "setCollectionEnabled": {}}},
  "com.firebase.client.RemoteConfig": {
    "fields": {
      "lastFetchStatus": 0, "lastFetchFailureReason": 0, "throttledEndTime": 0, "fetchTime": 0,
      "defaultCacheExpiration": 43200, "fetchTimeout": 60, "minimumFetchInterval": 43200
    },
    "methods": {
      "fetch": {"calls": [{"method": "onSuccess", "arguments": [0]}]},
      "activate": {"calls": [{"method": "onSuccess", "arguments": [0]}]},
      "getKeys": {"returns": []}, "getString": {"returns": ""}, "getBoolean": {"returns": false},
      "getDouble": {"returns": 0.0}, "getLong": {"returns": {"long": 0}}
    }
  },
  "com.meituan.android.walle.WalleChannelReader": {"methods": {"getChannel": {}}}
})json";

const bool kKnown = scenix::ScriptedJava::AddLibrary(kPublisher) &&
                    scenix::ScriptedJava::AddLibrary(kOutsideServices);

}  // namespace
}  // namespace Druv::Android
