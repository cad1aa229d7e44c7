/*
 * Finds out whether an Android phone has a notch and works out the part of the screen that stays
 * clear of it. GetSafeArea is the main way in: it fetches the activity, runs the probes through
 * hasNotchScreen and lets SetOffset cut a strip off the side where the notch lies. The probes ask
 * Android's own cutout interface first and then those of single phone makers, calling Java by
 * name. The activity, the safe area and the answer are shared static state, and Init has to come
 * before the calls that use the activity.
 */
#include "platform/device/notch_helper.h"

#include <exception>

#include "engine/device/screen.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "platform/device/rom.h"

namespace com::notch {

using Druv::Android::FindClass;
using Druv::Android::JavaRef;
using Druv::Android::ObjectOf;
using Druv::Android::ObjectOrNull;
using scenix::Screen;

namespace {

// The API level of Android 9, the first with getDisplayCutout.
constexpr int32_t kAndroidP = 28;
constexpr std::string_view kHuaweiClass = "com.huawei.android.util.HwNotchSizeUtil";

JavaRef activity;

// The comma expression only serves to run AddStep while the constants are initialised. The step
// lets go of the Java activity when the loop resets.
const bool kEndsWithTheLoop =
    (scenix::FrameLoop::AddStep(scenix::FrameLoop::Phase::Reset, [] { activity = nullptr; }), true);

scenix::JavaObject& Activity() {
  // Inside a probe Quietly catches this, so a missing activity reads as no notch.
  if (activity == nullptr) throw scenix::NullReference("NotchHelper has no activity before Init");
  return *activity;
}

JavaRef Window() {
  return ObjectOf(Activity().Call("getWindow"));
}

// What `probe` finds. Most of them fail on most phones, which only NotchHelper::Log gets to know.
template <class F>
std::invoke_result_t<F> Quietly(const std::string& failure, const F& probe) {
  try {
    return probe();
  } catch (const std::exception& error) {
    NotchHelper::Log(failure + error.what());
    // The empty value of the probe's type: false, 0, null or an empty optional.
    return {};
  }
}

bool MakeRoomIf(bool found) {
  if (found) NotchHelper::SetOffset(NotchHelper::OFFSET);
  return found;
}

int32_t AskSize(std::string_view method, std::string_view failure = "{0}") {
  // Android's Activity class has no such size methods, so the app's own activity has to supply
  // them under these exact names.
  return Druv::Android::Try(failure,
                            [&] { return scenix::FromValue<int32_t>(Activity().Call(method)); });
}

}  // namespace

void NotchHelper::Init() {
  activity = Druv::Android::Try("{0}", [] { return scenix::JavaWorld::Get().GetActivity(); });
}

scenix::Rect NotchHelper::GetSafeArea() {
  Init();
  // A starting value that SetOffset keeps when a phone with a notch is in neither landscape
  // orientation.
  safeArea = Screen::GetSafeArea();
  isNotch = hasNotchScreen();
  // Has to follow the line that sets isNotch, because SetOffset branches on it.
  SetOffset(OFFSET);
  return safeArea;
}

bool NotchHelper::hasNotchScreen() {
  // The probes run once; later calls repeat the first answer, even if the phone's settings change.
  if (hasNotch) return *hasNotch;
  // The first hit ends the search, so the makers' probes run only where the cutout interface found
  // nothing.
  const bool found = isAndroidP() != nullptr || getInt("ro.miui.notch") == 1 ||
                     hasNotchAtHuawei() || hasNotchAtOPPO() || hasNotchAtVivo();
  if (found) ForceFullScreen();
  // The result can be false on a phone with a notch: the switch check turns a find into a no. It
  // is asked only after a find.
  hasNotch = found && !IsNotchSwitchOpen();
  return *hasNotch;
}

void NotchHelper::SetOffset(int32_t offset) {
  const int width = Screen::GetWidth();
  const int height = Screen::GetHeight();
  // On a 2400 by 1080 screen an offset of 80 leaves x from 80 to 2400 in landscape left and from 0
  // to 2320 in landscape right. The subtraction is done in 64 bits so that an extreme offset can't
  // overflow.
  if (!isNotch)
    safeArea = Screen::GetSafeArea();
  else if (Screen::GetOrientation() == scenix::ScreenOrientation::LandscapeLeft)
    safeArea = scenix::Rect::Between({offset, 0}, {width, height});
  else if (Screen::GetOrientation() == scenix::ScreenOrientation::LandscapeRight)
    safeArea = scenix::Rect::Between({0, 0}, {int64_t{width} - offset, height});
}

JavaRef NotchHelper::isAndroidP() {
  return Quietly("", []() -> JavaRef {
    const JavaRef decor = ObjectOrNull(Window()->Call("getDecorView"));
    // The level is checked before the calls below, since older systems lack getDisplayCutout.
    if (decor == nullptr || getSystemVersion() < kAndroidP) return nullptr;
    // Android gives null here while the view is not attached to a window.
    const JavaRef insets = ObjectOrNull(decor->Call("getRootWindowInsets"));
    const JavaRef cutout = insets ? ObjectOrNull(insets->Call("getDisplayCutout")) : nullptr;
    if (cutout == nullptr) return nullptr;
    ForceAndroidPFullScreen();
    SetOffset(scenix::FromValue<int32_t>(cutout->Call("getSafeInsetTop")));
    return cutout;
  });
}

int32_t NotchHelper::getSystemVersion() {
  return Druv::Android::ApiLevel();
}

int32_t NotchHelper::getInt(const std::string& key) {
  // Other makers' phones are not asked, and 0 counts as no notch in hasNotchScreen.
  if (!isXiaomi()) return 0;
  return Quietly("", [&] {
    return scenix::FromValue<int32_t>(
        FindClass("android.os.SystemProperties")->Call("getInt", key, 0));
  });
}

bool NotchHelper::isXiaomi() {
  return Utility::Rom::isMiui();
}

bool NotchHelper::hasNotchAtHuawei() {
  // The class belongs to the maker's own system; elsewhere the lookup fails and the probe gives
  // false.
  return MakeRoomIf(Quietly("hasNotchAtHuawei ClassNotFoundException ", [] {
    return FindClass(kHuaweiClass)->Call("hasNotchInScreen").ToBool();
  }));
}

bool NotchHelper::hasNotchAtOPPO() {
  return MakeRoomIf(Quietly("", [] {
    const JavaRef manager = ObjectOf(Activity().Call("getPackageManager"));
    // A standard Android call that answers false for a feature it doesn't know, so no maker's
    // class is needed.
    return manager->Call("hasSystemFeature", "com.oppo.feature.screen.heteromorphism").ToBool();
  }));
}

bool NotchHelper::hasNotchAtVivo() {
  return MakeRoomIf(Quietly("hasNotchAtVivo ClassNotFoundException:", [] {
    return FindClass("android.util.FtFeature")->Call("isFeatureSupport", VIVO_NOTCH).ToBool();
  }));
}

std::vector<int32_t> NotchHelper::getNotchSize_huawei() {
  const auto size = Quietly("error getNotchSize ClassNotFoundException ", [] {
    return scenix::FromValue<std::optional<std::vector<int32_t>>>(
        FindClass(kHuaweiClass)->Call("getNotchSize"));
  });
  // A failed call or an empty result gives the size of the whole screen, not zeros.
  return size.value_or(std::vector{Screen::GetWidth(), Screen::GetHeight()});
}

void NotchHelper::ForceFullScreen() {
  try {
    // The second argument is the mask: only this flag is changed and the others stay.
    Window()->Call("setFlags", FLAG_FULLSCREEN, FLAG_FULLSCREEN);
  } catch (const std::exception&) {
    // The game then keeps the room that it has.
  }
}

void NotchHelper::ForceAndroidPFullScreen() {
  Druv::Android::Try("AndroidP Full screen failed: {0}", [] {
    const JavaRef window = Window();
    const JavaRef attributes = ObjectOf(window->Call("getAttributes"));
    // The field exists from API level 28, which isAndroidP checks before it calls this. Setting it
    // changes nothing on the window until the attributes are handed back through setAttributes.
    attributes->SetField("layoutInDisplayCutoutMode", LAYOUT_IN_DISPLAY_CUTOUT_MODE_SHORT_EDGES);
    window->Call("setAttributes", attributes);
  });
}

bool NotchHelper::IsNotchSwitchOpen() {
  const int32_t measured = AskSize("getDisplayHeight", "===measuredHeight:{0}");
  const int32_t real = AskSize("getScreenHeight", "===realHeight:{0}");
  // Equal heights mean that the display takes up the full screen: 1080 and 1080 give true, 1000
  // and 1080 give false. Two zeros are equal as well but say nothing, hence the first test.
  return measured != 0 && measured == real;
}

int32_t NotchHelper::GetScreenHeight() {
  return AskSize("getScreenHeight");
}

int32_t NotchHelper::GetScreenWidth() {
  return AskSize("getScreenWidth");
}

int32_t NotchHelper::GetDisplayHeight() {
  return AskSize("getDisplayHeight");
}

int32_t NotchHelper::GetDisplayWidth() {
  return AskSize("getDisplayWidth");
}

int32_t NotchHelper::GetStatusbarHeight() {
  return AskSize("getStatusbarHeight");
}

int32_t NotchHelper::GetKeyboardHeight() {
  // This name and the next start with a capital letter, unlike those above; Java tells the two
  // apart.
  return AskSize("GetKeyboardHeight");
}

int32_t NotchHelper::GetWindowVisibleBottom() {
  return AskSize("GetWindowVisibleBottom");
}

// Drops its text, so the failures that Quietly reports leave no trace.
void NotchHelper::Log(std::string_view) {}

namespace {
const auto kNotchHelper = scenix::Register<NotchHelper>()
                              .Field<&NotchHelper::OFFSET>()
                              .Field<&NotchHelper::isNotch>()
                              .Field<&NotchHelper::hasNotch>()
                              .Field<&NotchHelper::VIVO_NOTCH>()
                              .Field<&NotchHelper::VIVO_FILLET>()
                              .Field<&NotchHelper::FLAG_FULLSCREEN>()
                              .Field<&NotchHelper::LAYOUT_IN_DISPLAY_CUTOUT_MODE_SHORT_EDGES>()
                              .Field<&NotchHelper::WINDOW_SERVICE>()
                              .Method<&NotchHelper::Init>()
                              .Method<&NotchHelper::GetSafeArea>()
                              .Method<&NotchHelper::hasNotchScreen>()
                              .Method<&NotchHelper::SetOffset>()
                              .Method<&NotchHelper::isAndroidP>()
                              .Method<&NotchHelper::getSystemVersion>()
                              .Method<&NotchHelper::getInt>()
                              .Method<&NotchHelper::isXiaomi>()
                              .Method<&NotchHelper::hasNotchAtHuawei>()
                              .Method<&NotchHelper::hasNotchAtOPPO>()
                              .Method<&NotchHelper::hasNotchAtVivo>()
                              .Method<&NotchHelper::getNotchSize_huawei>()
                              .Method<&NotchHelper::ForceFullScreen>()
                              .Method<&NotchHelper::ForceAndroidPFullScreen>()
                              .Method<&NotchHelper::IsNotchSwitchOpen>()
                              .Method<&NotchHelper::GetScreenHeight>()
                              .Method<&NotchHelper::GetScreenWidth>()
                              .Method<&NotchHelper::GetDisplayHeight>()
                              .Method<&NotchHelper::GetDisplayWidth>()
                              .Method<&NotchHelper::GetStatusbarHeight>()
                              .Method<&NotchHelper::GetKeyboardHeight>()
                              .Method<&NotchHelper::GetWindowVisibleBottom>()
                              .Method<&NotchHelper::Log>();
}  // namespace

}  // namespace com::notch
