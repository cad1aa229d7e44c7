#include "engine/lua/foreign_value.h"

#include <cstring>
#include <exception>
#include <lua.hpp>
#include <new>
#include <string>

#include "engine/base/error.h"
#include "engine/lua/known_value.h"
#include "engine/lua/lua_call.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/lua_function.h"
#include "engine/lua/lua_value.h"

namespace scenix {

namespace {

const char kForeignMark = 0;

ForeignValue* StandInAt(lua_State* state, int index) noexcept {
  auto* value = static_cast<ForeignValue*>(lua_touserdata(state, index));
  // The size is compared before mark is read, so that smaller userdata, or the bare address of a
  // light one, is not read as a ForeignValue. One that has given up its hold counts as none.
  const bool isOurs = value != nullptr && lua_objlen(state, index) == sizeof(ForeignValue) &&
                      value->mark == &kForeignMark && value->held != nullptr;
  return isOurs ? value : nullptr;
}

// What is done at home, with the value at index 1 and the arguments behind it. These may raise.

int IndexAtHome(lua_State* state) {
  LuaCore::LetCollect(state);
  lua_settop(state, 2);
  lua_gettable(state, 1);
  return 1;
}

int AssignAtHome(lua_State* state) {
  LuaCore::LetCollect(state);
  lua_settop(state, 3);
  lua_settable(state, 1);
  return 0;
}

int CallAtHome(lua_State* state) {
  LuaCore::LetCollect(state);
  // With the value and two arguments the top is 3, and 2 are passed. The call replaces them all,
  // so the new top is the number of results.
  lua_call(state, lua_gettop(state) - 1, LUA_MULTRET);
  return lua_gettop(state);
}

int MeasureAtHome(lua_State* state) {
  LuaCore::LetCollect(state);
  if (lua_istable(state, 1)) return lua_pushinteger(state, lua_objlen(state, 1)), 1;
  if (luaL_callmeta(state, 1, "__len") == 0) luaL_typerror(state, 1, "table");
  return 1;
}

// The environment's own function of this name, with all that it gives.
template <const char* Name>
int CallGlobalAtHome(lua_State* state) {
  // Extra arguments are dropped. With the function moved below the value, CallAtHome calls it with
  // the value as its one argument.
  lua_settop(state, 1);
  lua_getglobal(state, Name);
  lua_insert(state, 1);
  return CallAtHome(state);
}
constexpr char kPairsName[] = "pairs";
constexpr char kIpairsName[] = "ipairs";
constexpr char kTostringName[] = "tostring";

// The first argument names a function of the table library, next or unpack.
int CallLibraryAtHome(lua_State* state) {
  // The stack goes from value, name, arguments to function, value, arguments. "insert" is found in
  // the table library; "next" is not, so the global of that name is taken.
  lua_getglobal(state, "table");
  lua_pushvalue(state, 2);
  lua_gettable(state, -2);
  lua_remove(state, -2);
  if (lua_isnil(state, -1)) {
    lua_pop(state, 1);
    lua_getglobal(state, luaL_checkstring(state, 2));
  }
  lua_remove(state, 2);
  lua_insert(state, 1);
  return CallAtHome(state);
}

// Does `work` at the home of the value at `index`, with the arguments from `first` on.
int SendHome(lua_State* state, int index, int first, lua_CFunction work) {
  const ForeignValue* value = StandInAt(state, index);
  if (value == nullptr) ThrowMisfit(state, index, "a value of another script environment");
  const std::shared_ptr<LuaHeld> held = value->held;
  ValueList arguments;
  for (int i = first; i <= lua_gettop(state); ++i) arguments.push_back(ReadValue(state, i));
  const ValueList results = RunOnHeld(*held, arguments, work);
  return Protect(state, 0, [&](lua_State* inner) {
    for (const Value& result : results) PushValue(inner, result);
    return lua_gettop(inner);
  });
}

template <lua_CFunction Work>
int UseStandIn(lua_State* state) {
  return SendHome(state, 1, 2, Work);
}

int CallForeignFunction(lua_State* state) {
  return SendHome(state, lua_upvalueindex(1), 1, &CallAtHome);
}

int EndStandIn(lua_State* state) {
  // The collector frees the memory without running a destructor, so the hold has to be given up
  // here.
  if (ForeignValue* value = StandInAt(state, 1)) value->held = nullptr;
  return 0;
}

// Its first item is the weak table of what stands in for which value.
void PushStandInMetatable(lua_State* state) {
  if (luaL_newmetatable(state, "scenix.ForeignValue") == 0) return;
  const luaL_Reg functions[] = {
      {"__index", &Enter<&UseStandIn<&IndexAtHome>>},
      {"__newindex", &Enter<&UseStandIn<&AssignAtHome>>},
      {"__call", &Enter<&UseStandIn<&CallAtHome>>},
      {"__len", &Enter<&UseStandIn<&MeasureAtHome>>},
      {"__pairs", &Enter<&UseStandIn<&CallGlobalAtHome<kPairsName>>>},
      {"__ipairs", &Enter<&UseStandIn<&CallGlobalAtHome<kIpairsName>>>},
      {"__tostring", &Enter<&UseStandIn<&CallGlobalAtHome<kTostringName>>>},
      {"__library", &Enter<&UseStandIn<&CallLibraryAtHome>>},
      {"__gc", &EndStandIn},
      {nullptr, nullptr}};
  luaL_register(state, nullptr, functions);
  lua_newtable(state);
  lua_createtable(state, 0, 1);
  lua_pushstring(state, "v");
  lua_setfield(state, -2, "__mode");
  lua_setmetatable(state, -2);
  lua_rawseti(state, -2, 1);
}

// What a value is at home. It owns nothing.
struct Look {
  enum { Failure, Plain, Vector, StandIn } way = Failure;
  int kind = LUA_TNONE;
  CValues::Type type = CValues::Other;
  alignas(8) char bytes[16];
};

// Leaves the value in `box`, or the text of the failure.
Look LookAtHome(const LuaHeld& held, Value& box) noexcept try {
  const LuaEntry entry(held.Core());
  lua_State* state = entry.State();
  lua_rawgeti(state, LUA_REGISTRYINDEX, held.Reference());
  const int top = lua_gettop(state);
  Look look{Look::Vector, lua_type(state, top), held.Core().GetCValues().TypeAt(state, top), {}};
  if (look.type != CValues::Other) {
    // A vector's memory belongs to its own runtime, so the bytes are carried out and Push makes a
    // new one from them.
    std::memcpy(look.bytes, lua_topointer(state, top), CValues::SizeOf(look.type));
    return look;
  }
  box = ReadValue(state, top);
  // Getting this very hold back means that reading found no other form in which the value could
  // cross.
  look.way = LuaHeld::In(box).get() == &held ? Look::StandIn : Look::Plain;
  return look;
} catch (const std::exception& error) {
  box = error.what();
  return {};
}

}  // namespace

void ForeignValue::Push(lua_State* state, const LuaHeld& value) {
  const int result = lua_gettop(state) + 1;
  const int metatable = result;
  const int known = result + 1;
  PushStandInMetatable(state);
  lua_rawgeti(state, metatable, 1);
  if (!PushKnownValue(state, known, &value) || At(state, -1) == nullptr) {
    // The box is on the script stack and not in this frame, because calls further down may raise.
    Value& box = PushValueBox(state);
    const Look look = LookAtHome(value, box);
    if (look.way == Look::Vector) {
      LuaCore::Current().GetCValues().Push(state, look.type, look.bytes);
    } else if (look.way == Look::StandIn) {
      void* memory = lua_newuserdata(state, sizeof(ForeignValue));
      new (memory) ForeignValue{&kForeignMark, look.kind, LuaHeld::In(box)};
      lua_pushvalue(state, metatable);
      lua_setmetatable(state, -2);
      if (look.kind == LUA_TFUNCTION) lua_pushcclosure(state, &Enter<&CallForeignFunction>, 1);
      KeepKnownValue(state, known, &value);
    } else {
      PushValue(state, box);
      if (look.way == Look::Failure) lua_error(state);
    }
  }
  // Whatever a path left on the stack, its topmost value is the result. It takes the metatable's
  // slot, and all above that is dropped.
  lua_replace(state, result);
  lua_settop(state, result);
}

const ForeignValue* ForeignValue::At(lua_State* state, int index) noexcept {
  if (lua_tocfunction(state, index) != &Enter<&CallForeignFunction>) return StandInAt(state, index);
  // The pointer stays good after the pop, since the closure still holds its upvalue.
  lua_getupvalue(state, index, 1);
  const ForeignValue* value = StandInAt(state, -1);
  lua_pop(state, 1);
  return value;
}

}  // namespace scenix
