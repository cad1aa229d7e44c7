/*
 * Opens the update scene on a made-up phone, raises the updater's static events by hand and checks
 * what the screen shows, logs and reports through Java calls. Show opens the scene anew for a
 * device profile, so a test that needs another phone calls it again and uses the new screen. The
 * last test replaces the area's function by a script and watches LoadPrevewer choose a child.
 */
#include "engine/device/device.h"
#include "engine/device/scripted_java.h"
#include "engine/frame/time.h"
#include "engine/scene/scenes.h"
#include "engine/ui/text/text.h"
#include "engine/ui/widgets/button.h"
#include "engine/ui/widgets/slider.h"
#include "launch/test_launch_game.h"
#include "launch/update/game_update_ui.h"
#include "launch/update/i18n.h"
#include "launch/update/load_prevewer.h"

namespace Launch {
namespace {

using Druv::GameUp::GameUpdateUI;
using global::I18NManager;
using scenix::Device;
using scenix::SceneObject;
using testing::AllOf;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;
using Updater = global::AssetsUpdator;

// The scene without a run: the tests raise the updater's events.
class UpdateScreen : public LaunchGame {
 protected:
  // One sound table, with a text and a number, and one damaged table, for the ways a lookup can
  // go.
  UpdateScreen()
      : LaunchGame({{"resources/i18n/th_JA.json", R"({"skip": "あとで", "count": 7})"},
                    {"resources/i18n/nl_NL.json", "[damaged"}}) {}

