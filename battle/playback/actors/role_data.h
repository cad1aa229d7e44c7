#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/object/shared_ref.h"

namespace Druv::Battle {

// One band of a boss's bar, in damage dealt.
struct BossHpData {
  double hpStart = 0;
  double hpEnd = 0;
};

struct BattleHudBossHpData {
  void AddData(const BossHpData& band);
  bool IsBoss() const;  // marked as one, and with a band

  bool isBoss = false;
  std::vector<BossHpData> data;
};

// What a role's bar shows.
struct BattleHudValues {
  uint32_t id = 0;
  double hp = 0;
  double hp_max = 1;
  float mp = 0;
  float mp_max = 1;
  float sp = 0;  // the shield
  float sp_max = 0;
  int32_t layerCount = 0;
  int32_t level = 0;
  std::string faction;
  bool isLargeHp = false;  // `hp` and `hp_max` are in thousands
};

struct BattleHudData : BattleHudValues {
  const scenix::SharedRef<BattleHudBossHpData> bossHpData = std::make_shared<BattleHudBossHpData>();
};

// What a role's introduction bubble shows.
struct BattleBubbleData {
  bool valid = false;  // set for this battle
  std::string heroName;
  int32_t starLv = 0;
  std::string info1;
  std::string info2;
  std::string words;
  int32_t campID = 0;
};

}  // namespace Druv::Battle
