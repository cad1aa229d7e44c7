#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "engine/object/type_info.h"
#include "engine/object/value.h"

struct lua_State;

namespace scenix {

class LuaHeld;

// Values across the border between C++ and scripts, by their declared type. What they become is
// written in lua_env.h. See lua_core.h for who may call what: the functions that push may raise,
// those that read throw Error instead.

void PushValue(lua_State* state, const TypeInfo& type, const void* value);
void PushValue(lua_State* state, const Value& value);
// A value that C++ holds of these or other scripts (foreign_value.h); null is nil.
void PushHeld(lua_State* state, const LuaHeld* value);
// Pushes the value when that makes nothing new and so can't raise. Else it is false and pushes
// something that doesn't matter.
bool PushAtOnce(lua_State* state, const TypeInfo& type, const void* value) noexcept;

// Text where it lies in the script. A number becomes its text, as everywhere in scripts.
std::string_view TextAt(lua_State* state, int index);
[[noreturn]] void ThrowMisfit(lua_State* state, int index, const std::string& wanted);

// Makes the value in raw memory.
void ReadValue(lua_State* state, int index, const TypeInfo& type, void* memory);
Value ReadValue(lua_State* state, int index);
void ReadNumber(lua_State* state, int index, const TypeInfo& type, void* memory);

// The value as C++ holds it; for what stands in for another environment's, that one.
std::shared_ptr<LuaHeld> HoldAtHome(lua_State* state, int index);
// Whether a table has no metatable, and no keys but 1, 2, 3 and so on.
bool IsPlainList(lua_State* state, int index) noexcept;

// Enters the value's environment and gives the results of `work`, which may raise. It finds the
// value at index 1 and the arguments behind it. Throws LuaError.
ValueList RunOnHeld(const LuaHeld& held, std::span<const Value> arguments, int (*work)(lua_State*));

// How well an argument fits a parameter, to choose between overloads; 0: not at all.
int Fit(lua_State* state, int index, const TypeInfo& type) noexcept;

// The results of a script's function, from `first` on, counted from the top: what it returns, then
// its out parameters. Where it gave nothing they are 0, false or none.
void ReadResults(lua_State* state, int first, const FunctionType& type, void* const* slots,
                 void* result);

}  // namespace scenix
