/*
 * Draws from one generator per thread, which starts from a random seed until Seed restarts its
 * series.
 */
#include "engine/math/chance.h"

#include <random>

#include "engine/math/scalar.h"

namespace scenix {

namespace {
thread_local std::mt19937 generator{std::random_device()()};
}

int32_t Chance::Integer(int32_t min, int32_t max) {
  // The distribution includes both its limits, hence the 1 taken off.
  return min < max ? std::uniform_int_distribution(min, max - 1)(generator) : min;
}

float Chance::Between(float a, float b) {
  return Lerp(a, b, std::uniform_real_distribution<float>()(generator));
}

void Chance::Seed(uint32_t seed) {
  generator.seed(seed);
}

}  // namespace scenix
