/*
 * Plays one sound id when the component is enabled or the pointer is released, either on the
 * shared sources of MusicController or on a source of its own. Play chooses between the two. For
 * its own source the component holds one bundle at a time, remembered by name in `loadABName`.
 * Awake prepares that source and needs MusicController::mixer, so the controller's Start must have
 * run before.
 */
#include "ui/audio/ui_sound.h"

#include <utility>

#include "assets/bundles/asset_loader.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/widgets/button.h"
#include "ui/audio/music_controller.h"

namespace Druv::Script {

using scenix::AudioSource;

void UISound::Play() {
  if (soundID == 0) return;
  if (createAudioSource) return PlayFxAudio();
  switch (MixerType) {
    case eMixerType::UI:
      return MusicController::SetUISound(soundID);
    case eMixerType::SFX:
      // Only this type passes the two flags on.
      return MusicController::PlayFxAudio(soundID, autoPlay, isLoop);
    case eMixerType::CV:
      return MusicController::PlayHeroAudio(soundID);
  }
}

void UISound::PlayFxAudio() {
  if (soundID == 0) return;
  // Must come before the name is overwritten, or the old bundle could no longer be unloaded.
  ReleaseBundle();
  loadABName = MusicController::GetUIABName(soundID);
  // Captures the source rather than `this`, as the component may be gone on arrival. The name was
  // noted at the request, so OnDestroy gives the bundle back even during the load.
  MusicController::LoadClip(loadABName, [source = source](MusicController::Clip clip) {
    if (!source) return;
    source->SetClip(clip);
    source->Play();
  });
}

void UISound::ReleaseBundle() {
  if (!loadABName.empty())
    Base::AssetLoader::UnloadAssetBundle(std::exchange(loadABName, {}), false);
}

void UISound::Awake() {
  // A 0 stored with the object becomes the click sound, while a 0 set after Awake silences the
  // component.
  if (soundID == 0) soundID = kClick;
  if (!createAudioSource) return;
  source = GetSceneObject()->GetComponent<AudioSource>();
  if (!source) source = GetSceneObject()->AddComponent<AudioSource>();
  source->loop = isLoop;
  source->playOnEnable = autoPlay;
  // The type picks only the mixer group here: a CV sound on its own source still comes from the
  // folder of UI sounds.
  source->group = MusicController::mixer->FindGroup(MixerType == eMixerType::CV    ? "Master/SFX/CV"
                                                    : MixerType == eMixerType::SFX ? "Master/SFX"
                                                                                   : "Master/UI");
}

void UISound::OnEnable() {
  if (autoPlay) Play();
}

void UISound::OnPointerUp(const scenix::PointerData&) {
  const auto toggle = GetSceneObject()->GetComponent<scenix::UIToggle>();
  if (!toggle || !toggle->IsOn()) Play();
}

void UISound::OnDestroy() {
  ReleaseBundle();
}

namespace {

const bool kMixerTypes =
    scenix::RegisterEnum<eMixerType, eMixerType::UI, eMixerType::SFX, eMixerType::CV>();
const auto kUISound = scenix::Register<UISound, scenix::Component>()
                          .Field<&UISound::soundID>()
                          .Field<&UISound::MixerType>()
                          .Field<&UISound::createAudioSource>()
                          .Field<&UISound::autoPlay>()
                          .Field<&UISound::isLoop>()
                          .Method<&UISound::Play>()
                          .Method<&UISound::PlayFxAudio>()
                          .Method<&UISound::OnPointerUp>();

}  // namespace

}  // namespace Druv::Script
