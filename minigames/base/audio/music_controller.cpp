/*
 * Plays a mini-game's music, interface sounds and effects through sources that are made at the
 * start and tied to the main game's mixer groups. A count shared by all controllers keeps the main
 * music silent until the last of them is destroyed. Look-ups go by name in the lists of sounds,
 * and the methods that use the sources need Start to have run.
 */
#include "minigames/base/audio/music_controller.h"

#include <algorithm>
#include <utility>

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "ui/audio/music_controller.h"
#include "ui/audio/sound_engine.h"

namespace zerk::MiniGameBase {

using namespace scenix;

namespace {

// Muting leaves the main music running, so it goes on from where it has got to. Its listener is
// switched the opposite way, as the controller brings a listener of its own. Without a main source
// nothing happens.
void SilenceMainMusic(bool isSilent) {
  const Ref<AudioSource> music = Druv::Script::MusicController::AS;
  if (!music) return;
  music->mute = isSilent;
  if (const auto ears = music->GetSceneObject()->GetComponent<AudioListener>()) {
    ears->SetEnabled(!isSilent);
  }
}

// Gives null if there is no sound engine or it has no mixer. The sources then simply have no
// group.
Ref<AudioGroup> MainGroup(std::string_view path) {
  const auto sound = Druv::Script::SoundEngine::Instance;
  return sound && sound->mixer ? sound->mixer->FindGroup(path) : nullptr;
}

}  // namespace

// A later controller takes the place of an earlier one, which lives on and still counts as a
// silencer.
void MusicController::Awake() {
  Instance = this;
}

void MusicController::Start() {
  SceneObject& object = *GetSceneObject();
  object.AddComponent<AudioListener>();
  BGM_AS = object.AddComponent<AudioSource>();
  BGM_AS->playOnEnable = false;
  UI_AS = object.AddComponent<AudioSource>();
  // The sources follow the order of FX, so FX_AS[i] starts with the clip of FX[i].
  for (const SoundItem& effect : FX) {
    FX_AS.emplace_back(object.AddComponent<AudioSource>())->SetClip(effect.audioClip);
  }
  // Needs every source to exist, as it sets their groups. It also comes before the return below,
  // so the main music is silenced even if nothing is played here.
  InitVolume();
  if (!AutoPlayFirstOne || BGM.empty()) return;
  BGM_AS->SetClip(BGM.front().audioClip);
  BGM_AS->loop = BGM_AS->playOnEnable = true;
  BGM_AS->Play();
}

// Scripts can call this again, for instance to fetch the groups anew, so it must bear repetition.
void MusicController::InitVolume() {
  BGM_AS->group = bgm_AM = MainGroup("Master/BGM");
  UI_AS->group = ui_AM = MainGroup("Master/UI");
  fx_AM = MainGroup("Master/SFX");
  for (const Source& source : FX_AS) {
    source->group = fx_AM;
    source->playOnEnable = false;
  }
  // `exchange` gives the old value: false on the first call, which adds one to the count, and true
  // from then on, which adds nothing. So each controller is counted at most once.
  if (!std::exchange(isSilencing_, true)) ++silencers_;
  SilenceMainMusic(true);
}

void MusicController::OnDestroy() {
  // A controller that never started has not been counted, and the `&&` then keeps the count
  // untouched. With two that have started, the count goes from 2 to 1 in silence, and from 1 to 0
  // with the music back.
  if (std::exchange(isSilencing_, false) && --silencers_ == 0) SilenceMainMusic(false);
  // When an older controller goes, the newer one must stay the instance.
  if (Instance == Ref<MusicController>(this)) Instance = nullptr;
}

MusicController::Group MusicController::GetBGMAudioMixer() const {
  return bgm_AM;
}

MusicController::Group MusicController::GetUIAudioMixer() const {
  return ui_AM;
}

MusicController::Group MusicController::GetFXAudioMixer() const {
  return fx_AM;
}

// `index` is written only on success. An entry without a clip is passed over, so of two named "a"
// the later one can be found.
bool MusicController::Contains(const std::vector<SoundItem>& list, const std::string& key,
                               int32_t& index) const {
  const auto found = std::ranges::find_if(
      list, [&](const SoundItem& item) { return item.Name == key && item.audioClip; });
  if (found != list.end()) index = static_cast<int32_t>(found - list.begin());
  return found != list.end();
}

// An unknown key is logged and leaves the present music as it is. `loop` is set whether or not the
// music is started here.
void MusicController::SetBackgroundMusic(const std::string& key, bool autoPlay, bool loop) {
  int32_t index = 0;
  if (!Contains(BGM, key, index)) return Log::Error("bgm -- " + key + " == null");
  BGM_AS->SetClip(BGM[static_cast<size_t>(index)].audioClip);
  if (autoPlay) BGM_AS->Play();
  BGM_AS->loop = loop;
}

void MusicController::PlayUI(const std::string& key) {
  int32_t index = 0;
  if (!Contains(FX, key, index)) return Log::Error("FX -- " + key + " == null");
  UI_AS->PlayOneShot(FX[static_cast<size_t>(index)].audioClip);
}

// Throws for a name that isn't in FX, so both forms of PlayFX end before they make a sound.
Ref<AudioClip> MusicController::GetEffect(const std::string& key) const {
  const auto found = std::ranges::find(FX, key, &SoundItem::Name);
  if (found == FX.end()) throw Error("the mini-game has no sound effect " + key);
  return found->audioClip;
}

// The source is sought by its clip, not by the effect's place in the list. Two effects with the
// same clip thus play through the first source that has it. An effect added after Start has no
// source, which is the second Error.
void MusicController::PlayFX(const std::string& key) {
  const auto source = std::ranges::find_if(
      FX_AS, [clip = GetEffect(key)](const Source& each) { return each->GetClip() == clip; });
  if (source == FX_AS.end()) throw Error("the sound effect " + key + " has no source yet");
  (*source)->Play();
}

// Uses none of the sources made in Start, so an effect that was added later can be played this
// way. The callback may be empty.
void MusicController::PlayFX(const std::string& key, const Vector3& position,
                             Delegate<void(float)> callback) {
  const Ref<AudioClip> clip = GetEffect(key);
  AudioSource::PlayAt(clip, position);
  if (callback) callback(clip->length);
}

namespace {

using AtPoint = void(const std::string&, const Vector3&, Delegate<void(float)>);

const auto kItem = Register<SoundItem>().Field<&SoundItem::Name>().Field<&SoundItem::audioClip>();

// NotStored belongs to the field before it: the three kinds of source are made anew in each Start.
// PlayFX has two forms, so each must be picked by its signature.
const auto kController = Register<MusicController, Component>()
                             .Field<&MusicController::Instance>()
                             .Field<&MusicController::AutoPlayFirstOne>()
                             .Field<&MusicController::BGM>()
                             .Field<&MusicController::UI>()
                             .Field<&MusicController::FX>()
                             .Field<&MusicController::BGM_AS>()
                             .NotStored()
                             .Field<&MusicController::UI_AS>()
                             .NotStored()
                             .Field<&MusicController::FX_AS>()
                             .NotStored()
                             .Method<&MusicController::InitVolume>()
                             .Method<&MusicController::GetBGMAudioMixer>()
                             .Method<&MusicController::GetUIAudioMixer>()
                             .Method<&MusicController::GetFXAudioMixer>()
                             .Method<&MusicController::SetBackgroundMusic>()
                             .Method<&MusicController::PlayUI>()
                             .Method<Overload<void(const std::string&)>(&MusicController::PlayFX)>()
                             .Method<Overload<AtPoint>(&MusicController::PlayFX)>(Value())
                             .Method<&MusicController::Contains>();

}  // namespace

}  // namespace zerk::MiniGameBase
