// The maker's Android, the notch and the keyboard.

#include "platform/device/notch_helper.h"
#include "platform/device/rom.h"
#include "platform/test_phone.h"

namespace com::notch {
namespace {

using scenix::Rect;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using Utility::Rom;

// A display cut-out with a safe inset of 130 at the top, which is how these tests give a phone its
// notch.
constexpr char kCutout[] =
    R"("android.view.WindowInsets": {"methods": {"getDisplayCutout": {"returns": {"new": "Cutout"}}}},
  "Cutout": {"methods": {"getSafeInsetTop": {"returns": 130}}})";
// The activity reports 900 pixels where the profile's screen has 1000. A notch counts as shown
// only in the cases that include this difference.
constexpr char kShorterDisplay[] =
    R"("org.scenix.GameActivity": {"methods": {"getDisplayHeight": {"returns": 900}}})";

struct PhoneScreen : Druv::Script::Phone {
  // The findings are static and outlive a test, so they are cleared here for whichever test runs
  // next.
  ~PhoneScreen() override { Forget(); }

  static void Forget() {
    NotchHelper::hasNotch.reset();
    NotchHelper::isNotch = false;
    // Both must go: a name left behind would stop the search, and a version left behind would be
    // returned by getVersion without one.
    Rom::sName = Rom::sVersion = std::nullopt;
  }
  // Another phone, 2000 by 1000 pixels.
  static void Become(const std::string& java, const std::string& orientation,
                     scenix::ValueMap properties = {}) {
    // Without this the new phone would answer with what was found on the one before it.
    Forget();
    scenix::DeviceProfile profile;
    profile.screenWidth = 2000;
    profile.screenHeight = 1000;
    // Left, top, width and height: 10 pixels are kept free on either side of the 2000.
    profile.safeArea = {10, 0, 1980, 1000};
    profile.keyboardHeight = 400;
    profile.orientation = orientation;
    profile.systemProperties = std::move(properties);
    // The callers pass bare members separated by commas; the braces make them one object, and an
    // empty text makes an empty one.
    Java("{" + java + "}", profile);
  }
};

TEST_F(PhoneScreen, ItsMakerIsTheFirstWhosePropertyIsSet) {
  Become("", "Portrait",
         {{"ro.vivo.os.version", "9"},
          {"ro.build.version.emui", "E10"},
          {"ro.miui.ui.version.name", ""}});
  Run("Rom = CS.Utility.Rom");
  // getVersion comes first, so it has to start the search itself. The empty MIUI property is
  // passed over, and EMUI wins over VIVO by its place in the table, not by the order of the
  // properties here.
  EXPECT_EQ(Eval("Rom.getVersion(), Rom.getName(), Rom.isEmui(), Rom.isVivo(), Rom.check 'emui'"),
            "E10|EMUI|true|false|false");
  Become("", "Portrait");
  EXPECT_EQ(Eval("Rom.getName(), Rom.getVersion(), Rom.is360()"), "|nil|false");
}

// With the notch on the left, the area starts at 80 and is 2000 - 80 = 1920 wide; on the right it
// starts at 0 with the same width. Upright, hidden or without a notch, the profile's own area is
// returned.
TEST_F(PhoneScreen, ANotchCutsItsSideOffWhenItLies) {
  const std::string notched = std::string(kCutout) + "," + kShorterDisplay;
  const struct {
    std::string java, orientation;
    Rect area;
  } cases[] = {{notched, "LandscapeLeft", {80, 0, 1920, 1000}},
               {notched, "LandscapeRight", {0, 0, 1920, 1000}},
               {notched, "Portrait", {10, 0, 1980, 1000}},
               {kCutout, "LandscapeLeft", {10, 0, 1980, 1000}},  // hidden by a setting
               {kShorterDisplay, "LandscapeLeft", {10, 0, 1980, 1000}}};
  for (const auto& [java, orientation, area] : cases) {
    Become(java, orientation);
    EXPECT_EQ(NotchHelper::GetSafeArea(), area);
    // 1024 is FLAG_FULLSCREEN. The hidden notch sets it too; only the phone without a cut-out does
    // not.
    EXPECT_THAT(Calls(),
                Contains("setFlags(int 1024, int 1024)").Times(java == kShorterDisplay ? 0 : 1));
    // The second answer must come from what the first one kept, so no Java call may be recorded.
    EXPECT_EQ(NotchHelper::GetSafeArea(), area);
    EXPECT_THAT(Calls(), IsEmpty());
  }
  EXPECT_THAT(log.Take(), IsEmpty());
}

TEST_F(PhoneScreen, EachMakerTellsOfItsNotchInItsOwnWay) {
  // Each round scripts a single maker's probe, so that probe alone has to be enough for a notch.
  for (
      const std::string probe :
      {R"json("android.os.SystemProperties": {"methods": {"getInt(String,int)": {"returns": 1}}})json",
       R"json("com.huawei.android.util.HwNotchSizeUtil": {"methods": {"hasNotchInScreen": {"returns": true}}})json",
       R"json("android.content.pm.PackageManager": {"methods": {"hasSystemFeature(String)": {"returns": true}}})json",
       R"json("android.util.FtFeature": {"methods": {"isFeatureSupport": [{"arguments": [32], "returns": true}]}})json"}) {
    Become(probe + "," + kShorterDisplay, "Portrait", {{"ro.miui.ui.version.name", "V12"}});
    NotchHelper::Init();
    EXPECT_TRUE(NotchHelper::hasNotchScreen()) << probe;
  }
  // The last phone scripts no notch size of Huawei's, and the numbers expected are the screen's
  // width and height from Become.
  EXPECT_THAT(NotchHelper::getNotchSize_huawei(), ElementsAre(2000, 1000));
}

TEST_F(PhoneScreen, SizesNeedTheActivity) {
  // Before Init the size is 0 and one line is logged. Become is not used here, so the width
  // afterwards is the fixture's 1080 and not 2000.
  EXPECT_EQ(NotchHelper::GetScreenWidth(), 0);
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("no activity")));
  NotchHelper::Init();
  EXPECT_EQ(NotchHelper::GetScreenWidth(), 1080);
}

