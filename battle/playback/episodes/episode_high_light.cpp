/*
 * Moves one grey value between 0 and 1 over several frames. Play looks up the role to spare and
 * picks the two ends of the fade; nothing shows until IsPlaying is called, which advances the
 * value and passes it to Show. Show spreads it over the cards of the other roles and the player's
 * background, both shared with other steps. Stop and Clear cut the fade short by showing 0,
 * whichever way it was going.
 */
#include "battle/playback/episodes/episode_high_light.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/actors/role.h"
#include "battle/playback/loading/background_loader.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/stage/lensrig_controller.h"
#include "engine/animation/animator.h"
#include "engine/base/walk.h"
#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

constexpr float kFadeRate = 5;  // the share of what is left, in a second
constexpr float kCloseEnough = 0.01f;
constexpr float kDarkening = 0.7f;  // of the background at full grey

}  // namespace

// Without a role for `caster` nothing starts: isChanging stays off in a fresh step, so the first
// IsPlaying answers false.
void EpisodeHighLight::Play(bool) {
  targetRole = FindRole(caster);
  if (!targetRole) return;
  isChanging = true;
  if (IsHighLight)
    ActiveHighLight();
  else
    DeactiveHighLight();
}

// Only sets the ends of the fade and gives the cues for the start of a skill. A card without an
// animator goes without the trigger, and the camera needs a controller on the player.
void EpisodeHighLight::ActiveHighLight() {
  originGrayRote = 0;
  targetGrayRote = 1;
  const auto card = targetRole->GetCard();
  if (card && card->animator) card->animator->SetTrigger("SkillStart");
  if (player->lensrigController) player->lensrigController->SkillFouces(targetRole->node);
}

// Begins at full grey whatever the cards show now, so it suits only roles that are already grey.
// No trigger or camera cue goes with this direction.
void EpisodeHighLight::DeactiveHighLight() {
  originGrayRote = 1;
  targetGrayRote = 0;
}

bool EpisodeHighLight::IsPlaying() {
  if (!isChanging) return false;
  // A frame of 0.02 s gives a factor of 0.1, so a fade from 0 to 1 runs 0.1, 0.19, 0.271 and slows
  // down as it nears its end. Such steps hardly ever meet the target, so the test below snaps to
  // it and ends the fade.
  originGrayRote = Lerp(originGrayRote, targetGrayRote, Time::Delta() * kFadeRate);
  if (std::abs(originGrayRote - targetGrayRote) < kCloseEnough) {
    originGrayRote = targetGrayRote;
    isChanging = false;
  }
  // Comes after the snap, so that the last call shows exactly 0 or 1.
  Show(originGrayRote);
  return isChanging;
}

void EpisodeHighLight::Show(float grayness) {
  if (!player) return;
  for (const auto& [id, role] : Walk(player->roles)) {
    if (role != targetRole) SetGrayCard(role->GetCard(), grayness);
  }
  // Full grey gives 1 - 0.7 = 0.3 and half grey 0.65; alpha stays at 1.
  const float light = 1 - kDarkening * grayness;
  player->backgroundLoader->SetColor({light, light, light, 1});
}

void EpisodeHighLight::SetGrayCard(Ref<Card> card, float value) {
  if (card) card->SetGrayness(value);
}

void EpisodeHighLight::Stop() {
  Show(0);
  isChanging = false;
  StopAll({onShinningAction});
}

void EpisodeHighLight::Clear() {
  Show(0);
  if (player) {
    for (const auto& [id, role] : Walk(player->roles)) {
      // Show passes over a role without a card in silence; here its id is logged. This needs
      // targetRole, so it runs before that is reset.
      if (role != targetRole && !role->GetCard()) Log::Error("找不到对象{0}", id);
    }
  }
  isChanging = false;
  targetRole = nullptr;
  Episodes child = {std::exchange(onShinningAction, nullptr)};
  Recycle(child);
  Episode::Clear();
}

bool EpisodeHighLight::ShouldWait() {
  return true;
}

bool EpisodeHighLight::ValidateEarlyPlay(const SharedRef<Episode>&) {
  return false;
}

void EpisodeHighLight::AppendSubEpisode(const SharedRef<Episode>& subEpisode, int32_t) {
  subEpisode->SetParent(Shared(this));
  onShinningAction = subEpisode;
}

void EpisodeHighLight::CollectLoadingTask(InOut<LoadingTasks> taskList) {
  taskList.value.push_back(shared_from_this());
  CollectAll({onShinningAction}, taskList);
}

namespace {
const auto kHighLight = Register<EpisodeHighLight, Episode>()
                            .Method<&EpisodeHighLight::Play>()
                            .Method<&EpisodeHighLight::IsPlaying>()
                            .Method<&EpisodeHighLight::Stop>()
                            .Method<&EpisodeHighLight::ShouldWait>()
                            .Method<&EpisodeHighLight::AppendSubEpisode>()
                            .Method<&EpisodeHighLight::ValidateEarlyPlay>()
                            .Method<&EpisodeHighLight::Clear>()
                            .Method<&EpisodeHighLight::CollectLoadingTask>()
                            .Method<&EpisodeHighLight::ActiveHighLight>()
                            .Method<&EpisodeHighLight::DeactiveHighLight>()
                            .Method<&EpisodeHighLight::SetGrayCard>()
                            .Field<&EpisodeHighLight::IsHighLight>()
                            .Field<&EpisodeHighLight::caster>()
                            .Field<&EpisodeHighLight::targetRole>()
                            .Field<&EpisodeHighLight::isChanging>()
                            .Field<&EpisodeHighLight::originGrayRote>()
                            .Field<&EpisodeHighLight::targetGrayRote>()
                            .Field<&EpisodeHighLight::GrayColor>()
                            .Field<&EpisodeHighLight::onShinningAction>();
}  // namespace

}  // namespace Druv::Battle
