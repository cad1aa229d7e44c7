/*
 * Walks a tree of tracks depth first to answer what can be bound, what a play takes and when the
 * last clip ends. A muted track drops out of the last two with its whole branch, but is still
 * listed as an output. The base classes answer the empty playable, which a graph leaves out, so a
 * track needs no mixer of its own to work.
 */
#include "engine/timeline/timeline.h"

#include <algorithm>

#include "engine/base/limits.h"
#include "engine/object/register.h"
#include "engine/timeline/director.h"

namespace scenix {

namespace {

void CollectOutputs(const std::vector<Ref<Track>>& tracks, std::vector<TimelineOutput>& outputs) {
  const Inside inside(&tracks, "a track");
  for (const Ref<Track>& track : tracks) {
    if (!track) {
      // A missing track keeps its place in the list as an output without name or source.
      outputs.emplace_back();
      continue;
    }
    // A group is left out itself, but its children are still collected below, into the same flat
    // list.
    if (track->GetClass() != &ClassOf<GroupTrack>()) {
      outputs.push_back({track->GetName(), track, track->GetDrives()});
    }
    CollectOutputs(track->children, outputs);
  }
}

void CollectUnmuted(const std::vector<Ref<Track>>& tracks, std::vector<Ref<Track>>& unmuted) {
  const Inside inside(&tracks, "a track");
  for (const Ref<Track>& track : tracks) {
    if (!track || track->muted) continue;
    unmuted.push_back(track);
    CollectUnmuted(track->children, unmuted);
  }
}

// Without a list of the tracks: those who wait for a timeline ask in each frame.
double LastEnd(const std::vector<Ref<Track>>& tracks) {
  const Inside inside(&tracks, "a track");
  double end = 0;
  for (const Ref<Track>& track : tracks) {
    // With own clips up to 5 and a child track up to 7 the answer is 7. Without any clips it stays
    // 0.
    if (track && !track->muted) end = std::max({end, track->GetEnd(), LastEnd(track->children)});
  }
  return end;
}

}  // namespace

Playable ClipAsset::CreatePlayable(Ref<Director>, double) {
  return {};
}

double Track::GetEnd() const {
  double end = 0;
  // Start and duration are both in the timeline's seconds, so the time scale doesn't count: 0.5
  // and 2 give 2.5 at any speed. Clips may lie in any order, hence the look at each.
  for (const TimelineClip& clip : clips) end = std::max(end, clip.start + clip.duration);
  return end;
}

Playable Track::CreateMixer(Ref<Director>, int) {
  return {};
}

double Timeline::GetDuration() const {
  // A fixed duration wins even when it is shorter than the clips: 4 with clips up to 6 gives 4. A
  // negative one counts as none. Otherwise the tree is walked again at each call, so a change to
  // the clips shows at once.
  return fixedDuration > 0 ? fixedDuration : LastEnd(tracks);
}

std::vector<TimelineOutput> Timeline::GetOutputs() const {
  std::vector<TimelineOutput> outputs;
  CollectOutputs(tracks, outputs);
  return outputs;
}

std::vector<Ref<Track>> Timeline::GetUnmutedTracks() const {
  std::vector<Ref<Track>> unmuted;
  CollectUnmuted(tracks, unmuted);
  return unmuted;
}

namespace {
using Drives = Track::Drives;
const bool kDrives = RegisterEnum<Drives, Drives::Other, Drives::Animator, Drives::Transform>();
const auto kClipAsset = Register<ClipAsset, Asset>().Step<&ClipAsset::CreatePlayable>();
const auto kClip = Register<TimelineClip>()
                       .Field<&TimelineClip::start>()
                       .Field<&TimelineClip::duration>()
                       .Field<&TimelineClip::timeScale>()
                       .Field<&TimelineClip::asset>();
const auto kTrack = Register<Track, Asset>()
                        .Field<&Track::muted>()
                        .Field<&Track::clips>()
                        .Field<&Track::children>()
                        .Step<&Track::CreateMixer>();
const auto kGroup = Register<GroupTrack, Track>();
const auto kOutput = Register<TimelineOutput>()
                         .Field<&TimelineOutput::streamName>()
                         .Field<&TimelineOutput::sourceObject>()
                         .Field<&TimelineOutput::drives>();
// The last two are registered through their getters, as they are worked out from the tracks and
// not stored.
const auto kTimeline = Register<Timeline, DataAsset>()
                           .Field<&Timeline::tracks>()
                           .Field<&Timeline::fixedDuration>()
                           .Property<&Timeline::GetDuration>("duration")
                           .Property<&Timeline::GetOutputs>("outputs");
}  // namespace

}  // namespace scenix
