/*
 * Types a subtitle out and fades it in step with a video. A start of the player calls
 * Player_started, which begins two routines anew: PlayWork waits for playTime and adds units,
 * FadeWork waits for fadeTime and lowers the alpha. Both advance by deltaTime, which Update takes
 * from the video's time. The player has to be set before Awake, which subscribes to it.
 */
#include "ui/animation/type_writer.h"

#include "core/util/game_scheme_proxy.h"
#include "engine/base/text.h"
#include "engine/object/register.h"

namespace global::UI {

using scenix::Ref;

void TypeWriter::Player_started(Ref<scenix::VideoPlayer>) {
  Play();
  Fade();
}

void TypeWriter::Play() {
  if (langID != 0) {
    subtitle_ = Druv::Common::GameSchemeProxy::Lang::Get(langID).value_or("");
  } else if (!typing_.IsRunning()) {  // else the element has only a part of it
    subtitle_ = text->GetText();
  }
  typing_.Stop();
  typing_ = StartRoutine(PlayWork(subtitle_));
}

void TypeWriter::Fade() {
  fading_.Stop();
  fading_ = StartRoutine(FadeWork(fadeLength));
}

void TypeWriter::SetTextAlpha(float alpha) {
  text->SetAlpha(alpha);
}

scenix::Routine TypeWriter::PlayWork(std::string context) {
  const std::u16string units = scenix::ToUtf16(context);
  // Not finite for an empty text, but then the loop that uses it doesn't run.
  const float unitTime = textSpeed / static_cast<float>(units.size());
  text->SetText("");
  co_await scenix::Until([this] { return player->time >= playTime; });
  // An earlier fade may have left the element disabled and faded.
  text->SetEnabled(true);
  SetTextAlpha(1);
  for (size_t shown = 1; shown <= units.size(); ++shown) {
    // Each unit waits from zero: 0.45 seconds for five units is 0.09 each, which frames of 0.02
    // round up to five frames, or 0.1.
    for (float waited = 0; waited < unitTime; waited += static_cast<float>(deltaTime)) {
      co_await scenix::NextFrame();
    }
    text->SetText(scenix::FromUtf16(std::u16string_view(units).substr(0, shown)));
  }
}

scenix::Routine TypeWriter::FadeWork(float time) {
  co_await scenix::Until([this] { return player->time >= fadeTime; });
  // A length of 0 skips the loop with its division, and the text is hidden at once.
  for (float elapsed = 0; elapsed < time;) {
    SetTextAlpha(1 - elapsed / time);
    elapsed += static_cast<float>(deltaTime);
    co_await scenix::NextFrame();
  }
  text->SetEnabled(false);
}

void TypeWriter::Awake() {
  player->started.Add(Bind<&TypeWriter::Player_started>(Ref(this)));
}

void TypeWriter::Update() {
  if (!player || !player->IsPlaying()) return;
  // A jump from 5 back to 0 would give -5 and turn the waits backwards; it counts as 0.
  deltaTime = std::max(player->time - lastTime, 0.0);  // it may have begun again
  lastTime = player->time;
}

void TypeWriter::OnDestroy() {
  if (player) player->started.Remove(Bind<&TypeWriter::Player_started>(Ref(this)));
}

namespace {
using Self = TypeWriter;
const auto kTypeWriter = scenix::Register<Self, scenix::Component>()
                             .Field<&Self::text>()
                             .Field<&Self::langID>()
                             .Field<&Self::textSpeed>()
                             .Field<&Self::player>()
                             .Field<&Self::playTime>()
                             .Field<&Self::fadeTime>()
                             .Field<&Self::fadeLength>()
                             .Method<&Self::Player_started>()
                             .Method<&Self::Play>()
                             .Method<&Self::Fade>()
                             .Method<&Self::SetTextAlpha>()
                             .Method<&Self::PlayWork>()
                             .Method<&Self::FadeWork>();
}  // namespace

}  // namespace global::UI
