/*
 * Draws the numbers of a battle from a seeded core and can put that core back to a saved state,
 * after which the same draws give the same numbers.
 */
#include "battle/playback/player/battle_random.h"

#include "core/util/random.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using scenix::Overload;

BattleRandom::BattleRandom(int32_t seed) {
  Initialize(seed);
}

void BattleRandom::Initialize(int32_t seed) {
  // Reseeds the core in place and leaves the saved state alone. A negative seed wraps around: -1
  // becomes 4294967295.
  core->SetSeed(static_cast<uint32_t>(seed));
}

int32_t BattleRandom::Range(int32_t min, int32_t max) {
  return Common::Random::RangedRandom(core, min, max);
}

float BattleRandom::Range(float min, float max) {
  return Common::Random::RangedRandom(core, min, max);
}

void BattleRandom::SavePlayState() {
  state = core->GetState();
}

void BattleRandom::LoadPlayState() {
  // The state is copied back, not used up, so one save serves several replays. SavePlayState has
  // to come first.
  core->SetState(state);
}

void BattleRandom::Dispose() {}

namespace {
const auto kRandom = scenix::Register<BattleRandom>()
                         .Constructor<int32_t>()
                         .Method<&BattleRandom::Initialize>()
                         .Method<Overload<int32_t(int32_t, int32_t)>(&BattleRandom::Range)>()
                         .Method<Overload<float(float, float)>(&BattleRandom::Range)>()
                         .Method<&BattleRandom::SavePlayState>()
                         .Method<&BattleRandom::LoadPlayState>()
                         .Method<&BattleRandom::Dispose>()
                         .Field<&BattleRandom::core>()
                         .Field<&BattleRandom::state>();
}  // namespace

}  // namespace Druv::Battle
