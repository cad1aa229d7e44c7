#include "engine/lua/table_library.h"

#include <atomic>
#include <iterator>
#include <lua.hpp>

#include "engine/lua/foreign_value.h"
#include "engine/lua/view.h"

namespace scenix {

namespace {

enum LibraryFunction { kLibraryNext, kLibraryUnpack, kLibraryInsert, kLibraryConcat, kLibrarySort };
constexpr const char* kLibraryNames[] = {"next", "unpack", "insert", "concat", "sort"};
constexpr char kLibraryKey[] = "scenix.Library";

// The same in every runtime of the process.
std::atomic<lua_CFunction> plainLibrary[std::size(kLibraryNames)];

[[gnu::noinline]] int CallForUserdata(lua_State* state, LibraryFunction function) {
  if (ContainerTypeAt(state, 1) == nullptr && ForeignValue::At(state, 1) == nullptr) {
    return plainLibrary[function].load()(state);
  }
  // A compiler that is recording this call counts on an error, which would end the recording. A
  // change of hooks ends it too.
  lua_sethook(state, lua_gethook(state), lua_gethookmask(state), lua_gethookcount(state));
  lua_getfield(state, LUA_REGISTRYINDEX, kLibraryKey);
  lua_getfield(state, -1, kLibraryNames[function]);
  lua_insert(state, 1);
  lua_pop(state, 1);
  lua_call(state, lua_gettop(state) - 1, LUA_MULTRET);
  // The code behind next only helps the interpreter out: 0 has it try again with what is on the
  // stack now.
  return function == kLibraryNext ? 0 : lua_gettop(state);
}

template <LibraryFunction Function>
int CallForAny(lua_State* state) {
  if (lua_type(state, 1) == LUA_TUSERDATA) [[unlikely]]
    return CallForUserdata(state, Function);
  return plainLibrary[Function].load(std::memory_order_relaxed)(state);
}

// The head of the topmost value, a function, as words.
lua_CFunction* HeadOfFunction(lua_State* state) noexcept {
  return static_cast<lua_CFunction*>(const_cast<void*>(lua_topointer(state, -1)));
}

// Which word of a C function's head holds its code; -1 when none does.
int FindCodeWord(lua_State* state) {
  constexpr int kWords = 6;
  lua_getglobal(state, "unpack");
  int word = kWords - 1;
  const lua_CFunction code = lua_tocfunction(state, -1);
  while (word >= 0 && (code == nullptr || HeadOfFunction(state)[word] != code)) --word;
  lua_pop(state, 1);
  return word;
}

}  // namespace

void ExtendTableLibrary(lua_State* state) {
  static constexpr lua_CFunction kOurs[] = {&CallForAny<kLibraryNext>, &CallForAny<kLibraryUnpack>,
                                            &CallForAny<kLibraryInsert>,
                                            &CallForAny<kLibraryConcat>, &CallForAny<kLibrarySort>};
  lua_setfield(state, LUA_REGISTRYINDEX, kLibraryKey);
  const int word = FindCodeWord(state);
  for (size_t i = 0; i < std::size(kOurs); ++i) {
    lua_getglobal(state, i < kLibraryInsert ? "_G" : "table");
    lua_getfield(state, -1, kLibraryNames[i]);
    if (word < 0 || lua_iscfunction(state, -1) == 0) {
      luaL_error(state, "this script runtime keeps %s in a way that is not known",
                 kLibraryNames[i]);
    }
    plainLibrary[i] = HeadOfFunction(state)[word];
    HeadOfFunction(state)[word] = kOurs[i];
    lua_pop(state, 2);
  }
}

}  // namespace scenix
