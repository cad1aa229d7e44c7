#pragma once

#include <cstdint>
#include <string>

#include "engine/audio/video_player.h"
#include "engine/ui/text/text.h"

namespace global::UI {

// One subtitle of a video: typed out, a UTF-16 unit at a time, and later faded, both by the video's
// clock and anew at each of its starts.
class TypeWriter : public scenix::Component {
 public:
  void Player_started(scenix::Ref<scenix::VideoPlayer> source);
  void Play();
  void Fade();
  void SetTextAlpha(float alpha);
  scenix::Routine PlayWork(std::string context);
  scenix::Routine FadeWork(float time);

  void Awake() override;
  void Update() override;
  void OnDestroy() override;

  scenix::Ref<scenix::UIText> text;
  int32_t langID = 0;   // 0: the element's own text
  float textSpeed = 0;  // seconds for the whole subtitle
  scenix::Ref<scenix::VideoPlayer> player;
  float playTime = 0;  // both on the video's clock
  float fadeTime = 0;
  float fadeLength = 0;

 private:
  double lastTime = 0;
  double deltaTime = 0;  // of the last frame in which the video played
  std::string subtitle_;
  scenix::RoutineHandle typing_;
  scenix::RoutineHandle fading_;
};

}  // namespace global::UI
