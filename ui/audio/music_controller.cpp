/*
 * Turns sound ids into bundle names, loads the bundles asynchronously and plays the clips on
 * sources that Start creates. Effects, voices, interface and ambient sounds go through a Channel,
 * which swaps the old sound for the new one on arrival. Background music takes the longer path
 * from SetBackgroundMusic through OnMusicArrived to PlayMusic, with Update fading the volume
 * between the states. Each load takes a bundle reference, and the id kept beside the source is the
 * record by which it is given back. Start reads SoundEngine::Instance, so the sound engine must be
 * awake by then.
 */
#include "ui/audio/music_controller.h"

#include <utility>

#include "assets/bundles/asset_loader.h"
#include "engine/base/guard.h"
#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "ui/audio/sound_engine.h"

namespace Druv::Script {

using Base::AssetLoader;
using Self = MusicController;

namespace {

constexpr float kFadeEnd = 0.01f;  // a fade is over this near to its goal

using BundleOf = std::string (*)(int32_t id);

std::string MusicBundle(int32_t id) {
  return Self::GetMusicABName(id, ".mp3");
}
std::string AmbientBundle(int32_t id) {
  return Self::GetMusicABName(id, ".ogg");
}
std::string HeroBundle(int32_t id) {
  return Self::heroPath + scenix::ToText(id) + ".mp3";
}

// The name is built again from the id, so a bundle is given back under the right name only if the
// base paths are the same as when it was loaded. An id of 0 means nothing is held.
void Release(int32_t id, BundleOf bundleOf) {
  if (id != 0) AssetLoader::UnloadAssetBundle(bundleOf(id), false);
}

// A source with the id whose bundle it holds.
struct Channel {
  // The id is zeroed before the unload, so a second call gives nothing back twice. It can be const
  // because `held` is a reference.
  void Forget() const { Release(std::exchange(held, 0), bundleOf); }

  // `prepare` may set the source up just before it plays.
  void Play(int32_t id, const scenix::Delegate<void()>& prepare = {}) const {
    // The lambda copies the Channel, but the copy's references still lead to the controller's
    // static source and id. With two loads under way, the one that arrives last stays, whichever
    // was asked for first.
    Self::LoadClip(bundleOf(id), [*this, id, prepare](Self::Clip clip) {
      // Comes before `held` is overwritten, or the old id would be lost with its reference. It
      // also balances a repeat: with 5 held, Play(5) takes a second reference, this gives the
      // first back, and one remains.
      Forget();
      // With the source gone nobody would hold the new bundle, so its reference goes back at once.
      if (!source) return Release(id, bundleOf);
      // Recorded even if the clip is absent, because the bundle's reference was taken all the
      // same.
      held = id;
      source->SetClip(clip);
      if (prepare) prepare();
      source->Play();
    });
  }

  void Stop() const {
    // Needs Start to have run, as the source is used unchecked.
    source->Stop();
    Forget();
  }

