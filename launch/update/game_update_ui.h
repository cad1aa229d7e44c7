#pragma once

#include <cstdint>
#include <string>

#include "launch/updater/assets_updator.h"

namespace scenix {
class UIButton;
class UIGraphic;
class UIRectangle;
class UISlider;
class UIText;
}  // namespace scenix

namespace Druv::GameUp {

// The screen of the scene "update". It shows what the updater's events tell, reports the update to
// the SDK, and loads the start scene when the updater is done. Its words come from I18NManager.
class GameUpdateUI : public scenix::Component {
 public:
  using ErrCode = global::AssetsUpdator::ErrCode;
  using Status = global::AssetsUpdator::Status;

  scenix::Ref<scenix::UISlider> progressBar;
  scenix::Ref<scenix::UIRectangle> progressBg;
  scenix::Ref<scenix::UIText> info;
  scenix::Ref<scenix::SceneObject> reinstallMsgBox;
  scenix::Ref<scenix::UIButton> btnDownload;
  scenix::Ref<scenix::UIText> tips;
  scenix::Ref<scenix::SceneObject> content;
  scenix::Ref<scenix::SceneObject> dynamicPic;
  scenix::Ref<scenix::UIGraphic> rawImage;               // a picture that two channels show
  scenix::Ref<scenix::SceneObject> forceUpdateAppStore;  // with its button "btns/skip"
  scenix::Ref<scenix::UIRectangle> TipsProgressBg;
  scenix::Ref<scenix::UIRectangle> startUpCanvas;

  void Awake() override;
  void Start() override;
  void OnDestroy() override;
  void RegisterEvent();
  void UnregisterEvent();

  // --- The layout.
  void InitProgressUI(bool isInitTipsUI);
  void ModifyTabletBg();
  bool IsIOS() const;
  bool IsAdaptiveTablet() const;
  bool IsIOSTablet() const;
  bool IsAndroidTablet() const;

  // --- The updater's events. A total of 100 means percent.
  void OnUpdatorStatusChanged(Status status);
  void OnUpdateProgress(int32_t current, int32_t total);
  void OnDownloadApkProgress(int32_t current, int32_t total);
  void OnUpdateError(ErrCode code, const std::string& message);
  void OnSetReviewFinishHost();
  void OnUpdateComplete();

  void downloadNewVersion();  // opens the store
  void ReportUpdateEvent(const std::string& eventName);
  void AdjustLoginFailed(ErrCode code, const std::string& msg);
  int32_t GameConfigGetInt(const std::string& key, int32_t defaultValue) const;  // -1: no number
  bool GameConfigGetBool(const std::string& key, bool defaultValue) const;

 private:
  template <class Visit>
  void ForEachSubscription(const Visit& visit);
  void SetNeedsReboot(bool needsReboot) { needRebootApp_ = needsReboot; }
  void SetNewestVersion(const std::string& version) { newestVersion_ = version; }
  std::string RebootNotice(const char* before) const;
  std::string DescribeSpeed(int32_t current, int32_t total);
  void ReportProgress(bool isComplete);
  void ShowStoreDialog();

  bool startUpdate_ = false;
  std::string newestVersion_ = "1.0.1";
  bool needRebootApp_ = false;
  double lastTime_ = 0;
  int32_t lastBytes_ = 0;
  bool isDomestic_ = false;
  int32_t channelID_ = 0;
};

}  // namespace Druv::GameUp
