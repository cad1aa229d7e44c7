// How the update screen fits the device.
#include <algorithm>
#include <cmath>

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/ui/widgets/slider.h"
#include "launch/update/game_update_ui.h"

namespace Druv::GameUp {

using global::AssetsUpdator;
using scenix::Device;
using scenix::Log;

namespace {

constexpr float kBackgroundShare = 0.9777778f;  // of the canvas's width
constexpr float kBarShare = 0.9513889f;
// Width over height, so a wider screen gives a larger number.
constexpr float kPhoneAspect = 0.5625f;
constexpr float kTabletInches = 7;
constexpr int32_t kChannelsLikeAndroid[] = {20090, 20093, 21247702};

bool IsIPhonePlatform() {
  return Device::Profile().platform == "iOS";
}

}  // namespace

// A listed channel counts as not iOS even on that platform. The answer depends on channelID_, so
// Awake has to read it first.
bool GameUpdateUI::IsIOS() const {
  return std::ranges::count(kChannelsLikeAndroid, channelID_) == 0 && IsIPhonePlatform();
}

// Only widths follow the canvas. At 1080 units the backgrounds get 1056 and the bar 1027.5. The
// tips background takes its height from progressBg.
void GameUpdateUI::InitProgressUI(bool isInitTipsUI) {
  const float width = startUpCanvas->GetSize().x;
  const float height = progressBg->GetSizeDelta().y;
  progressBg->SetSizeDelta({width * kBackgroundShare, height});
  const auto bar = progressBar->GetRectangle();
  bar->SetSizeDelta({width * kBarShare, bar->GetSizeDelta().y});
  TipsProgressBg->SetSizeDelta({width * kBackgroundShare, height});
  // Until isSetReview is set, the answer counts as yes, and on iOS both backgrounds keep their
  // present state.
  const bool mayBeReviewed = !AssetsUpdator::isSetReview || AssetsUpdator::s_IsReviewing;
  if (IsIOS() && mayBeReviewed) return;
  (isInitTipsUI ? TipsProgressBg : progressBg)->GetSceneObject()->SetActive(true);
}

// The tablet picture is switched on before the phone's is looked up, so it shows even if the other
// is missing.
void GameUpdateUI::ModifyTabletBg() {
  const auto backgrounds = scenix::SceneObject::Find("StartupCanvas/Bg/Model/UILoginBg");
  if (!backgrounds) return Log::Info("Tablet, can not find UILoginBg");
  const auto tablet = backgrounds->GetTransform()->Find("imgLoginBgTablet");
  if (!tablet) return Log::Info("Tablet, can not find imgLoginBgTablet");
  if (!IsAdaptiveTablet()) return;
  tablet->GetSceneObject()->SetActive(true);
  const auto phone = backgrounds->GetTransform()->Find("imgLoginBg");
  if (!phone) return Log::Info("Tablet, can not find imgLoginBg for tablet");
  phone->GetSceneObject()->SetActive(false);
}

bool GameUpdateUI::IsAdaptiveTablet() const {
  const scenix::DeviceProfile& device = Device::Profile();
  if (IsIOSTablet()) {
    Log::Warning("iOS Tablet");
    return true;
  }
  if (device.platform == "Android" && !device.isEditor && IsAndroidTablet()) {
    Log::Warning("Android Tablet");  // it keeps the phone's background
    return false;
  }
  // In the editor the shape decides: 1536 by 2048 gives 0.75 and passes, while 1080 by 1920 gives
  // exactly 0.5625 and does not.
  return device.isEditor &&
         static_cast<float>(device.screenWidth) / static_cast<float>(device.screenHeight) >
             kPhoneAspect;
}

// Case and outer spaces are ignored, so "iPad13,4" matches.
bool GameUpdateUI::IsIOSTablet() const {
  if (!IsIPhonePlatform()) return false;
  const std::string model = scenix::ToLower(scenix::Trim(Device::Profile().model));
  Log::Info("Tablet, deviceModel:" + model);
  return model.find("ipad") != std::string::npos;
}

bool GameUpdateUI::IsAndroidTablet() const {
  const scenix::DeviceProfile& device = Device::Profile();
  // The screen's diagonal in pixels over its density: 1600 by 2560 at 320 gives about 9.4 inches,
  // a tablet; 1080 by 2400 at 400 gives about 6.6, a phone.
  const float inches = static_cast<float>(std::hypot(device.screenWidth, device.screenHeight)) /
                       device.screenDotsPerInch;
  Log::Info("Tablet, physicScreen:{0}", inches);
  return inches >= kTabletInches;
}

}  // namespace Druv::GameUp
