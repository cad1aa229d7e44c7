/*
 * Finds a clip by its place or name in the component's list and hands it to one AudioSource. Every
 * public call passes through Check first, which finds or makes the source and takes the clips'
 * names. The rest can then use the source without a test of their own.
 */
#include "minigames/base/audio/audio_player.h"

#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace zerk::MiniGameBase {

using namespace scenix;

// Cheap to repeat: a source that is set is kept, and names are taken once. The source comes first,
// so it is there even when the list is refused with an Error.
void AudioPlayer::Check() {
  if (!audoiSource) audoiSource = GetSceneObject()->GetComponent<AudioSource>();
  if (!audoiSource) {
    audoiSource = GetSceneObject()->AddComponent<AudioSource>();
    // A source made here should sound only when a call asks for it.
    audoiSource->playOnEnable = false;
  }
  // Later changes of `clipList` don't reach the look-up by name, while the one by index reads the
  // list as it is now.
  clipDic.Check(clipList);
}

Ref<AudioClip> AudioPlayer::GetClipByIndex(int32_t index) {
  Check();
  return clipDic.ByIndex(clipList, index);
}

Ref<AudioClip> AudioPlayer::GetClipByName(const std::string& clipName) {
  Check();
  return clipDic.ByName(clipName, "Audio");
}

// A failed look-up gives null, which is passed on and so clears the source's clip.
void AudioPlayer::SwitchByIndex(int32_t index) {
  const Ref<AudioClip> clip = GetClipByIndex(index);
  audoiSource->SetClip(clip);
}

void AudioPlayer::SwitchByName(const std::string& clipName) {
  const Ref<AudioClip> clip = GetClipByName(clipName);
  audoiSource->SetClip(clip);
}

// Here null is left out, and the source's own clip stays as it was.
void AudioPlayer::PlayOneShotByIndex(int32_t index) {
  if (const Ref<AudioClip> clip = GetClipByIndex(index)) audoiSource->PlayOneShot(clip);
}

void AudioPlayer::PlayOneShotByName(const std::string& clipName) {
  if (const Ref<AudioClip> clip = GetClipByName(clipName)) audoiSource->PlayOneShot(clip);
}

void AudioPlayer::PlayByIndex(int32_t index) {
  Play(GetClipByIndex(index));
}

void AudioPlayer::PlayByName(const std::string& clipName) {
  Play(GetClipByName(clipName));
}

// Relies on the look-up in its callers having run Check, so the source is set.
void AudioPlayer::Play(Ref<AudioClip> clip) {
  if (!clip) return;
  audoiSource->SetClip(clip);
  audoiSource->Play();
}

// Stop may be the first call of all, so it needs Check too, and throws if two clips share a name.
void AudioPlayer::Stop() {
  Check();
  audoiSource->Stop();
}

namespace {
const auto kPlayer = Register<AudioPlayer, Component>()
                         .Field<&AudioPlayer::audoiSource>()
                         .Field<&AudioPlayer::clipList>()
                         .Method<&AudioPlayer::Check>()
                         .Method<&AudioPlayer::GetClipByIndex>()
                         .Method<&AudioPlayer::GetClipByName>()
                         .Method<&AudioPlayer::SwitchByIndex>()
                         .Method<&AudioPlayer::SwitchByName>()
                         .Method<&AudioPlayer::PlayOneShotByIndex>()
                         .Method<&AudioPlayer::PlayOneShotByName>()
                         .Method<&AudioPlayer::PlayByIndex>()
                         .Method<&AudioPlayer::PlayByName>()
                         .Method<&AudioPlayer::Stop>();
}

}  // namespace zerk::MiniGameBase
