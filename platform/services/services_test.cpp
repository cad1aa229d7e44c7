#include <thread>

#include "engine/device/preferences.h"
#include "engine/scene/scene_object.h"
#include "platform/services/channel.h"
#include "platform/services/firebase.h"
#include "platform/services/firebase_lua_bridge.h"
#include "platform/services/logcat_manager.h"
#include "platform/test_phone.h"

namespace Druv::Script {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

struct Services : Phone {
  Services() {
    Run("Firebase, Facebook = CS.com.firebase.sdk.Firebase, CS.com.kelvo.sdk.Facebook");
  }
};

TEST_F(Services, DropEventsUntilTheyHaveStarted) {
  constexpr char kEvents[] =
      R"(Firebase.LogEvent('k', 'v') Firebase.SetConsent(1, 0, 1, 0) Firebase.SetUserId('u')
    Facebook.logCustomEventWithRechargeValue('buy', 'USD', 4.99) Facebook.LogPurchaseWithUSD(1, 'g', 'USD'))";
  Java(
      R"({"com.kelvo.Facebook.FacebookLogger": null, "com.kelvo.Firebase.FirebaseProxy": {"methods": {"InitSdk": {"throws": "no"}}}})");
  Run("Firebase.Init() Facebook.Init()");
  Run(kEvents);
  EXPECT_THAT(Calls(), ElementsAre("InitSdk()", "setUserId(String u)"));
  EXPECT_THAT(log.Take(), Contains(StartsWith("Error")).Times(2));

  Java("{}");
  Run("Firebase.Init() Facebook.Init()");
  Run(kEvents);
  EXPECT_THAT(Calls(),
              ElementsAre("InitSdk()", "LogEvent(String k, String v)",
                          "SetConsent(int 1, int 0, int 1, int 0)", "setUserId(String u)",
                          "logCustomEvent(String buy, String fb_currency:USD,_valueToSum:4.99)"));
}

TEST_F(Services, ActivateTheRemoteConfigurationOnlyAfterAGoodFetch) {
  const struct {
    std::string fields;
    std::string callback;
    std::string lastLine;
    size_t answers;
  } cases[] = {
      {R"("fetchTime": 86400)", "note",
       "Log: Remote data loaded and ready (last fetch time 1970-01-02 00:00:00).", 1},
      {"", "nil", "Log: firebase completedCallback is null!!!", 0},
      {R"("lastFetchStatus": 1, "lastFetchFailureReason": 1, "throttledEndTime": 60)", "note",
       "Error: firebase Fetch throttled until 1970-01-01 00:01:00", 0},
      {R"("lastFetchStatus": 1, "lastFetchFailureReason": 2)", "note",
       "Error: firebase Fetch failed for unknown reason", 0},
      {R"("lastFetchStatus": 1)", "note", "Log: firebase LastFetchStatus!Failure", 0},
      {R"("lastFetchStatus": 2)", "note", "Error: firebase Latest Fetch call still pending.", 0},
  };
  for (const auto& one : cases) {
    Java(
        R"({"com.firebase.client.RemoteConfig": {"methods": {"activate": {"calls": [{"method": "onFailure"}]}}, "fields": {)" +
        one.fields + "}}}");
    Run("task = Firebase.FetchDataAsync(" + one.callback + ")");
    EXPECT_EQ(Eval("task.isDone"), "false");
    EXPECT_EQ(Heard().size(), one.answers);
    EXPECT_EQ(log.Take().back(), one.lastLine);
    EXPECT_EQ(Eval("task.isDone"), "true");
  }
}

TEST_F(Services, ReportCrashesOnceTheirDependenciesAreThere) {
  Java(
      R"({"com.firebase.client.App": {"methods": {"checkAndFixDependencies": {"calls": [{"method": "onSuccess", "arguments": [6]}]}}}})");
  Run("Firebase.CheckDependenciesAsync(note)");
  EXPECT_THAT(Heard(), IsEmpty());
  EXPECT_EQ(log.Take().back(),
            "Error: firebase Could not resolve all Firebase dependencies: UnavailableMissing");

  Java("{}");
  Run("Firebase.OpenCrash() Firebase.Init() Firebase.CheckDependenciesAsync(note)");
  EXPECT_EQ(Heard().size(), 1u);
  EXPECT_THAT(Calls(), Contains("setCollectionEnabled(boolean True)"));
  EXPECT_EQ(log.Take().back(), "Log: ScenixEngine ThrowExceptionForFirebaseTest!!!");

  scenix::SceneObject::Create("Firebase")->AddComponent<com::firebase::sdk::Firebase>();
  std::vector<int> failed;
  for (int frame = 0; frame < 130; ++frame) {
    Step();
    if (!log.Take().empty()) failed.push_back(frame);
  }
  EXPECT_THAT(failed, ElementsAre(0, 61, 122));
  scenix::Preferences::DeleteAll();
  Run("Firebase.Init()");
}

