/*
 * Checks PinnedSlots on tables of a real script state, and once on memory laid out by hand. The
 * fixture checks the table layout first, since PinnedSlots::Of gives nothing without that. Pin
 * leaves the table on the stack, and Holds lets the script itself judge what was written.
 */
#include "engine/lua/pinned_slots.h"

#include <limits>
#include <lua.hpp>
#include <string>

#include <gtest/gtest.h>

namespace scenix {
namespace {

class PinnedSlotsTest : public testing::Test {
 protected:
  PinnedSlotsTest() : state_(luaL_newstate()) {
    luaL_openlibs(state_);
    CheckTableLayout(state_);
  }
  ~PinnedSlotsTest() override { lua_close(state_); }

  // The table that the chunk leaves in the global `t`.
  PinnedSlots Pin(const char* chunk) {
    EXPECT_EQ(luaL_dostring(state_, chunk), 0) << lua_tostring(state_, -1);
    lua_getglobal(state_, "t");
    return PinnedSlots::Of(lua_topointer(state_, -1));
  }
  bool Holds(const char* condition) {
    EXPECT_EQ(luaL_dostring(state_, (std::string("return ") + condition).c_str()), 0);
    return lua_toboolean(state_, -1) != 0;
  }

  lua_State* state_;
};

TEST_F(PinnedSlotsTest, NumbersAreReadInPlaceAndWrittenBack) {
  const PinnedSlots slots = Pin("t = {1.9, -1.9, 2^52, -2, 2^63, 'text', false, {}, 0/0, 2^70}");
  ASSERT_GE(slots.Capacity(), 10);
  EXPECT_EQ(slots.Number(1), 1.9);
  // Fractions are cut toward zero, and 2^63 gives the bits of a mask, which are those of
  // INT64_MIN. Text, false and a table are no numbers and read as 0, as do NaN and 2^70, which fit
  // no 64 bits.
  const int64_t whole[] = {1, -1, int64_t{1} << 52, -2, INT64_MIN, 0, 0, 0, 0, 0};
  for (int i = 0; i < 10; ++i) EXPECT_EQ(slots.Integer(i + 1), whole[i]) << i + 1;

  slots.Write(1, 0.25);
  slots.Write(6, -3);
  EXPECT_TRUE(Holds("t[1] == 0.25 and t[6] == -3"));
}

TEST_F(PinnedSlotsTest, IndicesOfScriptsReachNothingElse) {
  const PinnedSlots slots = Pin("t = require('table.new')(3, 0) t[3] = 3");
  ASSERT_EQ(slots.Capacity(), 3);
  // The bounds check subtracts 1 as unsigned, so 0 wraps to the largest value and negative indices
  // stay far above the capacity: one comparison covers both ends.
  for (const int64_t outside : {int64_t{0}, int64_t{4}, int64_t{-1}, INT64_MAX, INT64_MIN}) {
    EXPECT_EQ(slots.Number(outside), 0);
    slots.Write(outside, 9);
  }
  EXPECT_TRUE(Holds("t[0] == nil and t[3] == 3 and t[4] == nil"));
  EXPECT_EQ(Pin("t = {x = 1}").Capacity(), 0);
}

TEST_F(PinnedSlotsTest, NoNumberWrittenBecomesAnObject) {
  const PinnedSlots slots = Pin("t = {1, 2}");
  // Both are NaN. Stored as it is, the first would lie above the last pattern that counts as a
  // number, so Write puts the plain NaN in its place.
  slots.Write(1, std::bit_cast<double>(0xFFFF800000000010));
  slots.Write(2, -std::numeric_limits<double>::quiet_NaN());
  EXPECT_TRUE(Holds("type(t[1]) == 'number' and t[1] ~= t[1] and type(t[2]) == 'number'"));
}

TEST(PinnedSlots, ReadsTheWholeNumbersOfRuntimesThatKeepTwoKinds) {
  // The first element is the slot of index 0, which doesn't count. In the others the upper half
  // marks an integer and the lower half holds it, so uint32_t(-7) must come back as -7.
  uint64_t memory[] = {0, 0xFFF9000000000000 | 41, 0xFFF9000000000000 | uint32_t(-7)};
  const PinnedSlots slots(memory, 2);
  EXPECT_EQ(slots.Number(1), 41);
  EXPECT_EQ(slots.Integer(2), -7);
  // Writing stores a double, so the integer mark is gone afterwards.
  slots.Write(1, 5);
  EXPECT_EQ(memory[1], std::bit_cast<uint64_t>(5.0));
}

TEST_F(PinnedSlotsTest, SlotsCarryBitsInANumbersPlace) {
  const PinnedSlots slots = Pin("t = {0, 0} u = {0}");
  // As a double this is a tiny subnormal number. The script's copy must keep it bit by bit, and
  // `~= 0` would fail if it were flushed to zero.
  const uint64_t entity = uint64_t{3} << 32 | 17;
  slots.Write(1, std::bit_cast<double>(entity));
  EXPECT_TRUE(Holds("(function() t[2] = t[1] return t[2] ~= 0 end)()"));
  EXPECT_EQ(slots.Bits(2), entity);
}

}  // namespace
}  // namespace scenix
