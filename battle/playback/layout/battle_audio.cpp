/*
 * Looks up the mixer's groups by path and keeps them in static fields that all battle code shares.
 * The lookup hangs on the creation of the sound engine, so a source routed before that is given an
 * empty group.
 */
#include "battle/playback/layout/battle_audio.h"

#include "engine/audio/audio_mixer.h"
#include "engine/audio/audio_source.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "ui/audio/sound_engine.h"

namespace Druv::Battle {

using namespace scenix;

// `mixer` must not be null.
void BattleAudio::Initialize(Ref<AudioMixer> mixer) {
  master = mixer->FindGroup("Master");
  bgm = mixer->FindGroup("Master/BGM");
  sfx = mixer->FindGroup("Master/SFX");
  ui = mixer->FindGroup("Master/UI");
  battle = mixer->FindGroup("Master/SFX/Battle");
}

void BattleAudio::RouteToBattle(Ref<Component> node) {
  const auto source = node ? node->GetSceneObject()->GetComponent<AudioSource>() : nullptr;
  if (source) source->group = battle;
}

namespace {
// Subscribes during static initialization. The comma expression yields true, so that the call can
// stand as the initializer of a constant.
const bool kFollowsSoundEngine =
    (Script::SoundEngine::Created().Add(&BattleAudio::Initialize), true);
const auto kAudio = Register<BattleAudio>()
                        .Method<&BattleAudio::Initialize>()
                        .Field<&BattleAudio::master>()
                        .Field<&BattleAudio::bgm>()
                        .Field<&BattleAudio::sfx>()
                        .Field<&BattleAudio::ui>()
                        .Field<&BattleAudio::battle>();
}  // namespace

}  // namespace Druv::Battle
