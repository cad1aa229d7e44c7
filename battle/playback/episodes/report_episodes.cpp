/*
 * Carries single facts of the battle report to the scripts, the player or the roles. Each Play
 * does its work in one call and keeps no progress, so a replay simply repeats it. The steps differ
 * in how they treat an id that nobody has: it is logged, skipped or passed on unchecked.
 */
#include "battle/playback/episodes/report_episodes.h"

#include "battle/playback/actors/role.h"
#include "battle/playback/player/battle_player.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

void EpisodeWeaponHub::Play(bool) {
  // A missing player is reported like a missing weapon, and the scripts then hear nothing.
  if (!player || !player->GetWeapon(caster, true)) {
    return Log::Error("Weapon actor can't find, caster = {0}", caster);
  }
  player->FireWeaponPowerChanged(value, caster);
}

// No role is looked up, so the event is raised for any id. The one who was hit comes last: 1
// damage from 0 to 6 is raised as (1, 0, 6).
void EpisodeCountDamage::Play(bool) {
  RaiseGuarded(BattleEvent::OnBattleHpChange, damage, from, caster);
}

void EpisodeRoleProp::Play(bool) {
  if (!FindRole(casterID)) return Log::Error("RoleProp actor can't find, caster = {0}", casterID);
  player->RolePropChanged(casterID, propId, prop1, prop2, prop3);
}

// Ids without a role are passed over silently and do not keep the others from being revived.
void EpisodeRevive::Play(bool) {
  for (const uint32_t id : Walk(targetIdList)) {
    if (const auto role = FindRole(id)) role->NotifyRevive();
  }
}

namespace {
const auto kWeapon = Register<EpisodeWeaponHub, Episode>()
                         .Method<&EpisodeWeaponHub::Play>()
                         .Field<&EpisodeWeaponHub::caster>()
                         .Field<&EpisodeWeaponHub::value>()
                         .Field<&EpisodeWeaponHub::masterId>();
const auto kDamage = Register<EpisodeCountDamage, Episode>()
                         .Method<&EpisodeCountDamage::Play>()
                         .Field<&EpisodeCountDamage::caster>()
                         .Field<&EpisodeCountDamage::from>()
                         .Field<&EpisodeCountDamage::damage>();
const auto kProp = Register<EpisodeRoleProp, Episode>()
                       .Method<&EpisodeRoleProp::Play>()
                       .Field<&EpisodeRoleProp::casterID>()
                       .Field<&EpisodeRoleProp::propId>()
                       .Field<&EpisodeRoleProp::prop1>()
                       .Field<&EpisodeRoleProp::prop2>()
                       .Field<&EpisodeRoleProp::prop3>();
const auto kRevive = Register<EpisodeRevive, Episode>()
                         .Method<&EpisodeRevive::Play>()
                         .Field<&EpisodeRevive::caster>()
                         .Field<&EpisodeRevive::targetIdList>();
}  // namespace

}  // namespace Druv::Battle
