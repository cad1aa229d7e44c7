#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "engine/animation/animated.h"
#include "engine/base/ordered_map.h"
#include "engine/timeline/timeline.h"

namespace scenix {

class PlayableGraph;

// Plays a timeline, with its tracks bound to objects.
//
// A play takes the clips, bindings and mute flags as they are when it begins, and goes on when the
// timeline is unloaded. It ends by Stop, by SetTimeline, when the director is disabled, or at the
// timeline's end. The director is stopped before the behaviours hear of that: they may use it again
// at once.
class Director : public Animated {
 public:
  enum class State { Stopped, Playing, Paused };
  enum class WrapMode { None, Hold, Loop };  // at the end: stop, stay there playing, begin again
  enum class Clock { GameTime, UnscaledGameTime, Manual };

  Director() noexcept : Animated(Stage::Directors) {}

  // Set by a tool that shows timelines while no game runs. Behaviours then do without pools and
  // step their effects by hand.
  static inline bool isPreviewing = false;

  WrapMode wrapMode = WrapMode::None;
  Clock clock = Clock::GameTime;
  bool playOnAwake = false;  // each time it is enabled
  double initialTime = 0;
  // What was authored: bound objects by the track's name, and the objects that clips name.
  OrderedMap<std::string, Ref<Object>> bindings;
  OrderedMap<std::string, Ref<SceneObject>> references;

  Ref<Timeline> GetTimeline() const noexcept { return timeline_; }
  void SetTimeline(Ref<Timeline> timeline);

  // Holds over an authored binding, also when `object` is absent.
  void SetBinding(Ref<Track> track, Ref<Object> object);
  Ref<Object> GetBinding(Ref<Track> track) const;
  // Absent also for an object of another class.
  template <class T>
  Ref<T> GetBindingAs(Ref<Track> track) const {
    return dynamic_cast<T*>(GetBinding(track).Get());
  }
  Ref<SceneObject> GetReference(const std::string& name) const;

  // Begins a play unless there is one; its first frame is the director's next turn. It is playing
  // on return, unless it is disabled or has no timeline, or the timeline has no length.
  void Play();
  void Pause();
  void Stop();
  // Shows the current time now, playing or not.
  void Evaluate();

  State GetState() const noexcept { return state_; }
  bool IsPlaying() const noexcept { return state_ == State::Playing; }
  double GetTime() const noexcept { return time_; }
  void SetTime(double time);  // clips in between don't play
  double GetDuration() const;

  void OnEnable() override;
  void OnDisable() override;

 private:
  // False when there is nothing to play.
  bool Begin(State state);
  void Advance() override;
  float GetDelta() const noexcept;

  Ref<Timeline> timeline_;
  std::unordered_map<Ref<Track>, Ref<Object>> bound_;
  SharedRef<PlayableGraph> graph_;
  State state_ = State::Stopped;
  double time_ = 0;
  bool isTimeShown_ = false;  // else the next turn shows it instead of going on
};

}  // namespace scenix
