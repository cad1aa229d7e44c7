/*
 * Measures two costs of pinned tables, each as a pair of closures to be timed side by side. The
 * first sets parallel jobs on pinned slots against one thread on a vector; the second runs one
 * script with and without a loan made beforehand. What the closures use is captured by them, so it
 * lives as long as they do.
 */
#include <cmath>
#include <lua.hpp>
#include <memory>
#include <vector>

#include "benchmark/compare.h"
#include "engine/frame/jobs.h"
#include "engine/lua/array_loan.h"
#include "engine/lua/pinned_slots.h"

namespace scenix {
namespace {

constexpr int kCount = 1'000'000;

const bench::Row kParallel{
    "a job of 8 workers over 1,000,000 pinned numbers", "one thread over a vector", 0.3, [] {
      Jobs::SetWorkerCount(8);
      auto state = std::shared_ptr<lua_State>(luaL_newstate(), &lua_close);
      // Must come before PinnedSlots::Of, which gives no slots until the layout is known. The
      // table is left on the stack so that it isn't collected.
      CheckTableLayout(state.get());
      lua_createtable(state.get(), kCount, 0);
      const PinnedSlots slots = PinnedSlots::Of(lua_topointer(state.get(), -1));
      for (int i = 1; i <= kCount; ++i) slots.Write(i, i);
      auto numbers = std::make_shared<std::vector<double>>(kCount, 1.0);
      return bench::Pair{[state, slots] {
                           // 1,000,000 / 64 gives batches of 15,625 numbers.
                           Jobs::ScheduleParallel(kCount, kCount / 64, [slots](int begin, int end) {
                             for (int i = begin + 1; i <= end; ++i)
                               slots.Write(i, std::sqrt(slots.Number(i)) + 1);
                           }).Complete();
                         },
                         [numbers] {
                           for (double& number : *numbers) number = std::sqrt(number) + 1;
                           bench::Use(numbers->data());
                         }};
    }};

const bench::Row kWatched{
    "a script makes 10,000 tables beside one lent to jobs", "with none lent", 1.2, [] {
      const auto script = [](bool lends) {
        auto environment = std::make_shared<LuaEnv>();
        const PinnedArray array(environment->Load("return {1, 2, 3}").Call<LuaTable>());
        // The loan is a temporary that ends with this statement. Both sides pin a table, so the
        // loan is all that differs.
        if (lends) ArrayLoan()(array);
        return [environment, array, make = environment->Load("for i = 1, 1e4 do kept = {i} end")] {
          make.Call();
        };
      };
      return bench::Pair{script(true), script(false)};
    }};

}  // namespace
}  // namespace scenix
