/*
 * Pins down the generator and the samplers built on it, to the bit. The first tests check
 * RandomCore by itself, then whole-number ranges and their edge cases. Expect then runs every
 * listed sampler from one fixed seed and compares both the third result and the state left behind.
 * A change in the arithmetic or in the count of draws therefore shows up here.
 */
#include "core/util/random.h"

#include <bit>
#include <cstring>
#include <vector>

#include <gmock/gmock.h>

#include "engine/object/register.h"

namespace Druv::Common {
namespace {

using scenix::Vector3;
using testing::ElementsAre;

TEST(RandomCore, GoesOnFromASeedOrASavedState) {
  RandomCore core(0);
  // Seed 0 makes y = 0 * 1812433253 + 1 = 1, and z = 1 * 1812433253 + 1.
  EXPECT_EQ(core.GetState(), (RandomCore::State{0, 1, 1812433254, 1900727103}));
  core.SetSeed(1);
  EXPECT_EQ(core.Get(), 0xDBFFF5AAu);
  // One draw has moved y into x, so GetSeed now gives 1 * 1812433253 + 1 instead of the seed.
  EXPECT_EQ(core.GetSeed(), 1812433254u);
  const RandomCore::State saved = core.GetState();
  EXPECT_EQ(core.Get(), 0x8BE31B0Au);
  EXPECT_EQ(core.Get(), 0xACD72A7Au);
  core.SetState(saved);
  EXPECT_EQ(core.Get(), 0x8BE31B0Au);
}

TEST(RandomCore, MapsItsNumbers) {
  // The nine high bits are set and the 23 that count are clear.
  EXPECT_EQ(RandomCore::GetFloatFromInt(0xFF800000), 0.0f);
  EXPECT_EQ(RandomCore::GetFloatFromInt(0x007FFFFF), 1.0f);
  // 0x34000001 is the bit pattern of the step itself, one unit in the last place above 2^-23.
  EXPECT_EQ(RandomCore::GetFloatFromInt(1), std::bit_cast<float>(0x34000001));
  EXPECT_EQ(RandomCore::GetByteFromInt(0x00FF8000), 0xFF);
}

TEST(Random, WholeNumbersReachNeitherTooFarNorOverflow) {
  const auto core = std::make_shared<RandomCore>(7);
  // The width of this range doesn't fit in a signed 32-bit integer.
  EXPECT_EQ(Random::RangedRandom(core, INT32_MIN, INT32_MAX), -599867598);
  // With the bounds reversed, the first one comes back.
  EXPECT_EQ(Random::RangedRandom(core, 10, 0), 10);
  const RandomCore::State before = core->GetState();
  EXPECT_EQ(Random::RangedRandom(core, 5, 5), 5);
  // Equal bounds leave only one answer, and no number is drawn for it.
  EXPECT_EQ(core->GetState(), before);
  EXPECT_EQ(Random::RangedRandom(core, 3, 9), 8);
  EXPECT_THROW(Random::Random01(nullptr), scenix::NullReference);
}

// The exact bits of each sampler's third result for one seed, computed apart from this code, and
// how many numbers a call draws. Every build and device must agree on them: battles are replayed.
template <class Sample>
void Expect(std::vector<uint32_t> bits, int draws, Sample sample) {
  const auto core = std::make_shared<RandomCore>(20240517);
  sample(core);
  sample(core);
  const auto result = sample(core);
  // The result is compared as 32-bit words, so a sampler's result type has to consist of 4-byte
  // parts without padding. Comparing bits also tells 0 from -0, which comparing floats would not.
  std::vector<uint32_t> got(sizeof result / sizeof(uint32_t));
  std::memcpy(got.data(), &result, sizeof result);
  EXPECT_EQ(got, bits);

  // A second generator with the same seed draws the expected count for three calls. Equal states
  // mean that the sampler drew exactly as many; one more or fewer would shift every later number
  // of a replay.
  RandomCore counted(20240517);
  for (int i = 0; i < draws * 3; ++i) counted.Get();
  EXPECT_EQ(core->GetState(), counted.GetState());
}

TEST(Random, SamplersGiveTheSameBitsEverywhere) {
  using Core = Random::Core;
  const Vector3 extents{1.5f, 2, 0.3f};
  // This row and the next use the same drawn number, about 0.22415. The result is 7.1 - 9.6 *
  // 0.22415 = 4.948, so the fraction counts down from the upper bound.
  Expect({0x409E5746}, 1, [](const Core& core) { return Random::RangedRandom(core, -2.5f, 7.1f); });
  Expect({0x3E6587C2}, 1, &Random::Random01);
  Expect({0x3F095456, 0xBF57EBE2, 0xBCEC61C0}, 2, &Random::RandomUnitVector);
  // A single draw is enough for a direction in the plane. The result still has three words, the
  // last of them 0.
  Expect({0x3E259590, 0xBF7CA182, 0}, 1, &Random::RandomUnitVector2);
  Expect({0xBF11B9F8, 0x3F16846D, 0x3F105EA2, 0x3DE28587}, 4, &Random::RandomQuaternion);
  Expect({0x3EBAA3DF, 0xBF322B18, 0xBE1C8B64, 0x3F197743}, 3,
         &Random::RandomQuaternionUniformDistribution);
  Expect({0xBEB41B88, 0xBE9D4418, 0x3E8D6452}, 3,
         [&](const Core& core) { return Random::RandomPointInsideCube(core, extents); });
  Expect({0x3FBC092E, 0x3E44C274, 0xC0985EB4}, 3, [](const Core& core) {
    return Random::RandomPointBetweenCubes(core, {1, 0.1f, 2}, {3, 0.7f, 5});
  });
  Expect({0xBE9675A4, 0x3E1D9D20, 0x3DA3E62B}, 3, &Random::RandomPointInsideUnitSphere);
  // The sphere's point from the row above, times the extents: y goes from 0x3E1D9D20 to
  // 0x3E9D9D20, one step of the exponent, which is the factor 2.
  Expect({0xBEE1B076, 0x3E9D9D20, 0x3CC4ADCE}, 3,
         [&](const Core& core) { return Random::RanomPointInsideEllipsoid(core, extents); });
  Expect({0xBF508C63, 0x3EDA76F8, 0x3E632D39}, 3,
         [](const Core& core) { return Random::RandomPointBetweenSphere(core, 0.4f, 2); });
  Expect({0xBFA39160, 0x3F6475E6, 0x3D8E8AEC}, 3, [&](const Core& core) {
    return Random::RandomPointBetweenEllipsoid(core, extents, 0.2f);
  });
  Expect({0xBECBDBAF, 0xBD143F17}, 2, &Random::RandomPointInsideUnitCircle);
  // Two draws are enough for three weights, as they add up to 1: 0.4856 + 0.1598 + 0.3546.
  Expect({0x3EF89CF2, 0x3E23AD89, 0x3EB58C4A}, 2, &Random::RandomBarycentricCoord);
}

TEST(RandomCore, ScriptsSaveAndRestoreItsState) {
  RandomCore core(1);
  const scenix::FieldInfo* state = scenix::ClassOf<RandomCore>().FindField("state");
  // The saved value must be a snapshot: the draw on the next line changes the generator, and
  // setting the value has to undo that.
  const scenix::Value saved = state->Get(&core);
  const uint32_t next = core.Get();
  state->Set(&core, saved);
  EXPECT_EQ(core.Get(), next);
}

}  // namespace
}  // namespace Druv::Common
