#pragma once

#include <cstdint>

#include "engine/base/delegate.h"
#include "engine/scene/component.h"

namespace scenix {
class Texture;
class UIRawImage;
class UIRectangle;
class UIText;
}  // namespace scenix

namespace Launch {

// The launch screen: a picture and a bar. The bar runs by time, not by bytes; when the next scene
// is ready it sweeps to its end and only then lets that scene in. The component stays with the
// launcher, while its elements may end with the launch scene.
class LaunchUI : public scenix::Component {
 public:
  static constexpr float MB = 1048576;

  scenix::Ref<scenix::UIRawImage> bgRawImage;
  scenix::Ref<scenix::SceneObject> progressRootGo;
  scenix::Ref<scenix::UIRectangle> progressFillRoot;
  scenix::Ref<scenix::UIRectangle> progressFill;  // stretched over its root
  scenix::Ref<scenix::UIText> percentTxt;
  scenix::Ref<scenix::UIText> progressLoadingTxt;

  // Shows the shipped picture. Calls back also when there is none.
  scenix::Routine ChangeBg(scenix::Delegate<void()> callback);
  // The picture that is shown, or that was when the launch scene ended.
  scenix::Ref<scenix::Texture> GetBackground() const;

  void ShowLoading();
  // Only the first call counts: it starts the bar, whose text tells `total` bytes.
  void SetProgress(uint64_t current, uint64_t total);
  scenix::Routine SetProgressSimulate(uint64_t current, uint64_t total);
  scenix::Routine QuickToComplete(float startValue, float endValue, float duration, uint64_t total);
  void SetAllProgressUI(float progress, uint64_t total);
  void OnSceneReady();  // sweeps

  void OnDestroy() override;

 private:
  bool hasSetFake_ = false;
  float progress_ = 0;
  uint64_t total_ = 0;
  scenix::Ref<scenix::Texture> picture_;  // its own
  scenix::Ref<scenix::Texture> background_;
};

}  // namespace Launch
