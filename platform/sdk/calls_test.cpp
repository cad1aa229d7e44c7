// What each operation hands to Java, and what it does when Java fails.

#include "platform/sdk/test_sdk.h"

namespace Kelvo {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

using SdkCalls = StartedSdk;

TEST_F(SdkCalls, ReachJavaWithTheirArgumentsInJavasOrderAndTypes) {
  const struct {
    std::string script;
    std::string call;
  } cases[] = {
      {"CallSDKInit()", "init(org.scenix.GameActivity)"},
      {"CallSDKonPauseonResume('onPause')", "onPause()"},
      {"ThirdLogin(note)", "thridLogin(IKelvoSdkLoginCallback)"},
      {"UserBind(3, note)", "userBind(int 2, IKelvoBindingCallback)"},
      {"EmailSendCheck('a@b', '12', note)",
       "emailCheck(String a@b, String 12, int 2, IKelvoSDKEmailCallback)"},
      {"EmailSendLogin('a@b', '12', note, note)",
       "emailLogin(String a@b, String 12, int 0, IKelvoSdkLoginCallback)"},
      {"PayOrder(1, 'u', '9', 'gem', 'no', 'sig', true, 5, note, 'r')",
       "pay(int 1, String u, String 9, String gem, String no, String sig, String r, String USD, "
       "String , IKelvoSdkPayCallback)"},
      {"PayOrderWithExtParam(1, 'u', '9', 'gem', 'no', 'sig', true, 5, note, 'r', 'EUR', 'x')",
       "pay(int 1, String u, String 9, String gem, String no, String sig, String r, String EUR, "
       "String x, IKelvoSdkPayCallback)"},
      {"BrixPay(1, 'u', '9', 'gem', 'no', 'sig', true, 5, note, 'r', 'EUR', 'url')",
       "brixPay(int 1, String u, String 9, String gem, String no, String sig, String r, String "
       "EUR, IKelvoSdkPayCallback, String url)"},
      {"UserEvent(1, 2, 'Ann', 3, 'u', 'tap', nil)",
       "userEvent(int 1, int 2, String Ann, int 3, String u, String tap, null)"},
      {"TrackCreateRole(1, 's', 2, 'Ann', 3, 4, 5, 6, 'u')",
       "trackCreateRole(int 1, String s, double 2, String Ann, int 3, int 4, int 5, int 6, String "
       "u, String )"},
      {"StartTrackWithUniqueId(1, 2, 'Ann', 3, 4, 5, 'id')",
       "startTrack(int 1, double 2, String Ann, int 3, int 4, int 5, String id)"},
      {"UserAddSingle('gold', 9007199254740993LL)", "userAdd(String gold, long 9007199254740993)"},
      {"ChannelSDKReport('e', '{}')", "channelSDKReport(String e, String {})"},
      {"logPurchaseWithUSD(4.99, 'gem')", "logPurchaseWithUSD(double 4.99, String gem)"},
      {"AIHelpInit('k', 'd', 'a', note, note)",
       "aiHelpInit(org.scenix.GameActivity, String k, String d, String a, IKelvoSDKCallback, "
       "IKelvoSDKAIHelpOnMessageCountArrivedCallback)"},
      {"AIHelpConversation(3)", "aiHelpShowConversation(int 3)"},
      {"OpenH5Url_IsFullScreen('u', true)", "openH5Url(String u, boolean False)"},
      {"SaveImageToGallery('abc', 1)", "saveImageToGallery(org.scenix.GameActivity, byte[] of 3)"},
  };
  for (const auto& [script, call] : cases) {
    Run("sdk:" + script);
    scenix::ScriptedJava::Get().Wait();  // an answer may ask Java further things
    EXPECT_EQ(Calls().at(0), call);
  }
}

// Calls every operation that scripts have with arguments of the right kinds.
TEST_F(SdkCalls, AllFindTheirMethodOnTheDefaultPhone) {
  using Form = scenix::TypeInfo::Form;
  int called = 0;
  for (const scenix::MethodInfo& method :
       scenix::Class::Find("Kelvo.KelvoSDK_Android")->GetMethods()) {
    if (method.name.find("Static") != std::string::npos || method.name == "RunOnUIThread") continue;
    std::vector<std::string> arguments;
    for (const scenix::Parameter& parameter : method.type->parameters) {
      const Form form = parameter.type->form;
      arguments.push_back(form == Form::Callback       ? "note"
                          : form == Form::Bool         ? "true"
                          : parameter.type->IsNumber() ? "1"
                                                       : "'guestLogin'");
    }
    if (method.name == "CallSDKonPauseonResume") arguments = {"'onResume'"};
    if (method.name == "GetPluginClassInstance") arguments = {"'android.view.View'"};
    Run(scenix::Format("sdk:{0}({1})", method.name, scenix::Join(arguments, ", ")));
    ++called;
  }
  Step(3);
  EXPECT_GT(called, 160);
  EXPECT_THAT(
      log.Take(),
      testing::Not(Contains(testing::AnyOf(HasSubstr("java.lang"), StartsWith("Exception")))));
  EXPECT_THAT(Calls(), testing::Not(Contains(HasSubstr("java.lang"))));
}

TEST_F(SdkCalls, ThatFailAreLoggedAndGiveNothing) {
  Java(R"({"com.kelvo.support.KelvoSDKWrapper": null, "org.scenix.GameActivity": null})");
  const struct {
    std::string script;
    std::string result;
    std::string line;
  } cases[] = {
      {"GetUUID()", "nil", "Error: Java call failed: GetUUID() error: java.lang."},
      {"GetThirdUserInfo()", "", "Error: GetThirdUserInfo: java.lang."},
      {"GetCurrentUser()", "", "Warning: currentUser:java.lang."},
      {"Visitor()", "false", "Error: java.lang."},
      {"GetProductIds()", "nil", "Error: GetProductIds error: java.lang."},
      {"GetLocalRegionID()", "0", "Error: GetLocalRegionID: java.lang."},
      {"GetPackageName()", "", "Error: GetPackageName error: java.lang."},
      {"AIHelpInit('k', 'd', 'a', note, note)", "false", "Error: AIHelp Init: java.lang."},
      {"GetExtParams(note)", "",
       "Warning: KelvoSDK_Android_overseas GetExtParams Exception : java"},
  };
  for (const auto& [script, result, line] : cases) {
    EXPECT_EQ(Eval("sdk:" + script), result);
    EXPECT_THAT(log.Take(), ElementsAre(StartsWith(line)));
  }
  EXPECT_THAT(Heard(0), ElementsAre("not support"));
  EXPECT_THAT(Eval("sdk:IsSimulator()"), StartsWith("error"));
  EXPECT_THAT(Eval("sdk:SetRegion(2)"), HasSubstr("GameActivity"));
  EXPECT_THAT(log.Take(), ElementsAre("Warning: setRegion: 2", HasSubstr("SetRegion() error")));
}

TEST_F(SdkCalls, ThatFailAreReportedWhereMoneyOrLoginsAreLost) {
  Wrapper(
      R"("guestLogin": {"throws": "a \"fault\""}, "pay": {"throws": "x"}, "getLatestSession": {"throws": "y"})");
  Run(R"(sdk:Login(note, 'guestLogin') sdk:getLatestSession(note)
         sdk:PayOrder(1, 'u', '9', 'gem', 'no', 'sig', true, 5, note, 'r')
         sdk:PluginLogInstCallStatic('logNothing', {}))");
  EXPECT_THAT(Calls(),
              testing::IsSupersetOf(
                  {R"(trackEvent(String PluginInstCallStatic, String {"message":"a \"fault\""}))",
                   R"(trackEvent(String pay_str_call_catch_e, String {"message":"x"}))",
                   R"(trackEvent(String getLatestSession, String {"message":"y"}))"}));
  EXPECT_THAT(log.Take(), ElementsAre(StartsWith("Error: FacebookLogger logNothing error: ")));
  EXPECT_THAT(Heard(), IsEmpty());
}

