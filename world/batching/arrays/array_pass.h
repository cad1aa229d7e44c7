#pragma once

#include <algorithm>
#include <cstdint>

#include "engine/frame/jobs.h"
#include "engine/lua/array_loan.h"

namespace Entities {

// A frame's work on the arrays of scripts, whichever world has it scheduled. Each frame a function
// of the scripts fills the parameters; then jobs work on the arrays where they lie. Counts and
// indices that scripts give are cut to the arrays. Main thread.
//
// The jobs use the pass's memory and the tables that it holds, so a pass waits for them before it
// schedules again, lets go of a table, or ends.
class ArrayPass {
 protected:
  using PinnedArray = scenix::PinnedArray;
  using LuaFunction = scenix::LuaFunction;

 public:
  ArrayPass(const ArrayPass&) = delete;

  // The last of the frame's jobs: scripts may read the queues once it is complete.
  const scenix::JobHandle& GetLastJob() const noexcept { return lastJob_; }

 protected:
  ArrayPass() = default;
  virtual ~ArrayPass() = default;  // so that slots can tell the derived class

  // Calls the scripts' function, which may pin other arrays, or none.
  static void Fill(scenix::LuaFunction function) { function.Call(); }

  static int ToInt(int64_t number) noexcept {
    return static_cast<int>(std::clamp<int64_t>(number, INT32_MIN, INT32_MAX));
  }

  scenix::JobHandle lastJob_;
};

}  // namespace Entities
