#pragma once

#include <vector>

#include "engine/timeline/playable.h"

namespace scenix {

class Director;
class Timeline;

// One play of a timeline: the playables of all its clips, and which of them are active. It needs
// nothing of the timeline after its construction. Behaviours may call Stop from inside any other
// call, so the caller keeps it alive meanwhile.
class PlayableGraph {
 public:
  PlayableGraph(const Timeline& timeline, Director& director);

  double GetDuration() const noexcept { return duration_; }

  void Start();
  // Brings the clips to `time`. With `holds`, those that reach to the end stay active there.
  // It goes no further once a behaviour has paused or stopped the play, or set its time.
  void Evaluate(double time, const FrameData& frame, bool holds);
  // The clips that lie before `time` are passed without playing, later ones play (again).
  void Seek(double time);
  void PauseClips();
  void Stop();

 private:
  enum class Stage { Ahead, Active, Passed };
  struct Entry {
    Playable playable;
    PlayableBehaviour* behaviour;
    Ref<Object> bound;
    double start;
    double end;
    Stage stage = Stage::Ahead;
  };

  void Add(const Playable& playable, const Ref<Object>& bound, double start, double end);
  void Process(Entry& entry, double time, const FrameData& frame);
  void Pause(Entry& entry, Stage next, const FrameData& frame);

  std::vector<Entry> entries_;  // by start
  double duration_;
  bool isStopped_ = false;
  unsigned interruptions_ = 0;  // by which Evaluate sees that its time holds no longer
};

}  // namespace scenix
