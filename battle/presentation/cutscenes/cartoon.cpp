/*
 * Shows a list of pictures in turn, each fading in while its waiting time already runs. The
 * routine and the button share `curIndex`: a press moves it on at once and signals the wait, and
 * otherwise `ShowImage` moves it when the time is up. After the last picture the image fades out,
 * and either the routine ends itself or a delayed `Stop` ends it.
 */
#include "battle/presentation/cutscenes/cartoon.h"

#include "core/util/game_scheme_proxy.h"
#include "engine/draw/texture.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/tween/tween.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphics/image.h"
#include "ui/sprites/sprite_switcher.h"
#include "ui/util/item_at.h"

namespace Druv::Battle {

using scenix::Routine;
using scenix::Tween;
using Cartoon = BattleCutsceneCartoon;

namespace {

bool IsChinese() {
  return Common::GameSchemeProxy::Lang::GetUseLang() == "zh";
}

}  // namespace

void Cartoon::Stop() {
  Abort();
}

void Cartoon::ShowNext() {
  // The guard keeps the signed counter from overflowing, which would be undefined behaviour.
  if (curIndex < INT32_MAX) ++curIndex;
  if (!IsPastLast()) {
    signaled = true;
    return;
  }
  // On the last picture no signal is given: the routine stays in its wait while the image fades,
  // and the delayed `Stop` cuts it off.
  FadeTo(endAlpha, fadeOutTime);
  Tween::CallAfter(this, fadeOutTime, scenix::Bind<&Cartoon::Stop>(scenix::Ref(this)));
}

Routine Cartoon::PlayWork() {
  isPlaying = true;
  cg = image ? image->GetSceneObject()->GetComponent<scenix::UICanvasGroup>() : nullptr;
  if (nextImage) nextImage->Switch(IsChinese() ? 0 : 1);
  for (size_t i = 0; i < zh_texs.size(); ++i) {
    if (cg) cg->alpha = startAlpha;
    // Not awaited, so the fade is part of the waiting time: with 0.5 s of 8, the picture stands at
    // full alpha for 7.5 s.
    FadeTo(1, fadeInTime);
    co_await ShowImage();
    // Without a canvas group there is nothing to fade, and the scene ends right after its last
    // picture.
    if (!cg || !IsPastLast()) continue;
    FadeTo(endAlpha, fadeOutTime);
    co_await scenix::Seconds(fadeOutTime);
  }
  isPlaying = false;
}

Routine Cartoon::ShowImage() {
  bool wasAsked = false;  // then ShowNext has counted already
  // An index that either list lacks is passed over without a wait, whichever language is in use.
  if (image && UI::HasItemAt(zh_texs, curIndex) && UI::HasItemAt(en_texs, curIndex)) {
    image->SetTexture((IsChinese() ? zh_texs : en_texs)[static_cast<size_t>(curIndex)]);
    co_await AwaitInput(waitTime);
    // A press in the very frame in which the time is up must not skip two pictures.
    wasAsked = wasAsked_ || CheckInput(true);
  }
  // If the button is pressed at picture 0, `ShowNext` has made the index 1 already; counting again
  // would give 2 and leave picture 1 out.
  if (!wasAsked && curIndex < INT32_MAX) ++curIndex;
}

bool Cartoon::IsPastLast() const {
  // `std::ssize` keeps the comparison signed. An empty list is past its last picture from the
  // start.
  return curIndex >= std::ssize(zh_texs);
}

void Cartoon::FadeTo(float alpha, float seconds) {
  if (!cg) return;
  // Two running fades would both write the alpha. The new one starts from the present value, so an
  // interrupted fade goes on without a jump.
  if (fade_) fade_->Kill();
  fade_ = Tween::Run(cg, seconds, [group = cg, from = cg->alpha, alpha](float share) {
    group->alpha = scenix::Lerp(from, alpha, share);
  });
  fade_->SetEase(scenix::Ease::Linear);
}

static const auto kCartoon = scenix::Register<Cartoon, SteppedCutscene>()
                                 .Field<&Cartoon::waitTime>()
                                 .Field<&Cartoon::fadeInTime>()
                                 .Field<&Cartoon::fadeOutTime>()
                                 .Field<&Cartoon::startAlpha>()
                                 .Field<&Cartoon::endAlpha>()
                                 .Field<&Cartoon::image>()
                                 .Field<&Cartoon::nextImage>()
                                 .Field<&Cartoon::zh_texs>()
                                 .Field<&Cartoon::en_texs>()
                                 .Field<&Cartoon::curIndex>()
                                 .Field<&Cartoon::cg>()
                                 .Method<&Cartoon::Stop>()
                                 .Method<&Cartoon::ShowNext>()
                                 .Method<&Cartoon::PlayWork>()
                                 .Method<&Cartoon::ShowImage>();

}  // namespace Druv::Battle
