/*
 * Measures three costs of battle playback: describing a long battle, asking a running skill
 * whether it still plays, and shortening the numbers in a floating text. The first and the last
 * are pairs of closures doing comparable work, and the second counts allocations. Players, skills
 * and texts are prepared outside the measured part.
 */
#include <regex>

#include "battle/playback/episodes/episode_action.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/texts/float_text_manager.h"
#include "battle/presentation/tracks/event_track.h"
#include "benchmark/compare.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {
namespace {

using namespace scenix;

Ref<BattlePlayer> MakePlayer() {
  return SceneObject::Create("BattlePlayer")->AddComponent<BattlePlayer>();
}

// A long battle: 200 skills that hit three targets each.
void Describe(BattlePlayer& player) {
  const std::string skill = "art/skills/hero_0042/strike", hurt = "art/skills/common/hurt";
  for (int32_t index = 0; index < 200; ++index) {
    // Over the loop this makes 200 skills with 600 reactions, 600 bar steps and 600 texts.
    player.BeginSkill(1, {6, 7, 8}, skill, index);
    for (const uint32_t target : {6u, 7u, 8u}) {
      player.AppendAction(target, hurt, 0);
      player.AppendHud(target, -30, 10, 0, 0, 1, 30);
      player.AppendFloatText(target, "damage", "-30", 0, 0, 0, 0, {});
    }
  }
}

// Each closure owns its player, so steps kept by the first can't serve the second.
const bench::Row kDescribing{"describing a battle with the steps of the last one", "with new steps",
                             1.1, [] {
                               return bench::Pair{[player = MakePlayer()] {
                                                    Describe(*player);
                                                    player->ClearBattle();
                                                  },
                                                  [player = MakePlayer()] {
                                                    Describe(*player);
                                                    // Dropping the list directly bypasses ClearBattle,
                                                    // so the next run has no steps to take up again.
                                                    player->episodes.clear();
                                                  }};
                             }};

const bench::Figure kPolling{
    "asking a playing skill of 20 tracks whether it goes on", "allocations", 0, [] {
      const auto player = MakePlayer();
      // The actor has no resource name. Its state and director are set by hand below, so the skill
      // can play without loading anything.
      player->RegisterActor(1, 1, {});
      const auto role = player->GetRole(1, true);
      role->loadingState = LoadingState::Loaded;
      role->director = player->GetSceneObject()->AddComponent<Director>();
      player->BeginSkill(1, {}, 0);
      player->AppendHud(1, -30, 0, 0, 0, 1, 30);
      auto& action = dynamic_cast<EpisodeAction&>(*player->episodes[0]);
      action.skill = Create<Timeline>();
      // With one clip on each of 20 tracks, an allocation made per track would show up as 20.
      for (int i = 0; i < 20; ++i) {
        action.skill->AddClip<EventClip>(action.skill->AddTrack<EventTrack>(), i, 1);
      }
      action.Play(true);
      // Read only after Play, whose own allocations don't count. The question must be answered
      // with yes, or a short way out might be measured instead.
      const uint64_t before = bench::Allocations();
      if (!action.IsPlaying()) throw Error("the measured skill doesn't play");
      return static_cast<double>(bench::Allocations() - before);
    }};

const bench::Row kNumbers{
    "shortening the numbers of a floating text", "only finding them with std::regex", 0.5, [] {
      // On an inactive object it needs no layout around it.
      const auto object = SceneObject::Create("Texts");
      object->SetActive(false);
      const std::string text = "Critical -1234567 (+ 2500.5)";
      return bench::Pair{
          [text, manager = object->AddComponent<BattleFloatTextManager>()] {
            // Clearing keeps the vector's capacity, so growing it burdens the first of the 1000
            // rounds at most.
            std::vector<double> numbers;
            for (int i = 0; i < 1000; ++i) {
              numbers.clear();
              bench::Use(manager->FormatByUnits(text, numbers).size());
            }
          },
          [text, pattern = std::regex(R"(([\+-])( *)(\d+\.?\d*))")] {
            // The pattern is compiled once, in the capture. Taking the distance walks through both
            // matches, "-1234567" and "+ 2500.5".
            for (int i = 0; i < 1000; ++i) {
              bench::Use(std::distance(std::sregex_iterator(text.begin(), text.end(), pattern),
                                       std::sregex_iterator()));
            }
          }};
    }};

}  // namespace
}  // namespace Druv::Battle
