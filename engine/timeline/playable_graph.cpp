/*
 * Plays one timeline by moving a list of entries, sorted by start, between the stages Ahead,
 * Active and Passed. Each evaluation makes three passes: it ends what is over, starts what is due,
 * then processes what is active. Behaviours are called through Guard, so an error in one doesn't
 * keep the others from their turn. A behaviour may pause, seek or stop the play from inside its
 * call; these raise a shared counter, and the passes give up once it has changed.
 */
#include "engine/timeline/playable_graph.h"

#include <algorithm>
#include <utility>

#include "engine/base/guard.h"
#include "engine/base/walk.h"
#include "engine/timeline/director.h"

namespace scenix {

PlayableGraph::PlayableGraph(const Timeline& timeline, Director& director)
    : duration_(timeline.GetDuration()) {
  for (const Ref<Track>& track : timeline.GetUnmutedTracks()) {
    const Ref<Object> bound = director.GetBinding(track);
    const auto addMixer = [&] {
      const Playable mixer = track->CreateMixer(&director, static_cast<int>(track->clips.size()));
      mixer.SetDuration(duration_);
      Add(mixer, bound, 0, duration_);
    };
    Guard(addMixer, &director);
    for (const TimelineClip& clip : Walk(track->clips)) {
      const auto addClip = [&] {
        // The length is given in the clip's own seconds: 2 seconds on the track at a time scale of
        // 1.5 make 3.
        const Playable playable =
            clip.asset->CreatePlayable(&director, clip.duration * clip.timeScale);
        playable.SetSpeed(clip.timeScale);
        Add(playable, bound, clip.start, clip.start + clip.duration);
      };
      if (clip.asset) Guard(addClip, &director);
    }
  }
  // Stable, so a mixer, added before its track's clips, stays ahead of those that start at 0 as
  // well. Evaluate relies on the order to break off at the first entry that starts later.
  std::ranges::stable_sort(entries_, {}, &Entry::start);
}

void PlayableGraph::Add(const Playable& playable, const Ref<Object>& bound, double start,
                        double end) {
  if (PlayableBehaviour* behaviour = playable.GetBehaviour().get()) {
    entries_.push_back({playable, behaviour, bound, start, end});
  }
}

void PlayableGraph::Start() {
  for (Entry& entry : entries_) {
    if (!isStopped_) Guard([&] { entry.behaviour->OnGraphStart(entry.playable); });
  }
}

// What ends does so before anything begins: a clip finds what the one before it left behind.
void PlayableGraph::Evaluate(double time, const FrameData& frame, bool holds) {
  const auto endIfOver = [&](Entry& entry) {
    // With a duration of 5 and `holds`, at time 5 a clip from 3 to 5 stays active, while one that
    // ended at 4 is over.
    const bool isOver = time >= entry.end && !(holds && entry.end >= duration_);
    if (entry.stage != Stage::Active || (!isOver && time >= entry.start)) return;
    if (isOver && frame.kind == FrameData::Kind::Playback) Process(entry, entry.end, frame);
    // A clip left backwards returns to Ahead, so it can start again.
    Pause(entry, isOver ? Stage::Passed : Stage::Ahead, frame);
  };
  const auto goesOn = [this, before = interruptions_] { return interruptions_ == before; };
  for (Entry& entry : entries_) {
    if (goesOn()) endIfOver(entry);
  }
  for (Entry& entry : entries_) {
    if (!goesOn() || entry.start > time) break;
    if (entry.stage != Stage::Ahead) continue;
    // Set before the call, so that a behaviour that pauses the play in OnClipStart has its own
    // clip paused too.
    entry.stage = Stage::Active;
    // A clip from 1 to 1.1 that a frame at 1.5 jumps over starts at 0.1 of its own time, not 0.5.
    entry.playable.SetTime((std::min(time, entry.end) - entry.start) * entry.playable.GetSpeed());
    Guard([&] { entry.behaviour->OnClipStart(entry.playable, frame); });
    if (goesOn()) endIfOver(entry);
  }
  for (Entry& entry : entries_) {
    if (goesOn()) Process(entry, time, frame);
  }
}

void PlayableGraph::Process(Entry& entry, double time, const FrameData& frame) {
  if (entry.stage != Stage::Active) return;
  entry.playable.SetTime((time - entry.start) * entry.playable.GetSpeed());
  Guard([&] {
    entry.behaviour->PrepareFrame(entry.playable, frame);
    // PrepareFrame may have paused this very clip.
    if (entry.stage != Stage::Active) return;
    entry.behaviour->ProcessFrame(entry.playable, frame, entry.bound);
  });
}

void PlayableGraph::Pause(Entry& entry, Stage next, const FrameData& frame) {
  if (entry.stage != Stage::Active) return;
  entry.stage = next;
  Guard([&] { entry.behaviour->OnClipPause(entry.playable, frame); });
}

void PlayableGraph::Seek(double time) {
  ++interruptions_;
  for (Entry& entry : entries_) {
    if (entry.stage == Stage::Active) continue;
    // An instant clip at exactly `time` stays Ahead and still plays: Seek(2) passes a clip from 1
    // to 2, but not one from 2 to 2.
    entry.stage = entry.start < time && entry.end <= time ? Stage::Passed : Stage::Ahead;
  }
}

void PlayableGraph::PauseClips() {
  ++interruptions_;
  for (Entry& entry : entries_) Pause(entry, Stage::Ahead, {});
}

void PlayableGraph::Stop() {
  // A behaviour that calls Stop again while it is being stopped returns here, so OnGraphStop comes
  // once.
  if (std::exchange(isStopped_, true)) return;
  PauseClips();
  for (Entry& entry : entries_) Guard([&] { entry.behaviour->OnGraphStop(entry.playable); });
}

}  // namespace scenix