TEST_F(SdkCalls, OfOtherEditionsOrSwitchedOffStayAwayFromJava) {
  Run(R"(sdk:OneKeyLogin('a', 'b', note) sdk:IdAuth(true, note) sdk:IdAuth('a', 'b', note)
         sdk:TrackUpdateBegin() sdk:logPurchase(1, 'USD', 'gem') note(sdk:SessionValid())
         note(sdk:SaveImageToGallery('', 0))
         sdk.isEnableAIHelp = false
         note(sdk:AIHelpInit('k', 'd', 'a', note, note)) sdk:AIHelpConversation(1) sdk:ChannelCustomer())");
  EXPECT_THAT(Calls(), ElementsAre("showCustomerService()"));
  EXPECT_THAT(Heard(), ElementsAre("false", "false", "false"));
  EXPECT_THAT(log.Take(),
              ElementsAre("Warning: overseas 不支持 OneKeyLogin", "Warning: nothing to do",
                          "Warning: overseas 不支持 IdAuth", "Warning: overseas 不支持",
                          "Error: overseas 不支持 SessionValid"));
}

TEST_F(SdkCalls, ByNameConvertTheScriptsValues) {
  Java(R"({"a.B": {"methods": {"m": {}}}})");
  Run("sdk:CallStatic('a.B', 'm', {'I', 'Z', 'F', 'D', 'J', '', 'C', 'S'}, {5, 'true', 2, '1.5', "
      "2.5, 7, 'A', -3})");
  EXPECT_THAT(
      Calls(),
      ElementsAre("m(int 5, boolean True, float 2, double 1.5, long 2, long 7, int 65, int -3)"));
  Run("sdk:CallStatic('a.B', 'm', {'X'}, {5})");
  EXPECT_THAT(Calls(), ElementsAre("m(long 5)"));
  EXPECT_THAT(log.Take(), ElementsAre("Error: 不支持的格式"));

  for (const std::string wrong :
       {"{'I', 'I'}, {5}", "{'B'}, {256}", "{'J'}, {'five'}", "{'J'}, {1e30}"}) {
    Run("sdk:CallStatic('a.B', 'm', " + wrong + ")");
    EXPECT_THAT(log.Take(), ElementsAre(StartsWith("Error: m exception:"))) << wrong;
  }
  Run("sdk:CallStatic('a.C', 'm', {}, {})");
  EXPECT_THAT(log.Take(),
              ElementsAre(EndsWith("a.C"), "Error: CallStatic javaClass is null, name:a.C"));
  EXPECT_THAT(Calls(), IsEmpty());
}

}  // namespace
}  // namespace Kelvo
