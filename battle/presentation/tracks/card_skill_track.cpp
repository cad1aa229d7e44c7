/*
 * Lets an effect's own timeline load the stand effect of the card it is shown on. The track finds
 * the config beside the director, hands it to its clips and raises the config's wait flag. Each
 * clip passes it on to its behaviour, which loads after the clip starts and lowers the flag when
 * the graph stops.
 */
#include "battle/presentation/tracks/card_skill_track.h"

#include "battle/playback/actors/actor_node_base.h"
#include "battle/playback/actors/card.h"
#include "battle/presentation/effects/skill_effect_config.h"
#include "battle/presentation/tracks/register_track.h"

namespace Druv::Battle {

void CardSkillBehaviour::OnClipStart(const Playable&, const FrameData&) {
  isInit = true;
}

void CardSkillBehaviour::ProcessFrame(const Playable&, const FrameData&, Bound) {
  // While the config, its node or the card is missing isInit stays true, so each later frame tries
  // again.
  if (!isInit || !config || !config->baseNode || !config->baseNode->card) return;
  isInit = false;
  config->baseNode->card->LoadStandEffect();
}

void CardSkillBehaviour::OnGraphStop(const Playable&) {
  if (config) config->SetWaitShowEffect(false);
}

void CardSkillClip::Fill(CardSkillBehaviour& behaviour, const scenix::Director&) const {
  behaviour.config = config;
}

void CardSkillTrack::FillClips(const scenix::Director& director) {
  const auto config = director.GetSceneObject()->GetComponent<SkillEffectConfig>();
  for (const auto& clip : GetClipAssets<CardSkillClip>()) {
    clip->config = config;
    if (config) config->SetWaitShowEffect(true);
  }
}

namespace {
const auto kCardSkillBehaviour = RegisterBehaviour<CardSkillBehaviour>()
                                     .Field<&CardSkillBehaviour::config>()
                                     .Field<&CardSkillBehaviour::isInit>();
const auto kCardSkillClip = RegisterClip<CardSkillClip>().Field<&CardSkillClip::config>();
const auto kCardSkillTrack = RegisterTrack<CardSkillTrack>();
}  // namespace

}  // namespace Druv::Battle
