/*
 * Gives cutscenes their shared control of play and input. The base has nothing to play and merely
 * switches the battle's input off and on. The stepped kind runs `PlayWork` as a routine and keeps
 * `isPlaying` true to it when it fails or is cut short. The text kind leaves the input on and
 * turns taps into the `signaled` flag, which the waits of the running routine look at and use up.
 */
#include "battle/presentation/cutscenes/battle_cutscene.h"

#include "battle/playback/layout/battle_input.h"
#include "battle/playback/player/battle_event.h"
#include "battle/playback/player/battle_player.h"
#include "core/util/game_scheme_proxy.h"
#include "engine/base/guard.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/text/text.h"
#include "ui/texts/text_settings.h"

namespace Druv::Battle {

using scenix::Ref;

void BattleCutscene::Awake() {
  LocalizeText();
}

void BattleCutscene::LocalizeText() const {
  Common::GameSchemeProxy::LangUtil::TranslateGameObject(GetSceneObject());
  Common::GameSchemeProxy::LangUtil::SetFontSize(GetSceneObject());
}

void BattleCutscene::Play() {}

bool BattleCutscene::IsPlaying() const {
  return false;
}

void BattleCutscene::Stop() {}

void BattleCutscene::CaptureInput(Ref<BattleInput> input) {
  input->SetEnabled(false);
}

// Switches the input on whatever its state was before the capture.
void BattleCutscene::ReleaseInput(Ref<BattleInput> input) {
  input->SetEnabled(true);
}

void SteppedCutscene::Play() {
  // The flag isn't raised here. `PlayWork` has to raise it before its first wait, or a second call
  // would start a second routine beside the first.
  if (!isPlaying) StartRoutine(PlayToAnEnd());
}

// The battle waits for as long as it is playing.
scenix::Routine SteppedCutscene::PlayToAnEnd() {
  try {
    co_await PlayWork();
  } catch (...) {
    // The error leaves `PlayWork` before the line that lowers the flag, so it is lowered here, and
    // the error is passed on to whoever runs the routine.
    isPlaying = false;
    throw;
  }
}

bool SteppedCutscene::IsPlaying() const {
  return isPlaying;
}

// The routine ends with the object's activity, and the battle would wait for ever.
void SteppedCutscene::OnDisable() {
  // Disabling just the component also leads here, but its routines go on then, so the scene must
  // stay in play.
  if (!GetSceneObject()->IsActiveInHierarchy()) Abort();
}

// With `reset` false this only peeks, and the request remains for the next look.
bool SteppedCutscene::CheckInput(bool reset) {
  const bool wasSignaled = signaled;
  if (reset) signaled = false;
  return wasSignaled;
}

void SteppedCutscene::Abort() {
  // A stopped routine doesn't reach the lines after its current wait. What `PlayWork` would have
  // tidied up at its end is therefore left to the caller; only the flag is handled here.
  StopAllRoutines();
  isPlaying = false;
}

scenix::Routine SteppedCutscene::AwaitInput(float seconds) {
  // Cleared first, since a wait of 0 seconds has no pass and would leave the answer of an earlier
  // wait.
  wasAsked_ = false;
  // A request made before the wait ends it in its first pass. For 0.5 s in frames of 0.25 s the
  // input is looked at when 0 and 0.25 s have passed, and no more at 0.5.
  for (float elapsed = 0; elapsed < seconds; elapsed += scenix::Time::Delta()) {
    wasAsked_ = CheckInput(true);
    if (wasAsked_) co_return;
    co_await scenix::NextFrame();
  }
}

void TextCutscene::CaptureInput(Ref<BattleInput> input) {
  input->RegisterOnClickHandler(scenix::Bind<&TextCutscene::OnClick>(Ref(this)));
}

void TextCutscene::ReleaseInput(Ref<BattleInput> input) {
  // Binds the same method and object as the capture did, to name the handler to be removed. One
  // call takes back one capture, which matters to a scene that is registered twice.
  input->DeregisterOnClickHandler(scenix::Bind<&TextCutscene::OnClick>(Ref(this)));
}

bool TextCutscene::OnClick(scenix::Vector2) {
  Signal();
  return true;
}

void TextCutscene::Signal() {
  // A flag and not a count: several taps before the next look are worth one.
  signaled = true;
}

void TextCutscene::Report(const scenix::UIText& line) const {
  const auto key = line.GetSceneObject()->GetComponent<UI::LocalizationText>();
  // Lines without a localization component have no key and go unreported.
  if (report && key) scenix::RaiseGuarded(BattleEvent::OnBattleDialog, key->TextKey);
}

// Expects `start` to be inside the text. Bytes of the form 10xxxxxx continue a UTF-8 character, so
// they are skipped: in "你好", of three bytes each, 0 leads to 3 and 3 to 6. It moves on by at least
// one byte, so a loop over it ends even on malformed text.
size_t TextCutscene::EndOfCharacter(std::string_view text, size_t start) {
  size_t end = start + 1;
  while (end < text.size() && (text[end] & 0xC0) == 0x80) ++end;
  return end;
}

namespace {
const auto kCutscene = scenix::Register<BattleCutscene, scenix::Component>()
                           .Field<&BattleCutscene::player>()
                           .Method<&BattleCutscene::Awake>()
                           .Method<&BattleCutscene::LocalizeText>()
                           .Method<&BattleCutscene::Play>()
                           .Method<&BattleCutscene::IsPlaying>()
                           .Method<&BattleCutscene::Stop>()
                           .Method<&BattleCutscene::CaptureInput>()
                           .Method<&BattleCutscene::ReleaseInput>();
// Both flags describe a play under way, so they are marked as not stored.
const auto kStepped = scenix::Register<SteppedCutscene, BattleCutscene>()
                          .Field<&SteppedCutscene::signaled>()
                          .NotStored()
                          .Field<&SteppedCutscene::isPlaying>()
                          .NotStored()
                          .Method<&SteppedCutscene::Play>()
                          .Method<&SteppedCutscene::IsPlaying>()
                          .Method<&SteppedCutscene::CheckInput>();
const auto kText = scenix::Register<TextCutscene, SteppedCutscene>()
                       .Field<&TextCutscene::report>()
                       .Field<&TextCutscene::textSpeed>()
                       .Field<&TextCutscene::autoNext>()
                       .Method<&TextCutscene::CaptureInput>()
                       .Method<&TextCutscene::ReleaseInput>()
                       .Method<&TextCutscene::OnClick>()
                       .Method<&TextCutscene::Signal>();
}  // namespace

}  // namespace Druv::Battle
