/*
 * Stores a volume and a mute flag for each of four groups and writes the resulting levels to the
 * mixer of the current sound engine. The setters store first and touch the mixer only if there is
 * an Instance; Start then writes whatever was set earlier. Awake publishes the engine and its
 * mixer and, if configured, subscribes to changes of the sound output, upon which the levels are
 * written again before the listeners are told. OnDestroy takes this back.
 */
#include "ui/audio/sound_engine.h"

#include "core/config/game_config.h"
#include "engine/base/log.h"
#include "engine/lua/static_undo.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"

namespace Druv::Script {

using scenix::AudioMixer;
using scenix::Log;
using scenix::Ref;
using scenix::StaticUndo;

namespace {
constexpr float kSilence = -80;
constexpr float kLoudest = 20;

// `settings`: those of all groups.
template <class T>
void NoteForUndo(T& settings) {
  // Call this before the change, since it copies the whole array as it stands. The undo step keeps
  // a reference to the array, so `settings` must live as long as the program, as both static
  // arrays do.
  if (!StaticUndo::Wants(&settings)) return;
  StaticUndo::Note(&settings, [&settings, before = settings] {
    settings = before;
    if (SoundEngine::Instance) SoundEngine::Instance->SyncProperty();
  });
}
}  // namespace

float SoundEngine::Apply(size_t group) {
  // The stored volume is left untouched: -100 reaches the mixer as -80 and 35 as 20, while a muted
  // group gets -80 and returns to its own volume when unmuted.
  const float level = muted[group] ? kSilence : scenix::Clamp(volumes[group], kSilence, kLoudest);
  mixer->SetLevel(volumeProperty[group], level);
  return level;
}

void SoundEngine::SetVolume(ChannelGroup group, float volume) {
  // The order of ChannelGroup is the index into the volumes, the flags and the property names: SFX
  // is 2, hence "VolumeSFX". A negative number from a script turns into a huge index and fails the
  // range check below.
  const auto index = static_cast<size_t>(group);
  if (index >= kGroups) return;
  NoteForUndo(volumes);
  volumes[index] = volume;
  if (!Instance) return;
  const float level = Instance->Apply(index);
  // What is recorded is the applied level: with SFX muted, setting it to -5 stores -5 as the
  // volume but -80 here.
  if (group == ChannelGroup::SFX) volumeSFXDB = level;
  if (group == ChannelGroup::UI) volumeUIDB = level;
}

float SoundEngine::GetVolume(ChannelGroup group) {
  const auto index = static_cast<size_t>(group);
  return index < kGroups ? volumes[index] : 1;
}

void SoundEngine::SetMute(ChannelGroup group, bool mute) {
  const auto index = static_cast<size_t>(group);
  if (index >= kGroups) return;
  NoteForUndo(muted);
  muted[index] = mute;
  // The mixer is changed by the call to Apply among the log's arguments, so the line can't be
  // dropped as mere logging.
  if (Instance) Log::Info("Set {0} to {1}dB", volumeProperty[index], Instance->Apply(index));
}

bool SoundEngine::GetMute(ChannelGroup group) {
  const auto index = static_cast<size_t>(group);
  return index < kGroups && muted[index];
}

void SoundEngine::SetFloat(const std::string& group, const std::string& name, float value) {
  if (!Instance) return;
  // The value isn't stored, so SyncProperty doesn't repeat it and overwrites it if `name` is one
  // of the four volume properties.
  if (const auto found = Instance->mixer->FindGroup(group)) found->mixer->SetLevel(name, value);
}

// The first failure ends the loop and leaves the later groups as they were.
void SoundEngine::SyncProperty() try {
  for (size_t group = 0; group < kGroups; ++group) Apply(group);
} catch (const std::exception& error) {
  Log::Error("[SoundEngine] can't set the volumes: {0}", error.what());
}

void SoundEngine::RegisterAudioConfigurationChangedHandler(
    const AudioConfigurationChangedHandler& handler) {
  // The flag is read in Awake, so a handler registered before that is ignored.
  if (isEnable_IN_BluetoothPermission) OnAudioConfigurationChangedHandler.Add(handler);
}

void SoundEngine::UnRegisterAudioConfigurationChangedHandler(
    const AudioConfigurationChangedHandler& handler) {
  if (isEnable_IN_BluetoothPermission) OnAudioConfigurationChangedHandler.Remove(handler);
}

void SoundEngine::OnAudioConfigurationChanged(bool deviceWasChanged) try {
  Log::Info("[SoundEngine] 音频配置已变化, 设备变化: {0}", deviceWasChanged);
  // SyncProperty catches its own errors, so the listeners are still told if the mixer refuses a
  // level.
  SyncProperty();
  OnAudioConfigurationChangedHandler(deviceWasChanged);
} catch (const std::exception& error) {
  Log::Error("[SoundEngine] a listener to the sound output failed: {0}", error.what());
}

scenix::Event<Ref<AudioMixer>>& SoundEngine::Created() {
  // Built at the first call, so others can subscribe before any sound engine exists, whatever the
  // order of initialisation.
  static scenix::Event<Ref<AudioMixer>> event;
  return event;
}

void SoundEngine::Awake() {
  // Set before the event goes out, so that its listeners can already use the Instance.
  Instance = this;
  Created()(mixer);
  try {
    isEnable_IN_BluetoothPermission =
        Base::GameConfig::TryGetBool("ENABLE_IN_BLUETOOTHPERMISSION", false);
  } catch (const std::exception& error) {
    // The flag keeps its default of false, so the engine runs on without following the output.
    Log::Error("[SoundEngine] can't tell whether to follow the sound output: {0}", error.what());
  }
  if (isEnable_IN_BluetoothPermission) {
    AudioMixer::OutputChanged().Add(Bind<&SoundEngine::OnAudioConfigurationChanged>(Ref(this)));
  }
}

void SoundEngine::Start() {
  SyncProperty();
}

void SoundEngine::OnDestroy() {
  AudioMixer::OutputChanged().Remove(Bind<&SoundEngine::OnAudioConfigurationChanged>(Ref(this)));
  // If engine B woke while A was alive, Instance is B. When A goes it only unsubscribes itself and
  // leaves B and the listeners in place.
  if (Instance.Get() != this) return;
  Instance = nullptr;
  OnAudioConfigurationChangedHandler.Clear();  // the scripts that listened end with it
}

namespace {

const bool kChannelGroups =
    scenix::RegisterEnum<ChannelGroup, ChannelGroup::Master, ChannelGroup::UI, ChannelGroup::SFX,
                         ChannelGroup::BGM>();
const auto kSoundEngine = scenix::Register<SoundEngine, scenix::Component>()
                              .Field<&SoundEngine::Instance>()
                              .Field<&SoundEngine::volumeUIDB>()
                              .Field<&SoundEngine::volumeSFXDB>()
                              .Field<&SoundEngine::OnAudioConfigurationChangedHandler>()
                              .Field<&SoundEngine::mixer>()
                              .Field<&SoundEngine::isEnable_IN_BluetoothPermission>()
                              .NotStored()
                              .Method<&SoundEngine::SetVolume>()
                              .Method<&SoundEngine::GetVolume>()
                              .Method<&SoundEngine::SetMute>()
                              .Method<&SoundEngine::GetMute>()
                              .Method<&SoundEngine::SetFloat>()
                              .Method<&SoundEngine::SyncProperty>()
                              .Method<&SoundEngine::RegisterAudioConfigurationChangedHandler>()
                              .Method<&SoundEngine::UnRegisterAudioConfigurationChangedHandler>()
                              .Method<&SoundEngine::OnAudioConfigurationChanged>();

}  // namespace

}  // namespace Druv::Script
