#pragma once

#include <memory>
#include <vector>

#include "battle/presentation/cutscenes/battle_cutscene.h"

namespace scenix {
class Texture;
class Tween;
class UICanvasGroup;
class UIRawImage;
}  // namespace scenix
namespace Druv::UI {
class SpriteSwitcher;
}

namespace Druv::Battle {

// Pictures, one after the other, each until its time is up or the button is pressed.
class BattleCutsceneCartoon : public SteppedCutscene {
 public:
  void Stop() override;
  void ShowNext();  // the button

  scenix::Routine PlayWork() override;
  scenix::Routine ShowImage();

  float waitTime = 8;
  float fadeInTime = 0.5f;   // of each picture
  float fadeOutTime = 0.5f;  // after the last
  float startAlpha = 0.3f;
  float endAlpha = 0.1f;
  scenix::Ref<scenix::UIRawImage> image;
  scenix::Ref<UI::SpriteSwitcher> nextImage;          // the button's: Chinese, then any other
  std::vector<scenix::Ref<scenix::Texture>> zh_texs;  // it has as many pictures as these
  std::vector<scenix::Ref<scenix::Texture>> en_texs;

  int32_t curIndex = 0;
  scenix::Ref<scenix::UICanvasGroup> cg;  // of `image`

 private:
  bool IsPastLast() const;
  void FadeTo(float alpha, float seconds);

  scenix::SharedRef<scenix::Tween> fade_;
};

}  // namespace Druv::Battle