TEST_F(PhoneScreen, TheKeyboardIsWhatTheVisibleFrameLacks) {
  Run(R"(function measure(...)
           local area = CS.VirtualKeyboardArea
           local height, info = area.VirtualKeyboard.GetHeight(area.KeyboardInfo(), ...)
           return height, info.screenHeight, info.decorHeight, info.error
         end)");
  Become("", "Portrait");
  // The visible frame is 600 high, so the keyboard has 1000 - 600 = 400. The last number is the
  // KeyboardError, where 1 is OK.
  EXPECT_EQ(Eval("measure(false, '', 1)"), "400|1000|0|1");
  // The factor turns 1000 into 800, and 800 - 600 = 200. The dialog has no decor view, which gives
  // error 4 but still a height.
  EXPECT_EQ(Eval("measure(true, 'inputDialog', 1.25)"), "200|800|0|4");
  EXPECT_EQ(Eval("U.GetKeyboardHeight()"), "400");
  EXPECT_THAT(log.Take(), IsEmpty());
  // An unknown field name fails after the screen height was stored: the result is 0, yet info
  // keeps the 1000 and the OK set at the start.
  EXPECT_EQ(Eval("measure(true, 'unknown', 1)"), "0|1000|0|1");
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("VirtualKeyboardArea.GetHeight() error: ")));

  Become(R"("org.scenix.Player": {"fields": {"inputDialog": {"new": "org.scenix.GameActivity"}}},
            "android.view.View": {"methods": {"getHeight": {"returns": 90}}})",
         "Portrait");
  // The decor view's 90 is added to the keyboard's 400.
  EXPECT_EQ(Eval("measure(true, 'inputDialog', 1)"), "490|1000|90|1");
  // getView is scripted without a result, so it gives null, and the call ends with NoScenixView
  // before anything is measured.
  Become(R"("org.scenix.Player": {"methods": {"getView": {}}})", "Portrait");
  EXPECT_EQ(Eval("measure(false, '', 1)"), "0|0|0|2");
}

}  // namespace
}  // namespace com::notch
