/*
 * Plays named clips on pooled audio sources. Start fills the pool and then sets isInited, which
 * Play checks before it looks the name up in dict and takes a source. PlaySfx and PlaySfxForAWhile
 * both go through Play and differ in looping, pitch and who gives the source back.
 */
#include "minigames/casualgame/managers/tulm_sfx_mgr.h"

#include "engine/base/log.h"
#include "minigames/casualgame/root/tulm_game.h"

namespace CasualGame::lib_Pelvar::UI {

using namespace scenix;
using TulmG::TulmGame;

namespace {

constexpr char kPool[] = "PolySoundVfx";
constexpr int32_t kWarmSources = 5;

}  // namespace

void TulmSfxMgr::OnLoaded() {
  if (dict) dict->OnAfterDeserialize();
}

void TulmSfxMgr::Start() {
  if (!prefab) {
    // With no prefab there is nothing to warm, so Play is opened at once and depends on a pool of
    // that name made elsewhere.
    isInited = true;
    return;
  }
  TulmGame::RegisterOnAsyncInited([self = Ref<TulmSfxMgr>(this)] {
    if (!self) return;
    TulmGame::WarmPool(kPool, self->prefab->GetSceneObject()->GetComponent<AudioSource>(),
                       kWarmSources);
    self->isInited = true;
  });
}

TulmSfxMgr::Source TulmSfxMgr::Play(const std::string& soundName, bool loop, float pitch) {
  if (soundName.empty() || !isInited) return nullptr;
  const auto clip = dict ? dict->TryGetValue(soundName) : std::nullopt;
  if (!clip) {
    Log::Error("Sound not found: " + soundName);
    return nullptr;
  }
  const Source source = static_cast<AudioSource*>(
      TulmGame::PoolObject(ClassOf<AudioSource>(), kPool, GetTransform()).Get());
  if (!source) return nullptr;
  source->SetClip(*clip);
  // Loop and pitch are set on each use, since a reused source may still carry those of its last
  // sound.
  source->loop = loop;
  source->pitch = pitch;
  source->Play();
  source->SetName("as:" + soundName);
  return source;
}

TulmSfxMgr::Source TulmSfxMgr::PlaySfx(const std::string& soundName) {
  return Play(soundName, true, 1);
}

TulmSfxMgr::Source TulmSfxMgr::PlaySfxForAWhile(const std::string& soundName, float duration,
                                                float v) {
  const Source source = Play(soundName, false, v);
  // The duration alone decides when the source goes back; neither the clip's length nor the pitch
  // is looked at here.
  if (source) StartRoutine(TulmGame::ReturnObjectAfter(source, duration));
  return source;
}

void TulmSfxMgr::BackSfx(Source audio) {
  TulmGame::ReturnObject(audio);
}

namespace {

const bool kClips =
    TulmSfxMgr::Clips::RegisterAs("CasualGame.lib_Pelvar.TulmG.UDictionary<string,AudioClip>");

const auto kManager = Register<TulmSfxMgr, TulmG::TulmBehvSingleton>()
                          .Property<&TulmSfxMgr::_Instance>()
                          .Field<&TulmSfxMgr::prefab>()
                          .Field<&TulmSfxMgr::dict>()
                          .Stored()
                          .Field<&TulmSfxMgr::isInited>()
                          .NotStored()
                          .Method<&TulmSfxMgr::PlaySfx>()
                          .Method<&TulmSfxMgr::BackSfx>()
                          .Method<&TulmSfxMgr::PlaySfxForAWhile>(1.0f);

}  // namespace

}  // namespace CasualGame::lib_Pelvar::UI
