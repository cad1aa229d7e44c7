#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "battle/playback/layout/layout_positions.h"
#include "engine/asset/asset.h"
#include "engine/object/method_shape.h"

namespace Druv::Battle {

class BattleRandom;

// Chooses the layout that has room for the occupied positions with the fewest slots to spare.
//
// A name has four parts: "any_F2B3_S1_any" describes the lower and the upper side, and the boss
// layout "any_F2B3_7_any" the lower side and its id. A descriptor gives the slots of the front row
// (F), of the back row (B), or of a single row for the whole side (S).
class BattleLayoutDirectory : public scenix::DataAsset {
 public:
  using Text = const std::string&;
  using Random = const scenix::SharedRef<BattleRandom>&;
  using Scores = scenix::OrderedMap<std::string, int32_t>;  // by descriptor, for one side
  using Cache = scenix::InOut<Scores>;

  // Scores count spare slots.
  static constexpr int32_t kTooSmall = 10000;
  static constexpr int32_t kUnusable = INT32_MAX;

  // The path of one of the best, drawn with `random`; `defaultName` when there are no names.
  std::string SelectBattleLayout(const Occupied& layout, Random random) const;
  std::string SelectBattleBossLayout(const Occupied& layout, int32_t bossLayoutID,
                                     Random random) const;
  std::vector<std::string> GetValidBattleLayout(const Occupied& layout) const;

  int32_t Count(const Occupied& layout, int32_t startIndex, int32_t length) const;
  int32_t Evaluate(Text descriptor, int32_t front, int32_t back, Cache cache) const;
  int32_t Evaluate(Text name, int32_t downFront, int32_t downBack, int32_t upFront, int32_t upBack,
                   Cache downCache, Cache upCache) const;
  int32_t Evaluate(Text name, int32_t id, int32_t front, int32_t back, Cache cache) const;

  std::string directory;
  std::vector<std::string> names;
  std::vector<std::string> bossNames;
  std::string defaultName;

 private:
  int32_t CountRow(const Occupied& layout, int32_t row) const;
  std::string Draw(const std::vector<std::string>& best, Random random) const;
};

}  // namespace Druv::Battle
