#include "engine/lua/collector.h"

#include <lua.hpp>

namespace scenix {

void Collector::Open(lua_State* state) {
  constexpr int kAccountWord = 2;  // of the head of every stack
  account_ = reinterpret_cast<Account**>(state)[kAccountWord];
  const auto used = [&] {
    return static_cast<size_t>(lua_gc(state, LUA_GCCOUNT, 0)) * 1024 +
           static_cast<size_t>(lua_gc(state, LUA_GCCOUNTB, 0));
  };
  bool isKnown = account_->used == used();
  lua_gc(state, LUA_GCSTOP, 0);
  isKnown &= account_->limit > account_->used && account_->limit != kNever;
  lua_gc(state, LUA_GCRESTART, 0);
  isKnown &= account_->limit == account_->used;
  lua_gc(state, LUA_GCRESTART, -1);  // at its usual pace
  if (!isKnown)
    luaL_error(state, "this script runtime counts its memory in a way that is not known");
}

// The runtime's own step, as for all that was made in the rest.
void Collector::Collect(lua_State* state) {
  lua_gc(state, LUA_GCSTEP, static_cast<int>((account_->used - account_->limit) / 1024));
}

}  // namespace scenix
