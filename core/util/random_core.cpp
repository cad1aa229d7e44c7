/*
 * Keeps four 32-bit words and turns them into a repeatable run of numbers. SetSeed or SetState
 * fills the words, and Get then shifts them along by one for each number. The float and byte forms
 * are pure arithmetic on a number already drawn, so one draw can serve several of them.
 */
#include "core/util/random_core.h"

#include "engine/object/register.h"

namespace Druv::Common {

void RandomCore::SetSeed(uint32_t seed) {
  // Each word is made from the one before it, and the added 1 keeps the four from being all zero,
  // a state Get could never leave: seed 0 gives y = 1.
  constexpr uint32_t kFactor = 1812433253;
  x = seed;
  y = x * kFactor + 1;
  z = y * kFactor + 1;
  w = z * kFactor + 1;
}

uint32_t RandomCore::GetSeed() const {
  return x;
}

uint32_t RandomCore::Get() {
  // After seed 0, x and therefore t are 0, so the first number is w ^ (w >> 19) = 0x714ACB3F ^
  // 0xE29 = 0x714AC516.
  uint32_t t = x ^ (x << 11);
  t ^= t >> 8;
  const uint32_t next = t ^ w ^ (w >> 19);
  x = y;
  y = z;
  z = w;
  w = next;
  return next;
}

float RandomCore::GetFloat() {
  return GetFloatFromInt(Get());
}

float RandomCore::GetSignedFloat() {
  const float number = GetFloat();
  return number + number - 1;
}

float RandomCore::GetFloatFromInt(uint32_t value) {
  // Only the low 23 bits count, so the conversion to float is exact. The largest, 8388607, times
  // the step is just under 1 and rounds to 1.
  constexpr float kStep = 0x1.000002p-23f;  // a little more than 2^-23, so that 1 is reached
  return static_cast<float>(value & 0x7FFFFF) * kStep;
}

uint8_t RandomCore::GetByteFromInt(uint32_t value) {
  // Bits 15 to 22, the top eight of the 23 that GetFloatFromInt uses; the cast drops the higher
  // ones.
  return static_cast<uint8_t>(value >> 15);
}

void RandomCore::SetState(const State& state) {
  x = state.x;
  y = state.y;
  z = state.z;
  w = state.w;
}

static const auto kState = scenix::Register<RandomCore::State>()
                               .Field<&RandomCore::State::x>()
                               .Field<&RandomCore::State::y>()
                               .Field<&RandomCore::State::z>()
                               .Field<&RandomCore::State::w>()
                               .Equality();

static const auto kRandomCore = scenix::Register<RandomCore>()
                                    .Constructor<uint32_t>()
                                    .Field<&RandomCore::x>()
                                    .Field<&RandomCore::y>()
                                    .Field<&RandomCore::z>()
                                    .Field<&RandomCore::w>()
                                    .Property<&RandomCore::GetState, &RandomCore::SetState>("state")
                                    .Method<&RandomCore::SetSeed>()
                                    .Method<&RandomCore::GetSeed>()
                                    .Method<&RandomCore::Get>()
                                    .Method<&RandomCore::GetFloat>()
                                    .Method<&RandomCore::GetSignedFloat>()
                                    .Method<&RandomCore::GetFloatFromInt>()
                                    .Method<&RandomCore::GetByteFromInt>();

}  // namespace Druv::Common
