// What views cost, and that plain tables don't pay for them.
#include <functional>
#include <lua.hpp>
#include <memory>
#include <string>

#include "benchmark/compare.h"
#include "engine/lua/lua_env.h"
#include "engine/object/register.h"

namespace scenix::bench {

namespace {

// Sets up closures to be compared in pairs: the first row reads one map entry at two sizes, the
// others run the same script text in an engine environment and in a bare LuaJIT state. Containers
// are filled and scripts compiled before a closure is returned, so a call costs only the script's
// own work. Each closure also holds the owner of its Lua state, which keeps that state open.
struct Catalog {
  OrderedMap<std::string, int> sizes;
};

const auto kCatalog = Register<Catalog>("Bench.Catalog").Field<&Catalog::sizes>();

std::function<void()> ReadOneOf(int entries) {
  auto env = std::make_shared<LuaEnv>();
  auto catalog = std::make_shared<Catalog>();
  // `entries` must be at least 18, as the script asserts on bundle17; the map of 20 has bundle0 to
  // bundle19.
  for (int i = 0; i < entries; ++i) catalog->sizes.Set("bundle" + std::to_string(i), i);
  env->GetGlobals().Set("catalog", catalog);
  auto read = env->Load("for i = 1, 2000 do assert(catalog.sizes.bundle17 == 17) end").To<void()>();
  return [env, read = std::move(read)] { read(); };
}

const Row kMapEntry{"an entry of a map field of 20,000 read by a script", "of one of 20", 1.5, [] {
                      return Pair{ReadOneOf(20'000), ReadOneOf(20)};
                    }};

// `work` is the body of a function; it has a list and a map of 100 items each.
std::function<void()> InRuntime(lua_State* state, std::shared_ptr<void> owner,
                                const std::string& work) {
  // Fractional keys such as 1.5 keep the entries of `map` out of the table's array part, so that
  // `next` has to walk its hash part.
  const std::string script = R"(
    local list, map = {}, {}
    for i = 1, 100 do list[i], map[i + 0.5] = i, i end
    return function() )" + work +
                             " end";
  if (luaL_dostring(state, script.c_str()) != 0) throw Error(lua_tostring(state, -1));
  const int function = luaL_ref(state, LUA_REGISTRYINDEX);
  return [state, owner, function] {
    lua_rawgeti(state, LUA_REGISTRYINDEX, function);
    lua_call(state, 0, 0);
  };
}

Row PlainTableRow(const std::string& what, const std::string& work) {
  return {what + " on a plain table", "a bare LuaJIT's", 1.1, [work] {
            const auto env = std::make_shared<LuaEnv>();
            const std::shared_ptr<lua_State> bare(luaL_newstate(), &lua_close);
            luaL_openlibs(bare.get());
            return Pair{InRuntime(env->GetState(), env, work), InRuntime(bare.get(), bare, work)};
          }};
}

// Each piece leaves `list` and `map` as it found them, so that repeated calls do equal work: item
// 101 is set and at once removed again.
const Row kPlainTables[] = {
    PlainTableRow("table.insert",
                  "for i = 1, 200 do local t = {} for k = 1, 100 do table.insert(t, k) end end"),
    PlainTableRow("table.remove", "for i = 1, 20000 do list[101] = i table.remove(list) end"),
    PlainTableRow("next", R"(
      local sum = 0
      for i = 1, 200 do for _, item in next, map do sum = sum + item + next(list) end end
      return sum)"),
    PlainTableRow("unpack", R"(
      local sum = 0
      for i = 1, 20000 do local a, b = unpack(list, 1, 4) sum = sum + a + b end
      return sum)")};

}  // namespace

}  // namespace scenix::bench
