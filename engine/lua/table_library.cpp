#include "engine/lua/table_library.h"

#include <atomic>
#include <iterator>
#include <lua.hpp>

#include "engine/lua/foreign_value.h"
#include "engine/lua/function_head.h"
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
  // A compiler that is recording this call counts on an error, which would end the recording. The
  // report of a failed system call ends it too.
  lua_pop(state, luaL_fileresult(state, 0, nullptr));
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
    if (lua_iscfunction(state, -1) == 0) {
      luaL_error(state, "this script runtime has no %s of the kind that is known",
                 kLibraryNames[i]);
    }
    void*& code = HeadOfFunction(state)[word];
    plainLibrary[i] = reinterpret_cast<lua_CFunction>(code);
    code = reinterpret_cast<void*>(kOurs[i]);
    lua_pop(state, 2);
  }
}

}  // namespace scenix
