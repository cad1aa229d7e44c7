// Calls between scripts and C++, against the C interface used by hand.
#include <lua.hpp>
#include <memory>

#include "benchmark/compare.h"
#include "engine/lua/lua_env.h"
#include "engine/object/register.h"

namespace scenix::bench {

namespace {

constexpr int kCalls = 20'000;

class Scale {
 public:
  double Weigh(double a, double b) { return offset_ + a * b; }

 private:
  double offset_ = 1;
};

const auto kScale = Register<Scale>("Bench.Scale").Method<&Scale::Weigh>();

// Puts the count in front of the script as a local, so the loop doesn't look up a global for its
// bound. The returned function holds the environment too, which keeps the runtime there for as
// long as the loop can be called.
std::function<void()> Loop(const std::shared_ptr<LuaEnv>& env, std::string_view script) {
  auto loop = env->Load("local count = " + std::to_string(kCalls) + "\n" + std::string(script))
                  .To<void()>();
  return [env, loop = std::move(loop)] { loop(); };
}

// The same method as a careful hand would bind it: the kind of the object and of the arguments is
// checked.
int WeighByHand(lua_State* state) {
  auto* scale = *static_cast<Scale**>(luaL_checkudata(state, 1, "Scale"));
  lua_pushnumber(state, scale->Weigh(luaL_checknumber(state, 2), luaL_checknumber(state, 3)));
  return 1;
}

// Gives the userdata a metatable whose __index is a table with Weigh. The userdata holds only a
// pointer and has no finalizer, so the scale must outlive the calls from scripts.
void OpenByHand(lua_State* state, Scale* scale) {
  luaL_newmetatable(state, "Scale");
  lua_newtable(state);
  lua_pushcfunction(state, &WeighByHand);
  lua_setfield(state, -2, "Weigh");
  lua_setfield(state, -2, "__index");
  *static_cast<Scale**>(lua_newuserdata(state, sizeof(scale))) = scale;
  // lua_setmetatable takes the metatable from the top, so the userdata goes beneath it.
  lua_insert(state, -2);
  lua_setmetatable(state, -2);
  lua_setglobal(state, "byHand");
}

const Row kMethod{
    "a method of a class called from a script", "a hand-written C function", 1.25, [] {
      auto env = std::make_shared<LuaEnv>();
      auto scale = std::make_shared<Scale>();
      OpenByHand(env->GetState(), scale.get());
      env->GetGlobals().Set("scale", scale);
      // Both scripts copy their global into a local first, so that its lookup isn't part of each
      // pass.
      return Pair{Loop(env, "local scale = scale for i = 1, count do scale:Weigh(i, 2) end"),
                  Loop(env, "local byHand = byHand for i = 1, count do byHand:Weigh(i, 2) end")};
    }};

const Row kDelegate{
    "a script function called through a delegate", "a raw protected call", 1.25, [] {
      auto env = std::make_shared<LuaEnv>();
      env->Run("function Update(seconds) return seconds end");
      auto update = env->GetGlobals().Get<LuaFunction>("Update")->To<double(double)>();
      lua_State* state = env->GetState();
      lua_getglobal(state, "debug");
      lua_getfield(state, -1, "traceback");
      const int traceback = luaL_ref(state, LUA_REGISTRYINDEX);
      lua_getglobal(state, "Update");
      const int function = luaL_ref(state, LUA_REGISTRYINDEX);
      // Takes off the debug table; luaL_ref has already taken the two functions.
      lua_pop(state, 1);
      return Pair{[env, update = std::move(update)] {
                    for (int i = 0; i < kCalls; ++i) Use(update(i));
                  },
                  [=] {
                    for (int i = 0; i < kCalls; ++i) {
                      lua_rawgeti(state, LUA_REGISTRYINDEX, traceback);
                      lua_rawgeti(state, LUA_REGISTRYINDEX, function);
                      lua_pushnumber(state, i);
                      // With the function and one argument on top, -3 is the traceback. The call
                      // replaces those two with one result or error text, so popping two values
                      // afterwards clears the stack for the next pass.
                      lua_pcall(state, 1, 1, -3);
                      Use(lua_tonumber(state, -1));
                      lua_pop(state, 2);
                    }
                  }};
    }};

const Figure kAllocations{"allocations for a call through such a delegate", "", 0, [] {
                            LuaEnv env;
                            env.Run("function Update(seconds) end");
                            const auto update =
                                env.GetGlobals().Get<LuaFunction>("Update")->To<void(double)>();
                            // Runs before the count is taken, so that what only a first call
                            // allocates is left out. The figure is an average: 500 allocations in
                            // the 1000 calls would give 0.5.
                            update(0);
                            const uint64_t before = Allocations();
                            for (int i = 0; i < 1000; ++i) update(i);
                            return static_cast<double>(Allocations() - before) / 1000;
                          }};

}  // namespace

}  // namespace scenix::bench
