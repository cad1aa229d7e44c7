/*
 * Shows timed subtitles in step with a video. The player's start event leads to Play, which
 * replaces the routine that is running by a new PlayWork. That walks through the cues in order,
 * comparing each with the player's clock once a frame, and sets the text when a cue begins,
 * empties it when the cue is over and fades it by GetAlpha.
 */
#include "ui/texts/subtitle_player.h"

#include "engine/base/log.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"

namespace Druv::UI {

using namespace scenix;

void SubtitlePlayer::Awake() {
  const Ref<SubtitlePlayer> self = this;
  player->started.Add(Bind<&SubtitlePlayer::Player_started>(self));
  player->failed.Add(Bind<&SubtitlePlayer::Player_errorReceived>(self));
}

void SubtitlePlayer::OnDestroy() {
  if (!player) return;
  const Ref<SubtitlePlayer> self = this;
  // Built from the same method and component as in Awake, so that it matches the handler added
  // there.
  player->started.Remove(Bind<&SubtitlePlayer::Player_started>(self));
  player->failed.Remove(Bind<&SubtitlePlayer::Player_errorReceived>(self));
}

void SubtitlePlayer::Player_started(Ref<VideoPlayer>) {
  Play(subtitle);
}

void SubtitlePlayer::Player_errorReceived(Ref<VideoPlayer>, std::string message) {
  Log::Error(message);
}

void SubtitlePlayer::Play(const Ref<SubtitleData>& subtitle) {
  // Two routines at once would write to the same text.
  StopAllRoutines();
  StartRoutine(PlayWork(subtitle));
}

void SubtitlePlayer::Stop() {
  StopAllRoutines();
  text->SetText("");
}

Routine SubtitlePlayer::PlayWork(Ref<SubtitleData> subtitle) {
  if (subtitle->font) {
    text->SetFont(subtitle->font);
    text->SetFontSize(subtitle->fontSize);
    text->SetFontStyle(subtitle->fontStyle);
  }
  int64_t seen = INT64_MIN;  // the clock in the frame before; a cue at 0 has yet to begin
  for (size_t i = 0; i < subtitle->data.size();) {
    // Whole milliseconds, cut off: 1.2345 seconds give 1234.
    const int64_t now = TruncateToInt(player->time * 1000);
    const SubtitleData::Data& cue = subtitle->data[i];
    // Added in 64 bits, since the sum of two ints could overflow.
    const int64_t start = int64_t{offset} + cue.start, end = int64_t{offset} + cue.end;
    // True in the frame in which the clock passes the start: for a start at 1000, seen is 990 and
    // now 1006.
    const bool begins = seen < start && now >= start;
    // A cue that begins is not over in the same frame, even if the clock is already past its end.
    const bool isOver = !begins && now >= end;
    if (begins || isOver) text->SetText(begins ? cue.text : std::string());
    // Uses the clock of the frame before, so a cue is still invisible in the frame that sets its
    // text.
    text->SetAlpha(GetAlpha(seen, start, end));
    if (isOver) {
      // Goes on without waiting and leaves `seen` alone. If one cue ends and the next starts at
      // 3000, a step from 2990 to 3006 ends the first and begins the second in one frame. Cues
      // long past are skipped the same way.
      ++i;
    } else {
      seen = now;
      co_await NextFrame();
    }
  }
}

// With a fade of 100, a cue from 1000 to 3000 has 0.5 at 1050, 1 at 2000 and 0.25 at 2975. In a
// cue too short for both fades the first one takes precedence.
float SubtitlePlayer::GetAlpha(int64_t time, int64_t start, int64_t end) const {
  if (time < start || time > end) return 0;
  // A fade of 0 shows the cue at once and must not reach the division.
  if (fade > 0 && time <= start + fade) return static_cast<float>(time - start) / fade;
  if (fade > 0 && time >= end - fade) return static_cast<float>(end - time) / fade;
  return 1;
}

namespace {
const auto kData = Register<SubtitleData::Data>()
                       .Field<&SubtitleData::Data::start>()
                       .Field<&SubtitleData::Data::end>()
                       .Field<&SubtitleData::Data::text>();
const auto kSubtitleData = Register<SubtitleData, DataAsset>()
                               .Field<&SubtitleData::font>()
                               .Field<&SubtitleData::fontSize>()
                               .Field<&SubtitleData::fontStyle>()
                               .Field<&SubtitleData::lang>()
                               .Field<&SubtitleData::data>();
const auto kSubtitlePlayer = Register<SubtitlePlayer, Component>()
                                 .Field<&SubtitlePlayer::text>()
                                 .Field<&SubtitlePlayer::offset>()
                                 .Field<&SubtitlePlayer::subtitle>()
                                 .Field<&SubtitlePlayer::fade>()
                                 .Field<&SubtitlePlayer::player>()
                                 .Method<&SubtitlePlayer::Play>()
                                 .Method<&SubtitlePlayer::Stop>()
                                 .Method<&SubtitlePlayer::PlayWork>()
                                 .Method<&SubtitlePlayer::Player_started>()
                                 .Method<&SubtitlePlayer::Player_errorReceived>();
}  // namespace

}  // namespace Druv::UI
