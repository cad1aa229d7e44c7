#pragma once

#include <string>
#include <vector>

#include "engine/asset/asset.h"
#include "engine/scene/stored.h"
#include "engine/timeline/playable.h"

namespace scenix {

class Director;
class Timeline;

// What a clip does, as it was authored.
class ClipAsset : public Asset {
 public:
  // For one play by `director`. What it answers must not need this asset any longer.
  virtual Playable CreatePlayable(Ref<Director> director, double duration);
};

// The place of a clip on its track.
struct TimelineClip {
  double start = 0;
  double duration = 0;
  double timeScale = 1;  // the clip's own clock runs this much faster than the timeline's
  Ref<ClipAsset> asset;
};

class Track : public Asset {
 public:
  // What kind of object a track is meant to be bound to.
  enum class Drives { Other, Animator, Transform };

  bool muted = false;  // read when a play begins; it also holds for the children
  std::vector<TimelineClip> clips;
  std::vector<Ref<Track>> children;

  virtual Drives GetDrives() const { return Drives::Other; }
  virtual double GetEnd() const;

  // Called for each play, before the clips make their playables. What it answers is active all
  // through the timeline.
  virtual Playable CreateMixer(Ref<Director> director, int inputCount);

  // The clips' assets of class T, in order.
  template <class T>
  std::vector<Ref<T>> GetClipAssets() const {
    std::vector<Ref<T>> assets;
    for (const TimelineClip& clip : clips) {
      if (const T* asset = dynamic_cast<T*>(clip.asset.Get())) assets.emplace_back(asset);
    }
    return assets;
  }
};

// Only holds other tracks; it is no output.
class GroupTrack : public Track {};

// What can be bound in a director.
struct TimelineOutput {
  std::string streamName;
  Ref<Track> sourceObject;  // absent when the track is missing
  Track::Drives drives = Track::Drives::Other;
};

// Tracks of clips, for any number of directors at once. Tracks and clip assets are written in place
// in its text, and end with it:
//
//   {"class": "scenix.Timeline", "fields": {"tracks": [
//     {"class": "scenix.AnimationTrack", "name": "Hero", "fields": {"clips": [
//       {"start": 0.5, "duration": 2,
//        "asset": {"class": "scenix.AnimationClipAsset", "fields": {"clip": "hero/walk"}}}]}}]}}
class Timeline : public DataAsset, public PartOwner {
 public:
  std::vector<Ref<Track>> tracks;
  double fixedDuration = 0;  // 0: up to the end of the last clip that isn't muted

  double GetDuration() const;
  // Of all tracks, depth first.
  std::vector<TimelineOutput> GetOutputs() const;
  // Those that a play would take, in the same order.
  std::vector<Ref<Track>> GetUnmutedTracks() const;

  template <class T>
  Ref<T> AddTrack(std::string_view name = {}) {
    T* track = Create<T>();
    track->SetName(name);
    Adopt(track);
    tracks.emplace_back(track);
    return track;
  }
  template <class T>
  Ref<T> AddClip(const Ref<Track>& track, double start, double duration) {
    T* asset = Create<T>();
    Adopt(asset);
    track->clips.push_back({start, duration, 1, asset});
    return asset;
  }

 protected:
  void OnEnd() override { EndParts(); }
};

}  // namespace scenix
