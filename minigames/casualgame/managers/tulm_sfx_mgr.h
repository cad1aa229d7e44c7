#pragma once

#include <memory>
#include <string>

#include "engine/audio/audio_source.h"
#include "minigames/casualgame/collections/u_dictionary.h"
#include "minigames/casualgame/root/tulm_behv.h"

namespace CasualGame::lib_Pelvar::UI {

// Plays clips by name on sources out of the pool "PolySoundVfx". Until the scene is inited, and
// after a log line for a name without a clip, nothing plays and the result is absent.
class TulmSfxMgr : public TulmG::TulmManager<TulmSfxMgr> {
 public:
  using Source = scenix::Ref<scenix::AudioSource>;
  using Clips = TulmG::UDictionary<std::string, scenix::Ref<scenix::AudioClip>>;

  Source prefab;
  scenix::SharedRef<Clips> dict = std::make_shared<Clips>();
  bool isInited = false;

  Source PlaySfx(const std::string& soundName);  // again and again, until it is given back
  void BackSfx(Source audio);
  // Once, at the pitch `v`. It goes back by itself after `duration` of game time.
  Source PlaySfxForAWhile(const std::string& soundName, float duration, float v = 1);

  void OnLoaded() override;
  void Start() override;

 private:
  Source Play(const std::string& soundName, bool loop, float pitch);
};

}  // namespace CasualGame::lib_Pelvar::UI