TEST_F(Services, HandPushMessagesToEveryHandler) {
  Run(R"(local bridge = CS.Druv.Script.FirebaseLuaBridge
         bridge.RegisterMessageHandler(note) bridge.RegisterMessageHandler(note)
         bridge.HandleStart = function() note 'started' end)");
  FirebaseLuaBridge::OnTokenReceived("nobody listens");
  FirebaseLuaBridge::Start();
  FirebaseLuaBridge::OnMessageReceived("title", "body", "from", std::nullopt, "");
  EXPECT_THAT(Heard(0), ElementsAre("started", "title|body|from|nil|", "title|body|from|nil|"));
  FirebaseLuaBridge::HandleMessageReceived.Clear();
  FirebaseLuaBridge::HandleStart = {};
}

TEST_F(Services, FilterTheSystemsLogOnItsReadersThread) {
  auto& logcat = *com::vuro::logcat::LogcatManager::Instance();
  Lines passed;
  logcat.logMessageReceivedThreaded.Add(
      [&, main = std::this_thread::get_id()](const std::string& line) {
        if (std::this_thread::get_id() != main) passed.push_back(line);
      });
  const auto write = [](const char* line) {
    scenix::ScriptedJava::Get().CallProxy("com.kelvo.sample.logcat.ILogcatCallback", "onReceiveLog",
                                          {line});
    scenix::ScriptedJava::Get().Wait();
  };
  ASSERT_TRUE(logcat.isEnable());
  logcat.Start();
  write("before");
  for (const char* pattern : {"42", "game", "42"}) logcat.AddPattern(pattern);
  write("42 game");
  write("43 other");
  logcat.ClearPattern();
  logcat.Destroy();
  logcat.logMessageReceivedThreaded.Clear();
  EXPECT_THAT(passed, ElementsAre("before", "42 game"));
  EXPECT_THAT(log.Take(),
              ElementsAre("Log: AddPattern:42", "Log: AddPattern:game", "Log: ClearPattern"));
  EXPECT_EQ(Calls().back(), "destroy()");

  Java(R"({"com.kelvo.sample.logcat.LogcatManager": null})");
  EXPECT_FALSE(logcat.isEnable());
  Java("{}");
  scenix::Preferences::SetInt("LogcatMgrOff", 1);
  EXPECT_FALSE(logcat.isEnable());
}

TEST_F(Services, TellAChannelFromNoneAndFromAFailure) {
  for (const auto& [answer, channel] :
       {std::pair{R"({"returns": "shop"})", "shop"}, {"{}", "nil"}, {R"({"throws": "x"})", ""}}) {
    Java(std::string(
             R"({"com.meituan.android.walle.WalleChannelReader": {"methods": {"getChannel": )") +
         answer + "}}}");
    EXPECT_EQ(Eval("CS.walle.WalleChannelReader.getChannel()"), channel);
  }
  EXPECT_THAT(log.Take(), ElementsAre("Warning: WalleChannelReader: x"));
}

struct CrashSettings : Phone {
  CrashSettings()
      : Phone(Files{{"resources/crashes.data.json",
                     R"({"class": "com.bugly.sdk.BuglyChannelAsset", "fields": {"buglyCfg":
    {"channelCfgLst": [{"channelTag": "shop", "appID": "1"}, {"channelTag": "shop", "appID": "2"}]}}})"}}) {
  }
};

TEST_F(CrashSettings, AreTheFirstOfTheChannel) {
  const auto asset = scenix::Resources::Load<com::bugly::sdk::BuglyChannelAsset>("crashes");
  EXPECT_EQ(asset->GetBuglyChannelCfg("shop").value().appID, "1");
  EXPECT_FALSE(asset->GetBuglyChannelCfg("Shop"));
  EXPECT_FALSE(com::bugly::sdk::BuglyCfg().GetBuglyChannelCfg("shop"));
  EXPECT_THAT(log.Take(), ElementsAre("Error: BuglyCfg channelTag 配置错误:Shop",
                                      "Error: 未配置 Bugly 渠道数据"));
}

}  // namespace
}  // namespace Druv::Script
