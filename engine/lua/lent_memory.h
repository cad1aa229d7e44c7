#pragma once

struct lua_State;

namespace scenix {

// Keeps a script runtime from moving or freeing memory that jobs work on: its allocator completes
// all jobs before it touches a block that was lent. A runtime that has lent nothing pays nothing.
// Call these while no other thread is in the runtime.
class LentMemory {
 public:
  // For the jobs that are scheduled before the runtime's next step.
  static void Add(lua_State* state, const void* block);
  // Completes all jobs, and gives the runtime its own allocator back, which it needs for closing.
  static void TakeBack(lua_State* state);
};

}  // namespace scenix
