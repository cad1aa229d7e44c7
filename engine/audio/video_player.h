#pragma once

#include <string>

#include "engine/asset/asset.h"
#include "engine/base/event.h"
#include "engine/scene/component.h"

namespace scenix {

// Nothing is shown here, so a film is known by its length alone.
class VideoClip final : public DataAsset {
 public:
  double length = 0;  // seconds
};

// Plays a film: a clock that runs in real time. Main thread.
class VideoPlayer final : public Component {
 public:
  // It begins in its next update, with `started`; without a clip, with `failed`.
  void Play() noexcept { wanted_ = !playing_; }
  void Pause() noexcept { wanted_ = playing_ = false; }
  void Stop() noexcept;
  bool IsPlaying() const noexcept { return playing_; }

  void OnEnable() override { wanted_ = playOnEnable; }
  void Update() override;
  void OnDisable() override { Stop(); }

  Ref<VideoClip> clip;
  double time = 0;
  bool loop = false;
  bool playOnEnable = true;
  Event<Ref<VideoPlayer>> started;
  Event<Ref<VideoPlayer>> reachedEnd;
  EventOf<void(Ref<VideoPlayer> player, std::string error)> failed;

 private:
  bool wanted_ = false;
  bool playing_ = false;
};

}  // namespace scenix