  const Self::Source& source;
  int32_t& held;
  BundleOf bundleOf;
};

// Interface sounds and effects share one naming function, so the same id in both means the same
// bundle, with a reference for each channel.
const Channel kUi{Self::uiAudio, Self::recordeUIID, &Self::GetUIABName};
const Channel kEffects{Self::uiFxAudio, Self::recordeFxID, &Self::GetUIABName};
const Channel kVoices{Self::heroAudio, Self::recordeHEROID, &HeroBundle};
const Channel kAmbient{Self::BGS, Self::recordeBGSID, &AmbientBundle};

}  // namespace

void Self::LoadClip(const std::string& bundle, const scenix::Delegate<void(Clip)>& arrived) {
  // `arrived` is called even when the asset is missing or of another type, so that callers can
  // settle the reference they took.
  AssetLoader::LoadAssetAsync(bundle, "", [arrived](const scenix::Value& asset) {
    const auto* object = asset.As<scenix::Ref<scenix::Object>>();
    arrived(object == nullptr ? nullptr : dynamic_cast<scenix::AudioClip*>(object->Get()));
  });
}

void Self::SetBackgroundMusic(int32_t id, bool autoPlay, bool loop, const MusicCallback& callback) {
  // The settings are stored before the load starts, since PlayMusic reads them on arrival. The
  // loop flag already applies to the music that still plays meanwhile.
  Self::autoPlay = autoPlay;
  loopPlay = loop;
  musicCallback = callback;
  AS->playOnEnable = autoPlay;
  AS->loop = loop;
  LoadClip(MusicBundle(id), [id](Clip clip) { OnMusicArrived(id, clip); });
}

void Self::OnMusicArrived(int32_t id, Clip clip) {
  if (!AS) return Release(id, &MusicBundle);
  // Example: 3 plays and 4 waits for the fade-out when 5 arrives. The bundle of 4 is given back
  // here, and 5 waits in its place.
  Release(std::exchange(nextMusicID, 0), &MusicBundle);  // it has been overtaken
  if (AS->IsPlaying()) {
    nextMusicID = id;
    nextMusic = clip;
    // From here Update takes over: it fades the old music out and then starts the waiting one.
    musicState = eMusicState::isStopping;
  } else {
    // PlayMusic gives the old bundle back only if its id differs, so the second reference to the
    // same one must go here.
    if (id == PlayingID) Release(id, &MusicBundle);  // it is held twice now
    PlayMusic(id, clip);
  }
}

void Self::PlayMusic(int32_t id, Clip clip) {
  if (id == 0) return scenix::Log::Error("Invalid Music id");
  // For the same id the reference is kept, as it now serves the restarted music.
  if (PlayingID != id) Release(PlayingID, &MusicBundle);
  PlayingID = id;
  AS->SetClip(clip);
  if (musicCallback && clip) scenix::Guard([&] { musicCallback(clip->length); });
  // Lets Update raise the volume, even when `autoPlay` is off and the source isn't started here.
  musicState = eMusicState::isBeginning;
  if (autoPlay) AS->Play();
}

// With the default path, id 12 and ".mp3" give "art/sound/bgm/12.mp3".
std::string Self::GetMusicABName(int32_t id, const std::string& extension) {
  return basePath + scenix::ToText(id) + extension;
}

std::string Self::GetUIABName(int32_t id) {
  return uiPath + scenix::ToText(id) + ".mp3";
}

void Self::SetUISound(int32_t id) {
  // A sound already held is replayed without a load. The id is recorded only on arrival, so a
  // second request before that loads again, and the channel gives the extra reference back.
  id == recordeUIID ? uiAudio->Play() : kUi.Play(id);
}

void Self::PlayFxAudio(int32_t id, bool autoPlay, bool loop) {
  // The flags are set once the clip is in place and before it plays. `autoPlay` only governs later
  // enabling; the channel plays the sound in either case.
  kEffects.Play(id, [autoPlay, loop] {
    uiFxAudio->playOnEnable = autoPlay;
    uiFxAudio->loop = loop;
  });
}

void Self::PlayHeroAudio(int32_t id) {
  kVoices.Play(id);
}

void Self::StopHeroAudio() {
  kVoices.Stop();
}

void Self::PlayBGSAudio(int32_t id) {
  // The same id returns early so that the running sound isn't started afresh. Stopping zeroes the
  // recorded id, after which that sound can be played again.
  if (id == 0 || id == recordeBGSID) return;
  scenix::Log::Info("PlayBGSAudio1111={0}", id);
  kAmbient.Play(id);
}

void Self::StopBGSAudio() {
  kAmbient.Stop();
}

void Self::StopWxBGMAudio() {}

bool Self::IsSupportWXAudio() {
  return false;
}

Self::Source Self::AddSource(const char* group) {
  const Source source = GetSceneObject()->AddComponent<scenix::AudioSource>();
  source->group = mixer->FindGroup(group);
  return source;
}

void Self::Start() {
  // Must come first, because AddSource looks up its group in this mixer.
  mixer = SoundEngine::Instance->mixer;
  uiAudio = AddSource("Master/UI");
  AS = AddSource("Master/BGM");
  BGS = AddSource("Master/SFX/BGS");
  uiFxAudio = AddSource("Master/SFX");
  heroAudio = AddSource("Master/SFX/CV");
  BGS->loop = true;
  GetSceneObject()->KeepAcrossScenes();
}

void Self::Update() {
  const bool fadesOut = musicState == eMusicState::isStopping;
  // In the other two states the source's volume is left alone.
  if (!fadesOut && musicState != eMusicState::isBeginning) return;
  // `curVolume` carries the speed from frame to frame. A fade that turns round midway goes on from
  // the volume reached, say from 0.4 down to 0.
  tempVolume = scenix::SmoothDamp(tempVolume, fadesOut ? 0 : 1, curVolume, smoothTime,
                                  scenix::Time::Delta());
  if (fadesOut && tempVolume <= kFadeEnd) {
    tempVolume = 0;
    // Must precede PlayMusic, which sets isBeginning. The other way round the new music would stay
    // at volume 0.
    musicState = eMusicState::isStoped;
    const int32_t next = std::exchange(nextMusicID, 0);
    // The playing music was asked for again, so its bundle is held under both ids and one
    // reference is surplus.
    if (next == PlayingID) Release(next, &MusicBundle);
    PlayMusic(next, nextMusic);
  } else if (!fadesOut && tempVolume >= 1 - kFadeEnd) {
    // Snaps to the goal from 0.99 on, which ends the fade.
    tempVolume = 1;
    musicState = eMusicState::isPlaying;
  }
  AS->volume = tempVolume;
}

// The next controller must not take a sound for loaded, nor call the scripts of this one.
void Self::OnDestroy() {
  Release(std::exchange(PlayingID, 0), &MusicBundle);
  Release(std::exchange(nextMusicID, 0), &MusicBundle);
  Release(std::exchange(uiSoundID, 0), &GetUIABName);
  // Only the ids are settled, not the sources. A load still under way is settled by its own
  // callback, which gives the bundle back if the source is gone.
  for (const Channel& channel : {kUi, kEffects, kVoices, kAmbient}) channel.Forget();
  musicState = eMusicState::isStoped;
  musicCallback = nullptr;
}

namespace {

const bool kStates =
    scenix::RegisterEnum<eMusicState, eMusicState::isStoped, eMusicState::isBeginning,
                         eMusicState::isPlaying, eMusicState::isStopping>();
const auto kController = scenix::Register<Self, scenix::Component>()
                             .Field<&Self::mixer>()
                             .Field<&Self::AS>()
                             .Field<&Self::uiAudio>()
                             .Field<&Self::uiFxAudio>()
                             .Field<&Self::heroAudio>()
                             .Field<&Self::BGS>()
                             .Field<&Self::basePath>("BasePath")
                             .Field<&Self::uiPath>("UiPath")
                             .Field<&Self::heroPath>("HeroPath")
                             .Field<&Self::PlayingID>()
                             .Field<&Self::autoPlay>()
                             .Field<&Self::loopPlay>()
                             .Field<&Self::musicCallback>()
                             .Field<&Self::nextMusicID>()
                             .Field<&Self::nextMusic>()
                             .Field<&Self::musicState>()
                             .Field<&Self::recordeUIID>()
                             .Field<&Self::recordeFxID>()
                             .Field<&Self::recordeHEROID>()
                             .Field<&Self::recordeBGSID>()
                             .Field<&Self::uiSoundID>()
                             .Field<&Self::recordeBGMID>()
                             .Field<&Self::playSoundTime>()
                             .Field<&Self::playSoundCDTime>()
                             .Field<&Self::tempVolume>()
                             .Field<&Self::curVolume>()
                             .Field<&Self::smoothTime>()
                             .Method<&Self::SetBackgroundMusic>()
                             .Method<&Self::PlayMusic>()
                             .Method<&Self::GetMusicABName>()
                             .Method<&Self::SetUISound>()
                             .Method<&Self::PlayFxAudio>()
                             .Method<&Self::PlayHeroAudio>()
                             .Method<&Self::StopHeroAudio>()
                             .Method<&Self::PlayBGSAudio>()
                             .Method<&Self::StopBGSAudio>()
                             .Method<&Self::StopWxBGMAudio>()
                             .Method<&Self::IsSupportWXAudio>()
                             .Method<&Self::Update>();

}  // namespace

}  // namespace Druv::Script
