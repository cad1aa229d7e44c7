#pragma once

#include <memory>

#include "engine/object/ref.h"

namespace scenix {

class PlayableBehaviour;

struct FrameData {
  enum class Kind { Playback, Evaluate };  // the director plays, or is set to a time by hand

  Kind kind = Kind::Playback;
  float deltaTime = 0;  // 0 also when a clip pauses because its director pauses or stops
};

// One clip in one play of a timeline: its behaviour and its own clock. Copies stand for the same.
class Playable {
 public:
  Playable() : Playable(nullptr, 0) {}  // the empty one: nothing plays
  Playable(SharedRef<PlayableBehaviour> behaviour, double duration);

  SharedRef<PlayableBehaviour> GetBehaviour() const noexcept { return state_->behaviour; }

  // Seconds. A behaviour may change both; the clip keeps its place in the timeline all the same,
  // and the next frame sets the time again.
  double GetTime() const noexcept { return state_->time; }
  void SetTime(double time) const noexcept { state_->time = time; }
  double GetDuration() const noexcept { return state_->duration; }
  void SetDuration(double duration) const noexcept { state_->duration = duration; }

  // Time over duration; 1 for a clip without length.
  float GetProgress() const noexcept;
  // Seconds of the clip for each of the timeline.
  double GetSpeed() const noexcept { return state_->speed; }
  void SetSpeed(double speed) const noexcept { state_->speed = speed; }

 private:
  struct State {
    SharedRef<PlayableBehaviour> behaviour;
    double duration;
    double time = 0;
    double speed = 1;
  };
  SharedRef<State> state_;
};

// The work of a clip. Each moment may play, stop or change any director, its own too; an error that
// leaves one is logged. No clip that playback passes is left out, however short: it starts, is
// processed at its end, and pauses.
class PlayableBehaviour {
 public:
  virtual ~PlayableBehaviour() = default;

  virtual void OnGraphStart(const Playable&) {}                   // before any clip plays
  virtual void OnClipStart(const Playable&, const FrameData&) {}  // each time it becomes active
  virtual void PrepareFrame(const Playable&, const FrameData&) {}
  // With the object that the track is bound to.
  virtual void ProcessFrame(const Playable&, const FrameData&, Ref<Object>) {}
  virtual void OnClipPause(const Playable&, const FrameData&) {}
  virtual void OnGraphStop(const Playable&) {}  // also when the clip never started
};

}  // namespace scenix
