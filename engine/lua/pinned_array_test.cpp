/*
 * Tests pinned tables both from scripts, through a registered class that lends its array to jobs,
 * and straight from C++. The scripts check with their own asserts what the jobs wrote, so a failed
 * assert ends the chunk. The later tests are about time: who has to wait when a table grows or is
 * dropped, or when its environment ends.
 */
#include "engine/lua/pinned_array.h"

#include <atomic>
#include <chrono>
#include <memory>
#include <string>
#include <thread>

#include <gtest/gtest.h>

#include "engine/frame/jobs.h"
#include "engine/lua/array_loan.h"
#include "engine/object/register.h"

namespace Sample {

// A system that works on a script's numbers, as scripts see it.
class Doubler {
 public:
  void PinLuaTable(scenix::PinnedArray numbers) { numbers_ = std::move(numbers); }
  void Run(int count) {
    scenix::ArrayLoan lend;
    // Jobs count from 0 and slots from 1, so the range from 0 up to 64 becomes the slots 1 to 64.
    scenix::Jobs::ScheduleParallel(count, 64, [slots = lend(numbers_)](int begin, int end) {
      for (int i = begin + 1; i <= end; ++i) slots.Write(i, slots.Number(i) * 2);
    }).Complete();
  }
  // Nobody waits for this one, and it is slow enough for the script to come first.
  void RunSlowly() {
    // The loan ends with this method while the job still sleeps. The job has just the address and
    // the capacity, so a script that moves the memory must wait for it.
    scenix::ArrayLoan lend;
    scenix::Jobs::Schedule([slots = lend(numbers_)] {
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
      for (int i = 1; i <= slots.Capacity(); ++i) slots.Write(i, slots.Number(i) * 2);
    });
  }
  int64_t Get(int index) const { return numbers_.GetInteger(index); }
  int Capacity() const { return numbers_.Capacity(); }
  const scenix::PinnedArray& GetNumbers() const { return numbers_; }

 private:
  scenix::PinnedArray numbers_;
};

const auto kDoubler = scenix::Register<Doubler>()
                          .Method<&Doubler::PinLuaTable>()
                          .Method<&Doubler::Run>()
                          .Method<&Doubler::RunSlowly>()
                          .Method<&Doubler::Get>()
                          .Method<&Doubler::Capacity>()
                          .Method<&Doubler::GetNumbers>();

}  // namespace Sample

namespace scenix {
namespace {

// Both doublers pin one table, so its numbers are doubled twice: 1 becomes 4 and 1000 becomes
// 4000. The second run counts to 100000, but writes past slot 1000 do nothing and numbers[1001]
// stays nil. After the table has grown, the same pin must show the new capacity and the old
// numbers.
TEST(PinnedArray, JobsWorkOnTheTableOfTheScript) {
  LuaEnv environment;
  environment.Run(R"(
    local doubler, same = CS.Sample.Doubler(), CS.Sample.Doubler()
    local numbers = require "table.new"(1000, 0)
    for i = 1, 1000 do numbers[i] = i end
    doubler:PinLuaTable(numbers)
    same:PinLuaTable(numbers)
    doubler:Run(1000)
    same:Run(100000)                        -- a count too high harms nobody
    assert(numbers[1] == 4 and numbers[1000] == 4000 and numbers[1001] == nil)
    assert(doubler:Capacity() == 1000 and doubler:GetNumbers() == numbers)

    numbers[7] = 7.9
    assert(doubler:Get(7) == 7)
    local ok, problem = pcall(doubler.Get, doubler, 1001)
    assert(not ok and problem:find "no slot 1001 in a pinned array of 1000", problem)

    for i = 1001, 5000 do numbers[i] = 0 end          -- between the frames it may grow
    assert(doubler:Capacity() >= 5000 and doubler:Get(1000) == 4000)

    doubler:PinLuaTable(nil)
    assert(doubler:Capacity() == 0)
    assert(not pcall(doubler.PinLuaTable, doubler, "text"))
  )");
}

// Growing must copy the numbers after the job has doubled them, hence 2 in the first and last
// slot. Then the slots from 101 on are cleared, and the new key makes the runtime shrink the
// array; the second run must have made 4 of slot 1 by then. The last table is held by the doubler
// alone and is let go while its job still sleeps, so Tick and the collection meet a job at work.
TEST(PinnedArray, ATableThatGrowsShrinksOrEndsWaitsForItsJobs) {
  LuaEnv environment;
  environment.Run(R"(
    local COUNT = 100000  -- so much memory goes back to the system at once
    doubler = CS.Sample.Doubler()
    local numbers = require "table.new"(COUNT, 0)
    for i = 1, COUNT do numbers[i] = 1 end
    doubler:PinLuaTable(numbers)

    doubler:RunSlowly()
    for i = COUNT + 1, 4 * COUNT do numbers[i] = 0 end
    assert(numbers[1] == 2 and numbers[COUNT] == 2)

    for i = 101, 4 * COUNT do numbers[i] = nil end
    doubler:RunSlowly()
    numbers.name = "a new key has the table measured anew"
    assert(doubler:Capacity() < COUNT and numbers[1] == 4)

    doubler:PinLuaTable(require "table.new"(COUNT, 0))
    doubler:RunSlowly()
    doubler:PinLuaTable(nil)
  )");
  environment.Tick();
  environment.Run("collectgarbage()");
}

TEST(PinnedArray, KeepsItsTableButNotItsEnvironment) {
  auto environment = std::make_unique<LuaEnv>();
  const PinnedArray array(environment->Load("return {1, 2, 3}").Call<LuaTable>());
  // Only `array` holds the table now. A thousand new tables of the same size would likely take its
  // memory if it had been freed, and slot 3 would no longer read 3.
  environment->Run("collectgarbage() for i = 1, 1000 do local t = {i, i, i} end collectgarbage()");
  environment->Tick();
  EXPECT_TRUE(array.IsValid());
  EXPECT_EQ(array.GetNumber(3), 3);
  environment = nullptr;
  EXPECT_FALSE(array.IsValid());
  EXPECT_EQ(array.Capacity(), 0);
  // Even a loan of an array whose environment has ended gives empty slots, not an old address.
  EXPECT_EQ(ArrayLoan()(array).Capacity(), 0);
}

TEST(PinnedArray, NoScriptOfAnotherThreadMovesItBetweenTheLoanAndTheJob) {
  LuaEnv environment;
  const PinnedArray array(
      environment.Load("t = require 'table.new'(1000, 0) return t").Call<LuaTable>());
  std::atomic<bool> hasGrown = false;
  // Declared outside the block on purpose. Inside, after `lend`, it would be joined before the
  // loan ends, while its script waits for that very loan.
  std::jthread other;
  {
    ArrayLoan lend;
    const PinnedSlots slots = lend(array);
    other = std::jthread([&] {
      environment.Run("for i = 2, 100000 do t[i] = i end");
      hasGrown = true;
    });
    // Gives the other thread plenty of turns to grow the table, which it must not manage while
    // `lend` lives.
    for (int i = 0; i < 10'000; ++i) std::this_thread::yield();
    EXPECT_FALSE(hasGrown);
    // Scheduled before the loan ends, so the growing script passes from waiting for the loan to
    // waiting for the job. The 7 must then survive the move to larger memory.
    Jobs::Schedule([slots] { slots.Write(1, 7); });
  }
  other.join();
  EXPECT_EQ(array.GetNumber(1), 7);
  EXPECT_EQ(array.GetNumber(100000), 100000);
}

}  // namespace
}  // namespace scenix