  GameUpdateUI& Show(const std::function<void(scenix::DeviceProfile&)>& change = {}) {
    scenix::DeviceProfile phone;
    if (change) change(phone);
    Open("update");
    Device::SetProfile(phone);
    Updater::first = false;
    RunFor(0.2);
    // Drops the calls made while the scene opened, so a test sees only those that its own events
    // cause.
    scenix::ScriptedJava::Get().TakeCalls();
    return *SceneObject::FindComponent<GameUpdateUI>();
  }
};

TEST_F(UpdateScreen, TextsComeFromTheLanguageThenTheDefaultThenTheKey) {
  Show([](auto& phone) { phone.language = "Japanese"; });
  EXPECT_EQ(I18NManager::GetText("skip"), "あとで");
  EXPECT_EQ(I18NManager::GetText("count"), "7");
  EXPECT_EQ(I18NManager::GetText("install"), "Install");
  EXPECT_EQ(I18NManager::GetText("unknown"), "unknown");
  // Three ways to the default table: a table that is damaged, a path that yields none, and a
  // language that isn't supported.
  for (const char* language : {"Dutch", "ChineseTraditional", "German"}) {
    Show([&](auto& phone) { phone.language = language; });
    EXPECT_EQ(I18NManager::GetText("skip"), "Later");
  }
  // Closing takes the manager away, so even a key that has a text comes back as it is.
  Close();
  EXPECT_EQ(I18NManager::GetText("skip"), "skip");
  EXPECT_THAT(Log(), HasSubstr("国际化化异常:skip"));
}

TEST_F(UpdateScreen, ProgressIsToldInPercentOrWithSizeAndSpeed) {
  GameUpdateUI& screen = Show();
  Updater::StartDownloadApk("7/art");
  Updater::OnProgress(25, 100);
  EXPECT_EQ(screen.info->GetText(), "Downloading 7/art: 25%");
  EXPECT_THAT(scenix::ScriptedJava::Get().TakeCalls(),
              Contains(AllOf(HasSubstr("update_begin"), HasSubstr(R"({"pid":1,"uuid":")"))));

  // An update of this kind needs a restart, which the texts from here on announce.
  Updater::IsUpdateDll(true);
  Updater::OnProgress(0, 3500000);
  scenix::Time::Advance(2);
  // 1750000 bytes in 2 seconds are 875000 a second, and divided by 1024 that gives 854.5KB/s. The
  // size is cut to whole units: 3500000 / 1048576 is 3.34 and is shown as 3.00M.
  Updater::OnProgress(1750000, 3500000);
  EXPECT_EQ(screen.info->GetText(),
            "Downloading 7/art(3.00M 854.5KB/s): 50%\n (the game will restart)");
  EXPECT_EQ(screen.progressBar->GetValue(), 0.5f);
  // Neither the elapsed time nor the total can serve as a divisor here, and the text must still
  // show plain zeros.
  Updater::OnProgress(0, 0);  // in the same instant
  EXPECT_THAT(screen.info->GetText(), HasSubstr("(0.00M 0.0KB/s): 0%"));
  Updater::SetStatus(Updater::Status::WaitingForExtraction);
  EXPECT_EQ(screen.info->GetText(), "Unpacking (the game will restart)");
}

TEST_F(UpdateScreen, AnErrorIsShownAndReportedByItsKind) {
  GameUpdateUI& screen = Show();
  Updater::RaiseError(Updater::ErrCode::EReinstall, "too old");
  EXPECT_TRUE(screen.reinstallMsgBox->IsActiveSelf());
  RunFor(0.1);  // its text is that of the "_i18nKey" that the scene stores
  EXPECT_EQ(screen.reinstallMsgBox->GetComponent<scenix::UIText>()->GetText(),
            "Please install the game again.");
  EXPECT_THAT(scenix::ScriptedJava::Get().TakeCalls(),
              AllOf(Contains(HasSubstr("update_error")), Not(Contains(HasSubstr("qotuwe")))));
  Updater::RaiseError(Updater::ErrCode::EDownloadPatch, "cut");
  // The report's key is the name of the code without its leading E, while the message has the full
  // name.
  EXPECT_THAT(scenix::ScriptedJava::Get().TakeCalls(),
              Contains(HasSubstr(R"({"DownloadPatch":"The update failed: EDownloadPatch"})")));
  // A code without a name is shown as its number.
  Updater::RaiseError(static_cast<Updater::ErrCode>(9), "new");
  EXPECT_EQ(screen.info->GetText(), "The update failed: 9");
}

TEST_F(UpdateScreen, TheStoreDialogCanBeSkippedOnlyByAVersionThatIsNotTooOld) {
  // The versions must be compared number by number: as text, "1.2.10" would sort before "1.2.9".
  // The second pair is the limit itself, which can't be skipped.
  for (const auto& [installed, canSkip] : {std::pair("1.2.10", true), std::pair("1.2.9", false)}) {
    GameUpdateUI& screen = Show([&](auto& phone) { phone.applicationVersion = installed; });
    Updater::UpdateConfig = std::make_shared<scenix::ValueMap>(scenix::ValueMap{
        {"skip_install_version", "1.2.9"}, {"downdload_url_china", "https://store.test/game"}});
    Updater::RaiseError(Updater::ErrCode::EShowAppStoreUI, "");
    EXPECT_EQ(static_cast<bool>(SceneObject::Find("Store/btns/skip")), canSkip);
    screen.btnDownload->onClick->Invoke();
    EXPECT_EQ(Device::GetOpenedUrls().back(), "https://store.test/game");
  }
}

TEST_F(UpdateScreen, AnIPadGetsItsBackgroundAndNoBarUntilItIsKnownNotToBeReviewed) {
  GameUpdateUI& screen = Show([](auto& phone) {
    phone.platform = "iOS";
    // The model has a space in front, so a check for a name that begins with iPad would miss it.
    phone.model = " iPad13,4";
  });
  EXPECT_TRUE(SceneObject::Find("UILoginBg/imgLoginBgTablet"));
  EXPECT_FALSE(SceneObject::Find("UILoginBg/imgLoginBg"));
  EXPECT_FALSE(screen.progressBg->GetSceneObject()->IsActiveSelf());
  // The flag goes first, because the handler of the event finds the bar's state by it.
  Updater::isSetReview = true;
  Updater::onSetReviewFinishHost();
  EXPECT_TRUE(screen.progressBg->GetSceneObject()->IsActiveSelf());

  // With fewer dots per inch the same pixels make a larger screen, enough to be logged as a
  // tablet. The background stays that of a phone, unlike on the iPad.
  Show([](auto& phone) { phone.screenDotsPerInch = 200; });
  EXPECT_THAT(Log(), HasSubstr("Android Tablet"));
  EXPECT_TRUE(SceneObject::Find("UILoginBg/imgLoginBg"));
}

TEST_F(UpdateScreen, WithoutTheLauncherItLoadsTheStartSceneAndThenListensNoMore) {
  GameUpdateUI& screen = Show();
  // The bar takes a fixed share of the width: 1080 * 0.9777778 is 1056.
  EXPECT_FLOAT_EQ(screen.progressBg->GetSize().x, 1080 * 0.9777778f);
  Updater::OnCompleted();
  EXPECT_EQ(screen.tips->GetText(), "Loading the game");
  EXPECT_TRUE(RunUntilScene("start1"));
  // The updater's events are static and outlive the scene, so a handler left behind would call a
  // screen that is gone.
  EXPECT_TRUE(Updater::IsUpdateDll.Empty() && Updater::OnError.Empty());
}

TEST_F(UpdateScreen, TheAreaChoosesOneVariantOfALoadingScreen) {
  // An area of 5 is cut to 1, and an error also chooses 1. An answer of -1 looks like no answer,
  // so child 0 appears only when the waiting is over.
  const struct {
    const char* answer;
    size_t shown;
  } cases[] = {{"return 0", 0}, {"return 5", 1}, {"error 'no resolver'", 1}, {"return -1", 0}};
  for (const auto& each : cases) {
    Run(std::string("hotfix(CS.Druv.Script.Utility, 'GetAreaScope', function() ") + each.answer +
        " end)");
    const auto variants = SceneObject::Create("Variants")->GetTransform();
    // A third child has no area of its own. It is active at first and hidden by each choice, which
    // makes it the sign that the choice was made.
    for (int i = 0; i < 3; ++i) SceneObject::Create("Variant")->GetTransform()->SetParent(variants);
    variants->GetSceneObject()->AddComponent<global::LoadPrevewer>();
    const auto isShown = [&](size_t i) {
      return variants->GetChild(i)->GetSceneObject()->IsActiveSelf();
    };
    ASSERT_TRUE(RunUntil([&] { return !isShown(2); }, kQuick));
    EXPECT_TRUE(isShown(each.shown) && !isShown(1 - each.shown)) << each.answer;
  }
}

}  // namespace
}  // namespace Launch
