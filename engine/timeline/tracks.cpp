/*
 * Gives the engine's own clips and tracks their behaviours: posing an object, sounding a source,
 * running another object and sending signals. An asset makes a new behaviour for each play and
 * hands it copies of its settings, so plays share no state through it. The controller finds its
 * object when it is made, the others take the bound one in each ProcessFrame. The pose, the sound
 * and the signals also remember how far they have come, which has to stay right when playback
 * pauses, loops or is set back.
 */
#include "engine/timeline/tracks.h"

#include <algorithm>
#include <utility>

#include "engine/animation/animation_clip.h"
#include "engine/animation/animator.h"
#include "engine/audio/audio_source.h"
#include "engine/effects/particle_system.h"
#include "engine/object/register.h"
#include "engine/timeline/director.h"

namespace scenix {

namespace {

// A binding may name an object or any of its components.
Ref<SceneObject> ObjectOf(const Ref<Object>& bound) {
  // Neither cast fits when nothing is bound, and the answer is then empty.
  if (const auto* component = dynamic_cast<Component*>(bound.Get())) {
    return component->GetSceneObject();
  }
  return dynamic_cast<SceneObject*>(bound.Get());
}

// Keeps the time it showed last, so that each frame of playback hands the clip the whole stretch
// since then and not just a moment.
class Poser final : public PlayableBehaviour {
 public:
  explicit Poser(Ref<AnimationClip> clip) : clip_(clip) {}

  void OnClipStart(const Playable& playable, const FrameData& frame) override {
    // One frame back on the clip's own clock, but not before its beginning. Entered at 0.01 with a
    // delta of 0.02, it plays from 0; entered at 3 after a jump, from 2.98, so what was skipped
    // isn't played.
    shown_ = std::max(0.0, playable.GetTime() - frame.deltaTime * playable.GetSpeed());
  }

  void ProcessFrame(const Playable& playable, const FrameData& frame, Ref<Object> bound) override {
    const Ref<SceneObject> object = ObjectOf(bound);
    if (!object || !clip_) return;
    if (const auto animator = object->GetComponent<Animator>()) animator->LeavePose();
    const double time = playable.GetTime();
    const double from = std::exchange(shown_, time);
    // A time set by hand gives an empty stretch, but shown_ has moved along, so playback goes on
    // from there.
    clip_->Play(object, frame.kind == FrameData::Kind::Playback ? from : time, time);
  }

 private:
  Ref<AnimationClip> clip_;
  double shown_ = 0;
};

class Sound final : public PlayableBehaviour {
 public:
  explicit Sound(const AudioClipAsset& asset) : clip_(asset.clip), loop_(asset.loop) {}

  void ProcessFrame(const Playable& playable, const FrameData& frame, Ref<Object> bound) override {
    // Once started, the sound runs by itself and later frames have nothing to do. Until a source
    // is found, each frame of playback looks again.
    if (source_ || frame.kind != FrameData::Kind::Playback) return;
    const Ref<SceneObject> object = ObjectOf(bound);
    source_ = object && clip_ ? object->GetComponent<AudioSource>() : nullptr;
    if (!source_) return;
    source_->SetClip(clip_);
    source_->loop = loop_;
    source_->pitch = static_cast<float>(playable.GetSpeed());
    source_->Play();
  }

  void OnClipPause(const Playable&, const FrameData&) override {
    const Ref<AudioSource> source = std::exchange(source_, nullptr);
    // Another clip may have taken over the source meanwhile; its sound is left alone. The exchange
    // above lets this clip sound anew at its next start.
    if (source && source->GetClip() == clip_) source->Stop();
  }

 private:
  Ref<AudioClip> clip_;
  bool loop_;
  Ref<AudioSource> source_;  // while it sounds
};

class Controller final : public PlayableBehaviour {
 public:
  Controller(const ControlClipAsset& asset, const Director& owner)
      : source_(owner.GetReference(asset.source)), switches_(asset.active) {
    // A director that controlled its own object would switch itself off or play itself. Leaving
    // here keeps director_ and particles_ empty too, so the later calls do nothing.
    if (!source_ || source_ == owner.GetSceneObject()) {
      switches_ = false;
      return;
    }
    if (asset.updateDirector) director_ = source_->GetComponent<Director>();
    if (asset.updateParticle) particles_ = source_->GetComponent<ParticleSystem>();
  }

  // Off before any clip plays, so that the object doesn't show ahead of its first clip.
  void OnGraphStart(const Playable&) override { Switch(false); }

