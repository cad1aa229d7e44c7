#pragma once

#include "battle/playback/episodes/episode_particle.h"

namespace Druv::Battle {

// A short effect on the role `id`. A skill doesn't wait for it; other parents do.
class EpisodeBuffFx : public EpisodeParticle {
 public:
  EpisodeBuffFx();

  void Play(bool main) override;
  bool IsPlaying() override;
  double GetDuration() override;
  void Stop() override;
  bool ShouldWait() override;
  void Load() override;
  void Unload() override;
  std::string GetResourceName() override;

  std::string res;
  uint32_t id = 0;
  EpisodePlayState playState = EpisodePlayState::Stop;
  bool isMain = false;

 private:
  void OnTemplateLoaded() override;
};

}  // namespace Druv::Battle
