/*
 * Checks how the SDK bridge starts on a scripted phone and how callbacks get from other threads to
 * the game's frames. The start tests script Java's answers, ask for the instance, and compare the
 * recorded Java calls and log lines with what is expected. The queue tests need no bridge: they
 * create the KelvoHelper object themselves and advance frames with Step.
 */
#include <thread>

#include "engine/asset/asset.h"
#include "engine/scene/scene_object.h"
#include "platform/sdk/kelvo_helper.h"
#include "platform/sdk/kelvo_sdk.h"
#include "platform/test_phone.h"

namespace Kelvo {
namespace {

using scenix::SceneObject;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

using SdkStart = Druv::Script::Phone;

// The exact list proves that the second Instance() starts nothing again. Java answers rsid() with
// nothing here, which ends up as an empty first_rsid.
TEST_F(SdkStart, HappensOnceAndTellsWhereThePlayerCameFrom) {
  Java(R"({"com.kelvo.support.KelvoSDKWrapper": {"methods": {"rsid": {}}}})");
  EXPECT_EQ(KelvoSDK::Instance(), KelvoSDK::Instance());
  EXPECT_THAT(
      Calls(),
      ElementsAre("setLogcat(boolean False)", "RegisterDeepLink(com.kelvo.ext.DeepLinkCallback)",
                  "RegisterCommonCallback(com.kelvo.ext.CommonCallback)", "radid()", "rsid()",
                  R"(userSetOnce(String {"first_pid":7,"first_pid_name":"",)"
                  R"("first_radid":"organic","first_rsid":""}))"));
  EXPECT_TRUE(SceneObject::Find("KelvoHelper"));
}

// The first attempt throws and leaves no instance, so the next one starts afresh. That one meets
// two failures but still yields a bridge, and it is kept even when Java works again.
TEST_F(SdkStart, IsTriedAgainOnlyWhenThereWasNoBridge) {
  Java(R"({"com.kelvo.sdk.callback.KelvoCallBackCode": null})");
  EXPECT_THROW(KelvoSDK::Instance(), scenix::JavaError);
  EXPECT_EQ(KelvoSDK::Find(), nullptr);

  Java(R"({"org.scenix.GameActivity": {"methods": {
    "RegisterDeepLink": {"throws": "no links"}, "RegisterCommonCallback": {"throws": "no events"}}}})");
  const auto sdk = KelvoSDK::Instance();
  EXPECT_THAT(log.Take(),
              ElementsAre("Warning: Kelvo SDK set Logcat: False",
                          "Error: Java call failed: RegisterAndroidDeepLink() error: no links",
                          "Log: Kelvo Init Exception: no events"));
  Java("{}");
  EXPECT_EQ(KelvoSDK::Instance(), sdk);
  Run("CS.Kelvo.KelvoSDK.Instance:Login(note, 'guestLogin')");
  EXPECT_THAT(Calls(), Contains(StartsWith("guestLogin")));
  EXPECT_THAT(Heard(), IsEmpty());  // there is no queue
}

TEST_F(SdkStart, FailsWithoutThePackagesConfiguration) {
  scenix::Resources::Close();
  EXPECT_NE(KelvoSDK::Instance(), nullptr);
  // The bridge exists although its start was cut short, so a non-null instance doesn't mean that
  // init is true.
  EXPECT_FALSE(KelvoSDK::init);
  EXPECT_THAT(log.Take(),
              Contains("Log: Kelvo Init Exception: the package has no text \"game_config\""));
}

TEST_F(SdkStart, LeavesABridgeWhoseOperationsScriptsCanReplace) {
  const auto sdk = KelvoSDK::Instance();
  Run("hotfix(CS.Kelvo.KelvoSDK_Android, 'TrackEvent', function(self, ...) note(...) end)");
  sdk->TrackEvent("tap", "{}");
  // Takes the replacement away again, as it was put on the class and not on this one object.
  Run("hotfix(CS.Kelvo.KelvoSDK_Android, 'TrackEvent', nil)");
  EXPECT_THAT(Heard(0), ElementsAre("tap|{}"));
}

struct DistributorsBuild : Druv::Script::Phone {
  // The key 7 is the first_pid that the first test sees, so the file lists this very phone's
  // channel.
  DistributorsBuild() : Phone(Files{{"resources/distrib_channels.json", R"({"7": 0})"}}) {}
};

TEST_F(DistributorsBuild, HasNoRegions) {
  KelvoSDK::Instance();
  // Discards the calls made by the start, so that only those of SetRegion would be left.
  Calls();
  KelvoSDK::Instance()->SetRegion(2);
  EXPECT_THAT(Calls(), IsEmpty());
}

using SdkQueue = Druv::Script::Phone;

// A callback queued before the object exists is dropped. In the first frame "a" and "b" run
// despite the empty and the throwing callback between them; "c", queued while "a" runs, waits for
// the second.
TEST_F(SdkQueue, RunsAllThatWaitsInOneFrameWhateverFails) {
  std::string order;
  KelvoHelper::RunOnGameThread([&] { order += "too early"; });
  KelvoHelper::CreateObject();
  std::thread([&] {
    KelvoHelper::RunOnGameThread([&] {
      order += "a";
      KelvoHelper::RunOnGameThread([&] { order += "c"; });
    });
    KelvoHelper::RunOnGameThread({});
    KelvoHelper::RunOnGameThread([] { throw scenix::Error("broken"); });
    KelvoHelper::RunOnGameThread([&] { order += "b"; });
  }).join();
  Step();
  EXPECT_EQ(order, "ab");
  Step();
  EXPECT_EQ(order, "abc");
  EXPECT_THAT(log.Take(), ElementsAre("Warning: Failed to invoke callback: broken"));
}

TEST_F(SdkQueue, EndsWithItsComponentEvenFromInside) {
  KelvoHelper::CreateObject();
  const auto never = [] { ADD_FAILURE(); };
  KelvoHelper::RunOnGameThread([&] {
    KelvoHelper::RunOnGameThread(never);
    scenix::DestroyImmediate(SceneObject::Find("KelvoHelper"));
    KelvoHelper::RunOnGameThread(never);
  });
  // Waits behind the callback that destroys the object, so it would run in the same frame if the
  // queue outlived its component. The new object and the last Step show that nothing is carried
  // over.
  KelvoHelper::RunOnGameThread(never);
  Step();
  KelvoHelper::CreateObject();
  Step();
}

}  // namespace
}  // namespace Kelvo
