/*
 * Holds what a role shows in its bar and its bubble, and registers those records. The only logic
 * concerns boss bars: bands are collected in the order they come, and a bar counts as a boss's
 * once it has both the flag and a band. Flag and bands may therefore arrive in either order.
 */
#include "battle/playback/actors/role_data.h"

#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

// Bands are neither sorted nor compared: (100, 50) and then (50, 0) are kept just so.
void BattleHudBossHpData::AddData(const BossHpData& band) {
  data.push_back(band);
}

bool BattleHudBossHpData::IsBoss() const {
  // The field alone isn't enough: with `isBoss` set and no band added, this gives false.
  return isBoss && !data.empty();
}

namespace {
const auto kBand = Register<BossHpData>()
                       .Constructor<double, double>()
                       .Field<&BossHpData::hpStart>()
                       .Field<&BossHpData::hpEnd>();
const auto kBoss = Register<BattleHudBossHpData>()
                       .Method<&BattleHudBossHpData::AddData>()
                       .Method<&BattleHudBossHpData::IsBoss>()
                       .Field<&BattleHudBossHpData::isBoss>()
                       .Field<&BattleHudBossHpData::data>();
const auto kHud = Register<BattleHudData>()
                      .Field<&BattleHudData::id>()
                      .Field<&BattleHudData::hp>()
                      .Field<&BattleHudData::hp_max>()
                      .Field<&BattleHudData::mp>()
                      .Field<&BattleHudData::mp_max>()
                      .Field<&BattleHudData::sp>()
                      .Field<&BattleHudData::sp_max>()
                      .Field<&BattleHudData::layerCount>()
                      .Field<&BattleHudData::level>()
                      .Field<&BattleHudData::faction>()
                      .Field<&BattleHudData::isLargeHp>()
                      .Field<&BattleHudData::bossHpData>();
// `valid` has to be read first. Role clears only that flag when it is reused, so the texts of the
// earlier bubble may still stand in the other fields.
const auto kBubble = Register<BattleBubbleData>()
                         .Field<&BattleBubbleData::valid>()
                         .Field<&BattleBubbleData::heroName>()
                         .Field<&BattleBubbleData::starLv>()
                         .Field<&BattleBubbleData::info1>()
                         .Field<&BattleBubbleData::info2>()
                         .Field<&BattleBubbleData::words>()
                         .Field<&BattleBubbleData::campID>();
}  // namespace

}  // namespace Druv::Battle
