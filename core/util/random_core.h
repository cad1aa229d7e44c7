#pragma once

#include <cstdint>

namespace Druv::Common {

// The seeded generator of everything that must come out the same again, battles above all: the same
// seed or restored state gives the same numbers on every device. One thread at a time.
class RandomCore {
 public:
  // All there is to a generator.
  struct State {
    uint32_t x = 0, y = 0, z = 0, w = 0;
    friend bool operator==(const State&, const State&) = default;
  };

  explicit RandomCore(uint32_t seed) { SetSeed(seed); }

  void SetSeed(uint32_t seed);
  uint32_t GetSeed() const;  // `x`: the seed only until the first number is drawn

  uint32_t Get();
  float GetFloat();        // 0 to 1, both included
  float GetSignedFloat();  // -1 to 1, both included

  static float GetFloatFromInt(uint32_t value);
  static uint8_t GetByteFromInt(uint32_t value);

  State GetState() const { return {x, y, z, w}; }
  void SetState(const State& state);

  uint32_t x, y, z, w;
};

}  // namespace Druv::Common
