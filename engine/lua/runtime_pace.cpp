#include "engine/lua/runtime_pace.h"

#include <algorithm>
#include <chrono>
#include <lua.hpp>
#include <utility>

namespace scenix {

namespace {

constexpr char kCompilerChunk[] = R"lua(
  local start = jit.opt.start
  local most, runs = 30000, 1000
  local threshold
  local function BeginCounting() start(threshold) end
  local function SetThreshold()
    threshold = "hotloop=" .. runs
    BeginCounting()
  end

  start("maxtrace=4000", "maxmcode=8192")
  SetThreshold()
  jit.attach(function(event)
    if event ~= "flush" or runs == most then return end
    runs = math.min(runs * 4, most)
    SetThreshold()
  end, "trace")
  return BeginCounting
)lua";

// A round lasts until scripts have made this much garbage for each byte that is in use. The heap
// then grows as far as the runtime's own pace lets it.
constexpr double kGarbageInRound = 0.6;

// A guess, until the first round is through.
constexpr double kSecondsForKilobyte = 2e-6;

double Kilobytes(lua_State* state) noexcept {
  return lua_gc(state, LUA_GCCOUNT, 0) + lua_gc(state, LUA_GCCOUNTB, 0) / 1024.0;
}

double Now() noexcept {
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  return std::chrono::duration<double>(now).count();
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
    const bool isThrough = lua_gc(state, LUA_GCSTEP, 0) != 0;
    now = Now();
    if (!isThrough) continue;
    roundTime_ = std::exchange(spent_, 0) + now - roundBegin;
    roundBegin = now;
    live_ = Kilobytes(state);
  }
  spent_ += now - roundBegin;
  owed_ -= now - begin;
  total_ = Kilobytes(state);
  lua_gc(state, LUA_GCRESTART, -1);  // by itself only when the heap has doubled
}

}  // namespace scenix
