// How the SDK's answers find their way from Java's thread to the scripts.

#include <mutex>

#include "platform/java/java_calls.h"
#include "platform/sdk/test_sdk.h"
#include "platform/services/deep_link.h"

namespace Kelvo {
namespace {

using scenix::ScriptedJava;
using scenix::Value;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

constexpr char kLogin[] = "IKelvoSdkLoginCallback";
constexpr char kBinding[] = "IKelvoBindingCallback";
constexpr char kEmail[] = "IKelvoSDKEmailCallback";
constexpr int32_t kCancelled = 1001;

Value User(int32_t id, Value session = "token") {
  const auto user = scenix::JavaWorld::Get().Construct("com.kelvo.sdk.UserInfo");
  user->SetField("userId", id);
  user->SetField("session", std::move(session));
  user->SetField("emailInfo", scenix::Format("mail of {0}", id));
  return scenix::ToValue(user);
}

using SdkAnswers = StartedSdk;

TEST_F(SdkAnswers, TellHowALoginEnded) {
  Wrapper(R"("guestLogin": {})");
  Run("sdk:Login(note, 'guestLogin')");
  Answer(kLogin, "onLogin", {User(1234)});
  Answer(kLogin, "onLogin", {User(1234, {})});
  Answer(kLogin, "onError", {kCancelled, "back"});
  Answer(kLogin, "onError", {5, "offline"});
  Answer(kLogin, "onLogin", {Value()});
  ScriptedJava::Get().Wait();
  EXPECT_THAT(Heard(0), IsEmpty());
  EXPECT_THAT(Heard(1), ElementsAre("0|nil|token|1234|{}|0", "2|Failed to get token|nil|nil|nil|0",
                                    "1|back|nil|nil|nil|0", "2|offline|nil|nil|nil|0"));
  EXPECT_THAT(log.Take(), Contains(StartsWith("Error: KelvoCallback onLogin: ")));
}

TEST_F(SdkAnswers, NameTheUserOfTheLastLoginByTheSdksOwnWays) {
  Wrapper(R"("guestLogin": {}, "channelSwitchAccount": {}, "emailLogin": {})");
  const auto bound = [] {
    Heard();
    Run("sdk:UserBind(3, note)");
    return Heard();
  };
  EXPECT_THAT(bound(), ElementsAre(R"(true|0||{"user":0,"partner_id":3})"));
  Run("sdk:Login(note, 'guestLogin')");
  Answer(kLogin, "onLogin", {User(1234)});
  EXPECT_THAT(bound(), ElementsAre(R"(true|0||{"user":1234,"partner_id":3})"));

  for (const char* other :
       {"sdk:ChannelSwitchAccount(note)", "sdk:EmailSendLogin('a@b', '1', note, note)"}) {
    Run(std::string("sdk.emailInfo = '' ") + other);
    Answer(kLogin, "onLogin", {User(99)});
    EXPECT_THAT(bound(), ElementsAre(HasSubstr("1234")));
    EXPECT_EQ(Eval("sdk.emailInfo"), "mail of 99");
  }
}

TEST_F(SdkAnswers, TellWhyABindingFailed) {
  Run("sdk:UserBindingCallback(note)");
  Answer(kBinding, "hasBound");
  Answer(kBinding, "onError", {"no"});
  Answer(kBinding, "onSuccess", {User(1)});
  EXPECT_THAT(Heard(), ElementsAre("false|1|nil|nil", "false|2|nil|nil", "true|0||"));
}

TEST_F(SdkAnswers, AboutTheSessionReportACallerThatFails) {
  Run("sdk:getLatestSession(note) sdk:ChannelInitCallback(note)");
  Answer("IKelvoSessionCallback", "failure", {4, Value()});
  Answer(kLogin, "onSwitch", {"other"});
  EXPECT_THAT(Heard(), ElementsAre("true|0|session-1", "false|4|", "other"));
  Run("sdk:getLatestSession(function() error('bad', 0) end)");
  Step();
  EXPECT_THAT(log.Take(), Contains("Error: KelvoCallback getLatestSession: bad"));
  EXPECT_THAT(Calls(),
              Contains(R"(trackEvent(String last_session_valid, String {"message":"bad"}))"));
}

TEST_F(SdkAnswers, GoThroughTheStepsOfEmailWithoutLoggingTheCode) {
  Wrapper(R"("emailCheck": {}, "emailBinding": {}, "emailLogin": {})");
  Run("sdk:EmailSendCheck('a@b', '7731', note)");
  Answer(kEmail, "onError", {1, 8, "early"});
  Answer(kEmail, "onEmailCheckSuccess", {true, 5, 6, "ok"});
  EXPECT_THAT(Heard(), ElementsAre("true|2|6|ok"));
  Run("sdk:EmailSendCode('a@b', 4, note)");
  Answer(kEmail, "onError", {1, 8, "late"});
  EXPECT_THAT(Heard(), ElementsAre("true|4|0|", "false|1|8|late"));

  Run(R"(sdk:EmailSendBinding('"a"@b', '7731', 1, note, note))");
  Answer(kEmail, "onEmailBindSuccess", {3});
  Answer(kBinding, "onSuccess", {User(1)});
  EXPECT_THAT(Heard(),
              ElementsAre(R"(true|"a"@b|7731|3)", R"(true|0||{"user":0,"email":"\"a\"@b"})"));

  Run("sdk:EmailSendLogin('a@b', '7731', note, nil)");
  Answer(kEmail, "onEmailLoginSuccess", {3});
  Answer(kLogin, "onError", {kCancelled, "back"});
  EXPECT_THAT(Heard(), ElementsAre("true|a@b|7731|3"));

  const Lines lines = log.Take();
  EXPECT_THAT(lines, Contains(StartsWith("Error: IKelvoSDKEmailCallback onError: ")).Times(1));
  EXPECT_THAT(lines, Not(Contains(testing::AnyOf(HasSubstr("7731"), StartsWith("Warning")))));
}

TEST_F(SdkAnswers, ToPurchasesReachEachItsOwnBuyer) {
  Wrapper(
      R"("pay": {}, "brixPay": {"calls": [{"method": "onErrorResponse", "arguments": [3, null]}]})");
  Run(R"(function buyer(name) return function(...) note(name, ...) end end
         sdk:PayOrder(1, 'u', '9', 'gem', 'no1', 'sig', true, 5, buyer 'first', 'r'))");
  // Java answers the first only when the second has been asked for.
  std::mutex held;
  held.lock();
  const auto waiting =
      scenix::JavaWorld::Get().MakeProxy("java.lang.Runnable", {{"run", [&](auto) {
                                                                   const std::lock_guard lock(held);
                                                                   return Value();
                                                                 }}});
  Druv::Android::CurrentActivity()->Call("runOnUiThread", waiting);
  Answer("IKelvoSdkPayCallback", "onResponse", {2000, "no1"});
  Run("sdk:BrixPay(1, 'u', '9', 'gem', 'no2', 'sig', true, 5, buyer 'second', 'r', 'EUR', '')");
  held.unlock();
  EXPECT_THAT(Heard(), ElementsAre("first|true|2000|no1", "second|false|3|"));
}

TEST_F(SdkAnswers, WithATextComeAFrameLaterAndToTheLastCallerWhoseCallWentThrough) {
  const struct {
    std::string request, method, interfaceName, success;
    scenix::ValueList error;
  } cases[] = {
      {"sdk:SetProductIds('a,b', ",
       "SetProductIds",
       "IKelvoSdkProductsInfoCallback",
       "[]",
       {1, "sorry"}},
      {"sdk:OpenProlicy(", "OpenPrivacyPolicy", "IKelvoPrivacyCallback", "agree", {"sorry"}},
      {"sdk:OpenCMP(", "OpenCMP", "IKelvoCMPCallback", "{}", {"sorry"}}};
  for (const auto& one : cases) {
    Run(one.request + "note)");
    EXPECT_THAT(Heard(1), IsEmpty());
    EXPECT_THAT(Heard(1), ElementsAre(one.success));
    Wrapper('"' + one.method + R"(": {"throws": "busy"})");
    Run(one.request + "error)");
    Answer(one.interfaceName, "onError", one.error);
    EXPECT_THAT(Heard(), ElementsAre("sorry"));
  }
}

TEST_F(SdkAnswers, AboutProductsPicturesAndHelpCarryWhatJavaSaid) {
  Run(R"(sdk:QueryGoogleProductInfoById('gem', note) sdk:GetImageReviewStatus('1', note)
         sdk:UploadImage('u', 'a', 'p', 's', 'i', 'n', 1, '1', false, note) sdk:ShareFacebook('u'))");
  EXPECT_THAT(Heard(), ElementsAre("true|0|{}", "true|0|{}", "true|0|{}"));
  Answer("IKelvoQueryDetailCallback", "failed", {4});
  Answer("IKelvoUploadImageCallback", "onError", {5, Value()});
  Answer("IKelvoImageStatusResultCallback", "onError", {6, "rude"});
  Answer("IKelvoShareCallback", "onCancel");
  EXPECT_THAT(Heard(), ElementsAre("false|4|", "false|5|", "false|6|rude"));
  EXPECT_THAT(log.Take(), Contains("Warning: KelvoCallback facebook share cancel"));

  Run("sdk:AIHelpInit('k', 'd', 'a', nil, error)");
  Step();
  Run("sdk:AIHelpInit('k', 'd', 'a', function() note 'ready' end, note)");
  Answer("IKelvoSDKAIHelpOnMessageCountArrivedCallback", "onMessageCountArrived", {2});
  EXPECT_THAT(Heard(), ElementsAre("ready", "2"));
}

TEST_F(SdkAnswers, OfTheActivityNeedNoQueue) {
  global::DeepLink::GetDeepLink()->clear();
  Run(R"(CS.scenix.SceneObject.Find('KelvoHelper'):SetActive(false)
         sdk:RegisterOnUserActivity(function() note(#CS.DeepLink.GetDeepLink()) end)
         sdk:RegisterOnGooglePointData(function() note 'points' end))");
  ScriptedJava& java = ScriptedJava::Get();
  for (int i = 0; i < 2; ++i)
    java.CallProxy("com.kelvo.ext.DeepLinkCallback", "OnUserActivity", {"game://gift"});
  java.CallProxy("com.kelvo.ext.CommonCallback", "OnConfigurationChanged");
  java.CallProxy("com.kelvo.ext.CommonCallback", "OnGooglePointData");
  EXPECT_THAT(Heard(4), ElementsAre("1", "2", "points"));
  EXPECT_THAT(*global::DeepLink::GetDeepLink(), ElementsAre("game://gift", "game://gift"));
}

}  // namespace
}  // namespace Kelvo
