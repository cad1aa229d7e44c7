#pragma once

#include <cstdint>
#include <memory>

#include "core/util/random_core.h"
#include "engine/object/shared_ref.h"

namespace Druv::Battle {

// The seeded generator of one battle. Whatever has to come out the same in a replay draws from it,
// and nothing else does.
class BattleRandom {
 public:
  explicit BattleRandom(int32_t seed);
  void Initialize(int32_t seed);

  // From `min` on, without `max`, in either direction. Nothing is drawn when they are equal.
  int32_t Range(int32_t min, int32_t max);
  float Range(float min, float max);

  void SavePlayState();
  void LoadPlayState();
  void Dispose();

  const scenix::SharedRef<Common::RandomCore> core = std::make_shared<Common::RandomCore>(0);
  Common::RandomCore::State state;
};

}  // namespace Druv::Battle
