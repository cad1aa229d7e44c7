#pragma once

#include <cstdint>

namespace scenix {

// Random numbers for looks and choices that nobody has to repeat. Each thread has its own series.
class Chance {
 public:
  // From `min` on, without `max`; `min` when there is nothing between them.
  static int32_t Integer(int32_t min, int32_t max);
  static float Between(float a, float b);

  static void Seed(uint32_t seed);  // of the calling thread
};

}  // namespace scenix
