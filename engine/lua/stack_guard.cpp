#include "engine/lua/stack_guard.h"

#include <cstdint>
#include <lua.hpp>

#include "engine/base/stack_room.h"
#include "engine/lua/finalizers.h"
#include "engine/lua/function_head.h"
#include "engine/lua/lua_core.h"

namespace scenix {

namespace {

// Below this nothing is called any more.
constexpr size_t kReserve = kSpareStack / 4;

// What would do harm if it didn't run: the inside of a function of ours that was let in, an error's
// handler, which tells of the error on top of it, and what the collector calls to end a value.
bool MayUseReserve(lua_State* state, lua_CFunction function) noexcept {
  if (function == &LuaCore::RunTask || function == &FinalizeCValue) return true;
  if (lua_status(state) == LUA_ERRERR) return true;
  if (lua_gettop(state) != 1 || luaL_getmetafield(state, 1, "__gc") == 0) return false;
  const bool isFinalizer = lua_tocfunction(state, -1) == function;
  lua_pop(state, 1);
  return isFinalizer;
}

[[gnu::noinline]] int CallWithLittleRoom(lua_State* state, lua_CFunction function) {
  if (HasStackRoom(kSpareStack) || (HasStackRoom(kReserve) && MayUseReserve(state, function))) {
    return function(state);
  }
  return luaL_error(state, "stack overflow in calls between functions of C and scripts");
}

// The runtime calls all functions of C through this one.
int CallGuarded(lua_State* state, lua_CFunction function) {
  return IsStackRoomy() ? function(state) : CallWithLittleRoom(state, function);
}

// The runtime resumes coroutines without a function of C. A chain of them is held to a length that
// takes little stack, and over which an error's text, which grows with each, comes back in no time.
constexpr char kCoroutines[] = R"lua(
  local create, resume, type, error = coroutine.create, coroutine.resume, type, error
  local status = coroutine.status
  local depth, chain = 0, setmetatable({}, {__mode = "v"})

  -- A debugger's hook may have raised an error in here before the depth was taken back. So when it
  -- is too great, those that are still in the middle of resuming another are counted anew.
  local function IsTooDeep()
    local count, counted = 0, {}
    for i = 1, depth do
      local routine = chain[i]
      local state = routine and not counted[routine] and status(routine)
      if state == "normal" or state == "running" then
        count = count + 1
        chain[count], counted[routine] = routine, true
      end
    end
    depth = count
    return depth == 1000
  end

  local function Leave(...)
    depth = depth - 1
    return ...
  end
  function coroutine.resume(routine, ...)
    if type(routine) ~= "thread" then return resume(routine) end
    if depth == 1000 and IsTooDeep() then
      error("stack overflow in coroutines that resume each other", 2)
    end
    depth = depth + 1
    chain[depth] = routine
    return Leave(resume(routine, ...))
  end

  local Resume = coroutine.resume
  local function Results(isGood, ...)
    if isGood then return ... end
    error((...), 2)
  end
  function coroutine.wrap(body)
    local routine = create(body)
    return function(...) return Results(Resume(routine, ...)) end
  end
)lua";

// How the runtime calls the topmost value, a function of C. Its own functions share one instruction
// for that, and all others another one.
uint32_t& CallOf(lua_State* state, int codeWord) noexcept {
  return *static_cast<uint32_t*>(HeadOfFunction(state)[codeWord - 1]);
}

}  // namespace

void GuardStack(lua_State* state) {
  const int codeWord = FindCodeWord(state);
  lua_getglobal(state, "print");
  uint32_t& ofLibrary = CallOf(state, codeWord);
  lua_pushcfunction(state, &luaopen_base);
  uint32_t& ofOthers = CallOf(state, codeWord);
  const uint32_t before = ofOthers;
  if (&ofLibrary == &ofOthers || ofLibrary != before) {
    luaL_error(state, "this script runtime calls functions in a way that is not known");
  }
  lua_pushlightuserdata(state, reinterpret_cast<void*>(&CallGuarded));
  if (luaJIT_setmode(state, -1, LUAJIT_MODE_WRAPCFUNC | LUAJIT_MODE_ON) == 0 ||
      ofOthers == before) {
    luaL_error(state, "this script runtime can't guard the stack");
  }
  ofLibrary = ofOthers;
  lua_pop(state, 3);
  if (luaL_loadbuffer(state, kCoroutines, sizeof(kCoroutines) - 1, "=Coroutines") != 0) {
    lua_error(state);
  }
  lua_call(state, 0, 0);
}

}  // namespace scenix
