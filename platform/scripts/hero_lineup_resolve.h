#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/object/method_shape.h"

namespace Druv::Script {

// Chooses heroes who together meet a set of conditions: add the conditions, then the heroes in the
// order in which they are wanted, then resolve. It tells 32 conditions apart; the 33rd counts as
// the first.
class HeroLineupResolve {
 public:
  using Ids = std::vector<int32_t>;

  struct Condition {
    enum Type : int32_t { kFaction = 1, kClass = 2, kLeastStars = 3 };
    int32_t qualifyType = 0;
    int32_t qualifyNumber = 0;
  };
  struct Hero {
    int32_t id = 0;
    uint32_t cflag = 0;  // a bit for each condition that he meets
  };

  void AddCondition(int32_t type, int32_t num);
  // He is measured against the conditions that are there by now.
  void AddHero(int32_t id, int32_t faction, int32_t classes, int32_t star);

  // At most `limit` heroes: those for the conditions, the last chosen first, then others in their
  // order. It is the first line-up that does, not the smallest. None when there is none.
  std::optional<Ids> Resolve(int32_t limit);
  // One step of the search. `heroState` marks the chosen heroes.
  bool Recursive(scenix::InOut<std::vector<bool>> heroState, int32_t heroRemainNumber,
                 uint32_t condMask, int32_t heroNeedSelect, scenix::InOut<Ids> result);
  // The indexes of the conditions that the last step left unmet.
  std::vector<int32_t> GetFinalConditionResult() const;

  uint32_t FinalConditionMask = 0;
  uint32_t finalCon = 0;

 private:
  std::vector<Hero> heroList;
  std::vector<Condition> condList;
};

}  // namespace Druv::Script
