// The components that watch the phone: its frame rate, its place and its life cycle.

#include <filesystem>

#include "core/logging/log_debug.h"
#include "engine/base/file.h"
#include "engine/scene/scene_object.h"
#include "platform/device/gps.h"
#include "platform/device/mini_sdk.h"
#include "platform/device/utility_manager.h"
#include "platform/test_phone.h"

namespace global {
namespace {

using Druv::Base::LogDebug;
using scenix::FrameLoop;
using scenix::SceneObject;
using testing::ElementsAre;
using testing::HasSubstr;

using PhoneComponents = Druv::Script::Phone;

// The first frame takes no time but counts: eight frames of 1/15 s pass half a second, and twice
// the nine frames is 18.
TEST_F(PhoneComponents, CountTwiceTheFramesOfHalfASecond) {
  const auto counter = SceneObject::Create("Fps")->AddComponent<Utility::FPSCounter>();
  Step(1, 0);
  Step(8, 1 / 15.0);
  EXPECT_EQ(counter->GetCurrentFps(), 18u);
  // One frame of three seconds ends a measurement by itself: twice one is 2. Two measurements so
  // far make the total 18 + 2 = 20.
  Step(1, 3);
  EXPECT_THAT((std::vector{counter->GetMinFps(), counter->GetMaxFps(), counter->GetFpsCount(),
                           counter->GetTotalFps()}),
              ElementsAre(2, 18, 2, 20));
  // Clean forgets the extremes but not the current rate. The next two frames of 0.3 s give 4, now
  // both minimum and maximum.
  counter->Clean();
  EXPECT_EQ(counter->GetCurrentFps(), 2u);
  Step(2, 0.3);
  EXPECT_THAT((std::vector{counter->GetMinFps(), counter->GetMaxFps()}), ElementsAre(4, 4));
}

TEST_F(PhoneComponents, FindThePlaceWithinFiveSecondsOrNot) {
  const struct {
    const char* location;
    GPS_STATE state;
  } cases[] = {{"{}", GPS_STATE::NOT_ENABLE_BY_USER},
               {R"({"fails": true, "delay": 1.5})", GPS_STATE::FAIL},
               {R"({"latitude": 1, "delay": 4.8})", GPS_STATE::TIMEOUT},
               {R"({"latitude": 48.5, "longitude": 16, "delay": 3.5})", GPS_STATE::SUC}};
  for (const auto& [location, state] : cases) {
    scenix::DeviceProfile profile;
    profile.location = *scenix::ParseJson(location).AsMap();
    scenix::Device::SetProfile(profile);
    const auto gps = SceneObject::Create("GPS")->AddComponent<GPS>();
    gps->StartGPS();
    // 60 steps of 0.125 s are 7.5 s, longer than every delay above and the five-second limit, so
    // each case has ended.
    Step(60, 0.125);
    EXPECT_EQ(gps->m_state, state) << location;
    EXPECT_TRUE(gps->IsFinished());
    EXPECT_EQ(gps->GetLatLng(), gps->IsSuc() ? scenix::Vector2(48.5, 16) : scenix::Vector2(0));
    gps->StopGPS();
  }

  // Stopped during the search, the component must stay at NONE for the 2.5 s that follow.
  const auto stopped = SceneObject::Create("GPS")->AddComponent<GPS>();
  stopped->StartGPS();
  Step();
  stopped->StopGPS();
  Step(20, 0.125);
  EXPECT_EQ(stopped->m_state, GPS_STATE::NONE);
}

struct Manager : Druv::Script::Phone {
  // Made with the fixture, before the test body runs, so it is the first manager; one test looks
  // for its node name "First" in an error.
  const scenix::Ref<UtilityManager> manager =
      SceneObject::Create("First")->AddComponent<UtilityManager>();
};

TEST_F(Manager, SlowsTheGameInTheBackground) {
  // Paused, the rate is 2 whatever it was. On return 60 and 11 come back as they were, while 10
  // and -1 become 30.
  for (const auto& [before, after] : {std::pair{60, 60}, {11, 11}, {10, 30}, {-1, 30}}) {
    FrameLoop::SetTargetRate(before);
    FrameLoop::SetPaused(true);
    EXPECT_EQ(FrameLoop::GetTargetRate(), 2);
    EXPECT_TRUE(LogDebug::Instance()->isPaused);
    FrameLoop::SetPaused(false);
    EXPECT_EQ(FrameLoop::GetTargetRate(), after);
  }
}

TEST_F(Manager, TellsOfEachMeasuredRateAndOfLowMemory) {
  // note is registered twice for low memory but heard once, and no more after it is unregistered.
  // That one call comes without an argument, hence the "" below.
  Run(R"(Manager = CS.UtilityManager
         Manager.instance:RegisterFPSListener(function() note(Manager.instance.CurrentFps) end)
         Manager.RegisterLowMemory(note) Manager.RegisterLowMemory(note) U.CallLowMemory()
         Manager.UnregisterLowMemory(note) U.CallLowMemory())");
  // Five frames make two measurements: three frames give 6, the other two give 4.
  Step(5, 0.3);
  EXPECT_THAT(Heard(0), ElementsAre("", "6", "4"));
}

TEST_F(Manager, SwitchesComponentsByTheirVeryClass) {
  const auto object = SceneObject::Create("Object");
  const auto gps = object->AddComponent<GPS>();
  const auto ended = object->AddComponent<GPS>();
  const auto counter = object->AddComponent<Utility::FPSCounter>();
  manager->AddComponent(gps);
  manager->AddComponent(ended);
  // Destroyed without being removed from the manager, which must cope with it in the calls below.
  scenix::DestroyImmediate(ended);
  // The base class matches no component, as the class must be the very same.
  manager->EnableComponentType(scenix::ClassOf<scenix::Component>(), false);
  EXPECT_TRUE(gps->IsEnabled());
  manager->EnableComponentType(scenix::ClassOf<GPS>(), false);
  EXPECT_FALSE(gps->IsEnabled());
  // A registered GPS is refused while its class is switched off; the counter is not affected.
  EXPECT_FALSE(manager->OnEnabledComponent(gps, true));
  EXPECT_TRUE(manager->OnEnabledComponent(counter, true));
  manager->RemoveComponent(gps);
  // Switching the class on again does not reach gps, which has been removed and stays disabled.
  manager->EnableComponentType(scenix::ClassOf<GPS>(), true);
  EXPECT_FALSE(gps->IsEnabled());
  EXPECT_TRUE(manager->OnEnabledComponent(gps, true));
}

TEST_F(Manager, KeepsTheLogFileWhenASecondOneRemovesItself) {
  LogDebug::Instance()->SetEnableLogFile(true);
  const auto second = SceneObject::Create("Second")->AddComponent<UtilityManager>();
  // The second manager removes itself within a step. If that also closed the log file, "still
  // heard" would be missing below; only the end of the first manager may close it.
  Step();
  EXPECT_FALSE(second);
  EXPECT_THAT(log.Take(), testing::Contains("Error: 已经存在UtilityManager组件，节点名:First"));
  scenix::Log::Info("still heard");
  scenix::DestroyImmediate(manager);
  scenix::Log::Info("too late");

  std::string written;
  for (const auto& file :
       std::filesystem::directory_iterator(LogDebug::Instance()->GetLogFileRootPath())) {
    written += scenix::TryReadText(file).value();
  }
  EXPECT_THAT(written,
              testing::AllOf(HasSubstr("still heard"), testing::Not(HasSubstr("too late"))));
}

using Platforms = Druv::Script::Phone;

TEST_F(Platforms, AreToldByTheDevice) {
  Run("P = CS.Druv.Script.AppPlatform");
  constexpr char kAsk[] =
      "P.IsAndroid(), P.IsIOS(), P.IsWeChat(), P.IsHarlon(), U.GetClientTypeNumber()";
  EXPECT_EQ(Eval(kAsk), "true|false|false|false|2");
  scenix::DeviceProfile profile;
  profile.platform = "iOS";
  profile.engineVersion = "1.2t3";
  scenix::Device::SetProfile(profile);
  EXPECT_EQ(Eval(kAsk), "false|true|false|true|1");
}

TEST_F(Platforms, OfTheWebReadTheirFlagsOffTheHost) {
  Run(R"(host = CS.Druv.Script.WebGL.BaseMiniSDK(1)
         function flags(platform, system)
           host.systemInfo.platform, host.systemInfo.system = platform, system
           host:InitSDK()
           return host:IsIOS(), host:IsAndroid(), host:IsPC(), host:IsDevTools()
         end)");
  EXPECT_THAT(log.Take(), ElementsAre("Log: Current PlatformType:WeChat"));
  // An empty platform yields no flags, even with an iOS system.
  EXPECT_EQ(Eval("flags('', 'iOS 17')"), "false|false|false|false");
  EXPECT_EQ(Eval("flags('DevTools', 'ANDROID 9')"), "false|true|false|true");
  // Systems are matched in any case of letters, and mac counts as a PC.
  EXPECT_EQ(Eval("flags('mac', 'IOS')"), "true|false|true|true");
  // OnShow replaces the handler added before: Lua's error would raise if it were still called.
  Run("host.onShowAction:Add(error) host:OnShow(note) host:OnShowCall('back')");
  EXPECT_THAT(Heard(0), ElementsAre("back"));
  EXPECT_EQ(Eval("(function(web) web:InitSDK() return web:IsInit(), web:IsAndroid() "
                 "end)(CS.Druv.Script.WebGL.WebSDK(0))"),
            "true|false");
}

}  // namespace
}  // namespace global
