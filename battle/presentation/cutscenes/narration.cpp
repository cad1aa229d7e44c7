/*
 * Plays shots of text as coroutines that wait on one another: a shot first hides its lines, then
 * brings them in one at a time by fading, moving or typing, and may wait for a tap after a line.
 * The fades, the waits for a tap and the closing wait share `timeElapsed` as their clock and
 * restart it from zero, so these steps must not overlap. The block at the end makes the types
 * known to the engine's registry.
 */
#include "battle/presentation/cutscenes/narration.h"

#include <algorithm>
#include <string>

#include "engine/frame/time.h"
#include "engine/math/color.h"
#include "engine/object/register.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text/text.h"

namespace Druv::Battle {

using scenix::NextFrame;
using scenix::Ref;
using scenix::Routine;
using scenix::Time;
using Narration = BattleCutsceneNarration;

void Narration::Skip() {
  Abort();
}

Routine Narration::PlayWork() {
  isPlaying = true;
  for (size_t i = 0; i < shotList.size(); ++i) co_await PlayShot(shotList[i]);
  for (timeElapsed = 0; timeElapsed < waitTime; timeElapsed += Time::Delta()) co_await NextFrame();
  isPlaying = false;
}

// The shot is taken by value, so the coroutine owns the scripts that its loops refer to across
// frames. The lines are made transparent before the first one plays; otherwise later lines could
// already be seen.
Routine Narration::PlayShot(Shot shot) {
  for (const Script& script : shot.scripts) {
    if (script.txt) script.txt->SetColor(scenix::WithAlpha(scenix::kWhite, 0));
  }
  for (const Script& script : shot.scripts) co_await ShowTextOneByOne(script);
}

Routine Narration::ShowTextOneByOne(Script script) {
  CheckInput(true);  // a tap from before doesn't count
  if (!script.txt) co_return;
  script.txt->SetColor(scenix::kWhite);
  Report(*script.txt);
  const auto has = [&](AnimationStyle bit) {
    return (static_cast<int>(script.style) & static_cast<int>(bit)) != 0;
  };
  // The order of the tests decides between combined bits: FadeIn with Flow (3) fades in place, and
  // Flow with Type (6) moves and is not typed.
  if (has(AnimationStyle::FadeIn) || has(AnimationStyle::Flow)) {
    if (posy.keys.empty() || alpha.keys.empty()) co_return;
    co_await Fade(script.txt, !has(AnimationStyle::FadeIn));
  } else if (has(AnimationStyle::Type)) {
    co_await TypeOut(script.txt);
  }
  if (!script.needClick) co_return;
  for (timeElapsed = 0; !CheckInput(true) && timeElapsed < autoNext; timeElapsed += Time::Delta()) {
    co_await NextFrame();
  }
}

Routine Narration::Fade(Ref<scenix::UIText> line, bool flows) {
  const float length = std::max(posy.GetEndTime(), alpha.GetEndTime());
  for (timeElapsed = 0; line && timeElapsed <= length; timeElapsed += Time::Delta()) {
    line->SetAlpha(alpha.Evaluate(timeElapsed));
    // Just the height follows the curve; x is read back and kept.
    if (const auto area = scenix::UIRectangle::Of(line); area && flows) {
      area->SetAnchoredPosition({area->GetAnchoredPosition().x, posy.Evaluate(timeElapsed)});
    }
    co_await NextFrame();
  }
}

// The full text is kept aside because the line itself is overwritten with growing prefixes.
// `shown` is a byte offset: for "abc" it goes 0, 1, 2, 3 with three pauses, and the break comes
// before a fourth.
Routine Narration::TypeOut(Ref<scenix::UIText> line) {
  const std::string whole = line->GetText();
  for (size_t shown = 0; line; shown = EndOfCharacter(whole, shown)) {
    line->SetText(whole.substr(0, shown));
    if (shown == whole.size()) break;
    for (float elapsed = 0; elapsed < textSpeed; elapsed += Time::Delta()) co_await NextFrame();
  }
}

namespace {
using Style = Narration::AnimationStyle;
const bool kStyles = scenix::RegisterEnum<Style, Style::FadeIn, Style::Flow, Style::Type>();
const auto kScript = scenix::Register<Narration::Script>()
                         .Field<&Narration::Script::style>()
                         .Field<&Narration::Script::txt>()
                         .Field<&Narration::Script::needClick>();
const auto kNarrationShot = scenix::Register<Narration::Shot>().Field<&Narration::Shot::scripts>();
const auto kNarration = scenix::Register<Narration, TextCutscene>()
                            .Field<&Narration::posy>()
                            .Field<&Narration::alpha>()
                            .Field<&Narration::waitTime>()
                            .Field<&Narration::shotList>()
                            .Field<&Narration::timeElapsed>()
                            .Method<&Narration::Skip>()
                            .Method<&Narration::PlayWork>()
                            .Method<&Narration::PlayShot>()
                            .Method<&Narration::ShowTextOneByOne>();
}  // namespace

}  // namespace Druv::Battle
