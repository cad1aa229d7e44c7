/*
 * Simulates playback with clocks alone. The set clip runs on `time` while playing_ is true, and
 * one-shots share the countdown overlayLeft_; Update moves both by the unscaled frame time. Sounds
 * that begin are announced through Began.
 */
#include "engine/audio/audio_source.h"

#include "engine/base/guard.h"
#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace scenix {

namespace {
const auto kAudioClip = Register<AudioClip, DataAsset>().Field<&AudioClip::length>();
const auto kSource = Register<AudioSource, Component>()
                         .Property<&AudioSource::GetClip, &AudioSource::SetClip>("clip")
                         .Stored()
                         .Field<&AudioSource::group>()
                         .Field<&AudioSource::volume>()
                         .Field<&AudioSource::pitch>()
                         .Field<&AudioSource::time>()
                         .NotStored()
                         .Field<&AudioSource::loop>()
                         .Field<&AudioSource::mute>()
                         .Field<&AudioSource::playOnEnable>()
                         .Property<&AudioSource::IsPlaying>("isPlaying")
                         .Method<&AudioSource::Play>()
                         .Method<&AudioSource::Stop>()
                         .Method<&AudioSource::Pause>()
                         .Method<&AudioSource::Resume>()
                         .Method<&AudioSource::PlayOneShot>(1.0f)
                         .Method<&AudioSource::PlayAt>(1.0f);
const auto kListener = Register<AudioListener, Component>();
}  // namespace

void AudioSource::SetClip(Ref<AudioClip> clip) noexcept {
  // Setting the same clip again must not interrupt it.
  if (clip == clip_) return;
  clip_ = clip;
  playing_ = false;
  time = 0;
}

void AudioSource::Play() {
  time = 0;
  Resume();
  // Resume leaves playing_ false without a clip or while disabled, and then nothing is announced.
  // A muted sound is, with volume 0.
  if (playing_) RaiseGuarded(Began(), this, clip_, mute ? 0 : volume);
}

void AudioSource::Stop() noexcept {
  playing_ = false;
  time = overlayLeft_ = 0;
}

void AudioSource::Resume() noexcept {
  playing_ = clip_ && IsActiveAndEnabled();
}

void AudioSource::PlayOneShot(Ref<AudioClip> clip, float volumeScale) {
  if (!clip || !IsActiveAndEnabled()) return;
  // One countdown serves all one-shots: with 0.5 s left, a clip of 0.2 s changes nothing, and one
  // of 2 s makes it 2.
  overlayLeft_ = std::max(overlayLeft_, clip->length);
  RaiseGuarded(Began(), this, clip, mute ? 0 : volume * volumeScale);
}

void AudioSource::PlayAt(Ref<AudioClip> clip, const Vector3& point, float volume) {
  const Ref<SceneObject> object = SceneObject::Create("Sound");
  object->GetTransform()->SetPosition(point);
  const Ref<AudioSource> source = object->AddComponent<AudioSource>();
  // Update destroys the whole object once nothing plays. Without a clip the countdown stays at 0,
  // so that happens in its first update.
  source->endsWithSound_ = true;
  source->PlayOneShot(clip, volume);
}

Event<Ref<AudioSource>, Ref<AudioClip>, float>& AudioSource::Began() {
  static Event<Ref<AudioSource>, Ref<AudioClip>, float> event;
  return event;
}

void AudioSource::OnEnable() {
  if (playOnEnable) Play();
}

void AudioSource::Update() {
  // The sign of the pitch is dropped, so a negative one also moves forward; 0 holds the sound
  // where it is.
  const float step = Time::UnscaledDelta() * std::abs(pitch);
  overlayLeft_ = std::max(overlayLeft_ - step, 0.0f);
  if (playing_) {
    time += step;
    if (clip_ && loop) {
      time = Repeat(time, clip_->length);
    } else if (!clip_ || time >= clip_->length) {
      playing_ = false;
      time = 0;
    }
  }
  if (endsWithSound_ && !IsPlaying()) Destroy(GetSceneObject());
}

}  // namespace scenix
