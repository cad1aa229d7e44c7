#include "launch/launcher/launch_ui.h"

#include <algorithm>
#include <cmath>

#include "engine/device/device.h"
#include "engine/draw/texture.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/text.h"
#include "engine/web/web_request.h"
#include "launch/fetch/picture.h"
#include "launch/launcher/launch_mgr.h"
#include "launch/launcher/scene_mgr.h"

namespace Launch {

using scenix::Format;
using scenix::NextFrame;
using scenix::Routine;
using scenix::Time;

namespace {

constexpr float kSimulatedSeconds = 5;
constexpr float kSweepSeconds = 0.05f;

}  // namespace

Routine LaunchUI::ChangeBg(scenix::Delegate<void()> callback) {
  const std::string url = scenix::Device::StreamingAssetsPath() + "/" + kShippedPictureName;
  const auto request = scenix::WebRequest::Send({.url = url});
  request->Wait();
  if (bgRawImage) {
    if (!request->GetError() && LoadPicture(picture_, request->GetBody())) {
      bgRawImage->SetTexture(picture_);
    }
    background_ = bgRawImage->GetTexture();
  }
  if (callback) callback();
  co_return;
}

scenix::Ref<scenix::Texture> LaunchUI::GetBackground() const {
  return bgRawImage ? bgRawImage->GetTexture() : background_;
}

void LaunchUI::ShowLoading() {
  if (progressRootGo) progressRootGo->SetActive(true);
}

void LaunchUI::SetProgress(uint64_t, uint64_t total) {
  if (std::exchange(hasSetFake_, true)) return;
  ShowLoading();
  StartRoutine(SetProgressSimulate(0, total));
}

Routine LaunchUI::SetProgressSimulate(uint64_t, uint64_t total) {
  const scenix::SharedRef<SceneMgrBase> scenes = LaunchMgr::Ins->SceneMgr;
  total_ = total;
  for (float elapsed = 0; elapsed < kSimulatedSeconds;) {
    elapsed += Time::Delta();
    progress_ = std::min(elapsed / kSimulatedSeconds, 1.0f);
    if (scenes->isQuickToComplete) co_return;  // the sweep goes on from here
    SetAllProgressUI(progress_, total);
    co_await NextFrame();
  }
}

void LaunchUI::OnSceneReady() {
  StartRoutine(QuickToComplete(progress_, 1, kSweepSeconds, total_));
}

Routine LaunchUI::QuickToComplete(float startValue, float endValue, float duration,
                                  uint64_t total) {
  const double begun = Time::Now();
  for (float elapsed = 0; elapsed < duration;) {
    elapsed = static_cast<float>(Time::Now() - begun);
    SetAllProgressUI(std::lerp(startValue, endValue, std::min(elapsed / duration, 1.0f)), total);
    co_await NextFrame();
  }
  if (const auto held = LaunchMgr::Ins->SceneMgr->asyncOp) held->SetActivationAllowed(true);
}

void LaunchUI::SetAllProgressUI(float progress, uint64_t total) {
  if (progressFill && progressFillRoot) {
    progressFill->SetSizeDelta(
        {-(1 - progress) * progressFillRoot->GetSize().x, progressFill->GetSizeDelta().y});
  }
  if (percentTxt) percentTxt->SetText(Format("{0}%", static_cast<int>(std::floor(progress * 100))));
  if (!progressLoadingTxt) return;
  const float megabytes = static_cast<float>(total) / MB;
  progressLoadingTxt->SetText(
      total == 0 ? "Loading"
                 : Format("Loading {0:0.00}MB/{1:0.00}MB", megabytes * progress, megabytes));
}

void LaunchUI::OnDestroy() {
  scenix::Destroy(picture_);
}

namespace {

const auto kScreen = scenix::Register<LaunchUI, scenix::Component>()
                         .NoHotfix()
                         .Constant<&LaunchUI::MB>()
                         .Field<&LaunchUI::bgRawImage>()
                         .Field<&LaunchUI::progressRootGo>()
                         .Field<&LaunchUI::progressFillRoot>()
                         .Field<&LaunchUI::progressFill>()
                         .Field<&LaunchUI::percentTxt>()
                         .Field<&LaunchUI::progressLoadingTxt>()
                         .Method<&LaunchUI::ChangeBg>()
                         .Method<&LaunchUI::ShowLoading>()
                         .Method<&LaunchUI::SetProgress>()
                         .Method<&LaunchUI::SetProgressSimulate>()
                         .Method<&LaunchUI::QuickToComplete>()
                         .Method<&LaunchUI::SetAllProgressUI>();

}  // namespace

}  // namespace Launch
