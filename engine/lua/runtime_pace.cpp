#include "engine/lua/runtime_pace.h"

#include <algorithm>
#include <ctime>
#include <lua.hpp>
#include <utility>

namespace scenix {

namespace {

// jit.attach would tell when the compiler drops everything. But where a stack ends, the compiler
// can't call a listener, and reports that failure to it, for ever. So a mark is compiled, and
// looked at once a frame: its first instruction is another one until everything is dropped.
constexpr char kCompilerChunk[] = R"lua(
  local start, Instruction = jit.opt.start, require "jit.util".funcbc
  local most, runs = 30000, 1000
  local threshold = "hotloop=" .. runs

  local function Mark() end
  local plain, isMarked = Instruction(Mark, 0), false

  local function BeginCounting()
    if runs < most and Instruction(Mark, 0) == plain then
      if isMarked then
        runs = math.min(runs * 4, most)
        threshold = "hotloop=" .. runs
      end
      start("hotloop=1")
      Mark() Mark() Mark() Mark()
      isMarked = Instruction(Mark, 0) ~= plain
    end
    start(threshold)
  end

  start("maxtrace=4000", "maxmcode=8192")
  BeginCounting()
  return BeginCounting
)lua";

// A round lasts until scripts have made this much garbage for each byte that is in use. The heap
// then grows as far as the runtime's own pace lets it.
constexpr double kGarbageInRound = 0.5;

// Beyond this many times what is in use, the runtime's own pace takes over.
constexpr double kMostGrowth = 2.5;

// A guess, until the first round is through.
constexpr double kSecondsForKilobyte = 2e-6;

double Kilobytes(lua_State* state) noexcept {
  return lua_gc(state, LUA_GCCOUNT, 0) + lua_gc(state, LUA_GCCOUNTB, 0) / 1024.0;
}

// Of this thread's own time: when others have the processor, nothing is collected.
double Now() noexcept {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

// True when that was the end of a round.
bool CollectALittle(lua_State* state) {
  constexpr int kStepsForALook = 16;  // at the clock, which takes as long as some of them
  for (int i = 0; i < kStepsForALook; ++i) {
    if (lua_gc(state, LUA_GCSTEP, 0) != 0) return true;
  }
  return false;
}

}  // namespace

void RuntimePace::Open(lua_State* state) {
  if (luaL_loadbuffer(state, kCompilerChunk, sizeof(kCompilerChunk) - 1, "=Compiler") != 0) {
    lua_error(state);
  }
  lua_call(state, 0, 1);
  beginCounting_ = luaL_ref(state, LUA_REGISTRYINDEX);
}

void RuntimePace::Step(lua_State* state) {
  lua_rawgeti(state, LUA_REGISTRYINDEX, beginCounting_);
  lua_call(state, 0, 0);
  if (lua_gc(state, LUA_GCISRUNNING, 0) != 0) Collect(state);
}

void RuntimePace::Collect(lua_State* state) {
  const double total = Kilobytes(state);
  if (live_ == 0) {
    live_ = total_ = total;
    roundTime_ = total * kSecondsForKilobyte;
  }
  owed_ += roundTime_ * std::max(0.0, total - total_) / (live_ * kGarbageInRound);
  const double begin = Now();
  double now = begin;
  double roundBegin = begin;
  while (now - begin < owed_) {
    const bool isThrough = CollectALittle(state);
    now = Now();
    if (!isThrough) continue;
    const double roundTime = std::exchange(spent_, 0) + now - roundBegin;
    if (std::exchange(isOurs_, true)) roundTime_ = roundTime;
    roundBegin = now;
    live_ = Kilobytes(state);
  }
  spent_ += now - roundBegin;
  owed_ -= now - begin;
  total_ = Kilobytes(state);
  const bool hasOutgrown = total_ > live_ * kMostGrowth;
  if (hasOutgrown && std::exchange(isOurs_, false)) roundTime_ *= 2;  // it was too little
  lua_gc(state, LUA_GCRESTART, hasOutgrown ? 0 : -1);  // at once, or when the heap has doubled
}

}  // namespace scenix
