/*
 * Plays a dialogue shot by shot: each line is switched on, typed out character by character, held
 * until a tap, a choice or the time, and switched off again. The scene registers for taps itself
 * during a play, in addition to its owner's capture, and `listenedTo_` remembers that
 * registration. Each way out of a play must therefore pass through `StopListening`, or leave it to
 * the next play.
 */
#include "battle/presentation/cutscenes/dialog.h"

#include <string>
#include <utility>

#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/layout/battle_input.h"
#include "battle/playback/player/battle_player.h"
#include "engine/animation/animation_clip.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/text.h"

namespace Druv::Battle {

using scenix::Ref;
using scenix::Routine;
using scenix::Time;
using Dialog = BattleCutsceneDialog;

void Dialog::Stop() {
  // The aborted routine no longer gets to its own `StopListening`, so it is called here.
  Abort();
  StopListening();
}

void Dialog::OnDestroy() {
  StopListening();
}

void Dialog::OnSelect() {
  Signal();
}

void Dialog::StopListening() {
  // The reference is emptied before the release, so a repeated call does nothing. A second release
  // would remove the handler that the owner registered.
  if (const auto input = std::exchange(listenedTo_, nullptr)) ReleaseInput(input);
}

Routine Dialog::PlayWork() {
  isPlaying = true;
  StopListening();  // of a play that didn't come to its end
  if (player && player->hub) listenedTo_ = player->hub->input;
  if (listenedTo_) CaptureInput(listenedTo_);
  for (size_t i = 0; i < shotList.size(); ++i) co_await PlayShot(shotList[i]);
  StopListening();
  isPlaying = false;
}

// Takes the shot by value: the copy lives as long as the routine, whatever happens to `shotList`
// during its waits.
Routine Dialog::PlayShot(Shot shot) {
  if (shot.scripts.empty()) {
    // A shot without lines plays one clip, the fade-in if there is one, and waits for it.
    const auto clip = shot.fadeIn ? shot.fadeIn : shot.fadeOut;
    co_await PlayAnimation(clip);
    co_return;
  }
  // Runs beside the first line. The fade-out below isn't awaited either, so the next shot or the
  // end of the play can come while it runs.
  StartRoutine(PlayAnimation(shot.fadeIn));
  for (size_t i = 0; i < shot.scripts.size(); ++i) {
    const Ref<scenix::UIText> line = shot.scripts[i];
    if (!line) continue;
    line->GetSceneObject()->SetActive(true);
    co_await ShowTextOneByOne(line);
    // The list of choices may be shorter than that of the lines or have gaps; such lines go on by
    // tap or time.
    if (i < shot.selection.size() && shot.selection[i])
      co_await WaitForSelection(shot.selection[i]);
    else
      co_await WaitForAutoNext();
    ShowNextButton(false);
    if (line) line->GetSceneObject()->SetActive(false);
  }
  StartRoutine(PlayAnimation(shot.fadeOut));
}

Routine Dialog::PlayAnimation(Ref<scenix::AnimationClip> clip) {
  for (float time = 0; clip && time < clip->GetLength(); time += Time::Delta()) {
    clip->Sample(GetSceneObject(), time);
    co_await scenix::NextFrame();
  }
}

Routine Dialog::ShowTextOneByOne(Ref<scenix::UIText> text) {
  Report(*text);
  // The text object is the only source of the line, so it is kept here before it is emptied.
  const std::string whole = text->GetText();
  text->SetText("");
  for (size_t shown = 0; shown < whole.size() && text;) {
    if (CheckInput(true)) {
      text->SetText(whole);
      break;
    }
    // Only peeks at the tap, so that the outer loop finds it and shows the whole line. If it came
    // with the last character, the pause below uses it up instead.
    for (float elapsed = 0; elapsed < textSpeed && !CheckInput(false); elapsed += Time::Delta()) {
      co_await scenix::NextFrame();
    }
    shown = EndOfCharacter(whole, shown);
    if (text) text->SetText(whole.substr(0, shown));
  }
  // Holds the full line for one more character's time: "ab" at 0.25 s takes 0.75 s until the
  // button appears.
  co_await AwaitInput(textSpeed);
  ShowNextButton(true);
}

Routine Dialog::WaitForAutoNext() {
  co_await AwaitInput(autoNext);
}

Routine Dialog::WaitForSelection(Ref<scenix::SceneObject> selection) {
  // There is no time limit. `OnSelect` and an ordinary tap raise the same flag, so either ends the
  // wait.
  selection->SetActive(true);
  while (!CheckInput(true)) co_await scenix::NextFrame();
  if (selection) selection->SetActive(false);
}

void Dialog::ShowNextButton(bool isShown) const {
  if (nextButton) nextButton->GetSceneObject()->SetActive(isShown);
}

namespace {
const auto kShot = scenix::Register<Dialog::Shot>()
                       .Field<&Dialog::Shot::fadeIn>()
                       .Field<&Dialog::Shot::fadeOut>()
                       .Field<&Dialog::Shot::scripts>()
                       .Field<&Dialog::Shot::selection>();
const auto kDialog = scenix::Register<Dialog, TextCutscene>()
                         .Field<&Dialog::nextButton>()
                         .Field<&Dialog::shotList>()
                         .Method<&Dialog::Stop>()
                         .Method<&Dialog::OnSelect>()
                         .Method<&Dialog::PlayWork>()
                         .Method<&Dialog::PlayShot>()
                         .Method<&Dialog::PlayAnimation>()
                         .Method<&Dialog::ShowTextOneByOne>()
                         .Method<&Dialog::WaitForAutoNext>()
                         .Method<&Dialog::WaitForSelection>();
}  // namespace

}  // namespace Druv::Battle