  void OnClipStart(const Playable& playable, const FrameData&) override {
    // The object is switched on before its parts are started, and off only after they have
    // stopped.
    Switch(true);
    // The clip's own time is beyond 0 when the play enters it midway.
    if (particles_) particles_->Simulate(static_cast<float>(playable.GetTime()), true, true, true);
    if (director_) director_->Play();
  }

  void OnClipPause(const Playable&, const FrameData&) override {
    if (director_) director_->Stop();
    if (particles_) particles_->Stop();
    Switch(false);
  }

 private:
  void Switch(bool isOn) const {
    // The object may have ended since the play was made.
    if (switches_ && source_) source_->SetActive(isOn);
  }

  Ref<SceneObject> source_;
  bool switches_;
  Ref<Director> director_;
  Ref<ParticleSystem> particles_;
};

// next_ is the index of the first signal that is still to come; all before it have been passed.
// This only works on a sorted list, and the stable sort keeps signals of equal time in their
// authored order.
class Signaller final : public PlayableBehaviour {
 public:
  Signaller(std::vector<AnimationEvent> signals, Ref<SceneObject> owner)
      : signals_(std::move(signals)), owner_(owner) {
    std::ranges::stable_sort(signals_, {}, &AnimationEvent::time);
  }

  void ProcessFrame(const Playable& playable, const FrameData& frame, Ref<Object> bound) override {
    const auto time = static_cast<float>(playable.GetTime());
    while (next_ > 0 && signals_[next_ - 1].time > time) --next_;  // it was set back
    const Ref<SceneObject> receiver = bound ? ObjectOf(bound) : owner_;
    // With signals at 1, 2, 2 and 3 and next_ at 1, a frame at 2.5 sends both at 2 and leaves
    // next_ at 3. Set back to 1.5, it returns to 1, and they are sent again.
    while (next_ < signals_.size() && signals_[next_].time <= time) {
      // next_ moves on before the call, so a receiver that throws doesn't get the same signal
      // again in the next frame.
      const AnimationEvent& signal = signals_[next_++];
      // Signals passed by hand are counted but not sent, so a later play doesn't catch up on them.
      if (frame.kind == FrameData::Kind::Playback) signal.SendTo(receiver);
    }
  }

  void OnClipPause(const Playable& playable, const FrameData&) override {
    // A pause midway keeps the place, so that nothing is sent twice when the play goes on.
    if (playable.GetProgress() >= 1) next_ = 0;  // for the next loop
  }

  // A receiver may stop the play from inside SendTo. This ends the loop in ProcessFrame, even
  // where OnClipPause has just set next_ to 0.
  void OnGraphStop(const Playable&) override { next_ = signals_.size(); }

 private:
  std::vector<AnimationEvent> signals_;
  Ref<SceneObject> owner_;
  size_t next_ = 0;
};

const auto kAnimationTrack = Register<AnimationTrack, Track>();
const auto kAnimationClip =
    Register<AnimationClipAsset, ClipAsset>().Field<&AnimationClipAsset::clip>();
const auto kAudioTrack = Register<AudioTrack, Track>();
const auto kAudioClip = Register<AudioClipAsset, ClipAsset>()
                            .Field<&AudioClipAsset::clip>()
                            .Field<&AudioClipAsset::loop>();
const auto kControlTrack = Register<ControlTrack, Track>();
const auto kControlClip = Register<ControlClipAsset, ClipAsset>()
                              .Field<&ControlClipAsset::source>()
                              .Field<&ControlClipAsset::active>()
                              .Field<&ControlClipAsset::updateDirector>()
                              .Field<&ControlClipAsset::updateParticle>();
const auto kMarkerTrack = Register<MarkerTrack, Track>().Field<&MarkerTrack::signals>();

}  // namespace

Playable AnimationClipAsset::CreatePlayable(Ref<Director>, double duration) {
  return {std::make_shared<Poser>(clip), duration};
}

Playable AudioClipAsset::CreatePlayable(Ref<Director>, double duration) {
  return {std::make_shared<Sound>(*this), duration};
}

Playable ControlClipAsset::CreatePlayable(Ref<Director> director, double duration) {
  return {std::make_shared<Controller>(*this, *director), duration};
}

double MarkerTrack::GetEnd() const {
  double end = Track::GetEnd();
  // A signal after the last clip makes the timeline longer, so that playback reaches it.
  for (const AnimationEvent& signal : signals) end = std::max<double>(end, signal.time);
  return end;
}

Playable MarkerTrack::CreateMixer(Ref<Director> director, int) {
  // The graph replaces the 0 with the timeline's duration, which OnClipPause needs to tell the end
  // from a pause midway.
  return {std::make_shared<Signaller>(signals, director->GetSceneObject()), 0};
}

}  // namespace scenix
