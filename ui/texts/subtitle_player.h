#pragma once

#include <string>
#include <vector>

#include "engine/audio/video_player.h"
#include "engine/ui/text/text.h"

namespace Druv::UI {

// The subtitles of one film in one language.
class SubtitleData : public scenix::DataAsset {
 public:
  struct Data {
    int start = 0;  // milliseconds of the film
    int end = 0;
    std::string text;
  };

  scenix::Ref<scenix::Font> font;  // absent: the text keeps its font, size and style
  int fontSize = 0;
  scenix::FontStyle fontStyle = scenix::FontStyle::Normal;
  std::string lang;
  std::vector<Data> data;  // in the order of playing
};

// Shows the cues by the clock of a video player, from its start on. It never goes back to a cue.
class SubtitlePlayer : public scenix::Component {
 public:
  void Play(const scenix::Ref<SubtitleData>& subtitle);
  void Stop();
  scenix::Routine PlayWork(scenix::Ref<SubtitleData> subtitle);

  void Player_started(scenix::Ref<scenix::VideoPlayer> source);
  void Player_errorReceived(scenix::Ref<scenix::VideoPlayer> source, std::string message);

  void Awake() override;
  void OnDestroy() override;

  scenix::Ref<scenix::UIText> text;
  int offset = 0;  // milliseconds that all cues come later
  scenix::Ref<SubtitleData> subtitle;
  int fade = 100;  // milliseconds, at both ends of a cue
  scenix::Ref<scenix::VideoPlayer> player;

 private:
  float GetAlpha(int64_t time, int64_t start, int64_t end) const;
};

}  // namespace Druv::UI
