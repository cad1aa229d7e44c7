#pragma once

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
// A value that C++ holds of these scripts; null is nil. Raises for one of other scripts.
void PushHeld(lua_State* state, const LuaHeld* value);
// Pushes the value when that makes nothing new and so can't raise. Else it is false and pushes
// something that doesn't matter.
bool PushAtOnce(lua_State* state, const TypeInfo& type, const void* value) noexcept;

// Makes the value in raw memory.
void ReadValue(lua_State* state, int index, const TypeInfo& type, void* memory);
Value ReadValue(lua_State* state, int index);
void ReadNumber(lua_State* state, int index, const TypeInfo& type, void* memory);

// How well an argument fits a parameter, to choose between overloads; 0: not at all.
int Fit(lua_State* state, int index, const TypeInfo& type) noexcept;

// The results of a script's function, from `first` on, counted from the top: what it returns, then
// its out parameters.
void ReadResults(lua_State* state, int first, const FunctionType& type, void* const* slots,
                 void* result);

// What scripts hold of an object of C++. A plain object that nobody shares is lent to them for one
// call (LentObject); afterwards it is absent.
struct ScriptObject {
  static const char kMark;  // its address tells our objects from those of other libraries
  static const ScriptObject* At(lua_State* state, int index) noexcept;

  const void* mark;
  const Class* type;
  int32_t id = 0;  // of an engine object
  bool isLent = false;
  std::shared_ptr<void> shared;  // the plain one

  bool IsAbsent() const noexcept { return id == 0 && shared == nullptr; }
};

// Pushes the plain object at an address if scripts know it, and nothing when they don't.
bool PushKnown(lua_State* state, const Class& type, const void* address) noexcept;
// The next object at the address will be another one to the scripts.
void Forget(lua_State* state, const Class& type, const void* address) noexcept;

// The object as the members of `owner` want it. Throws Error when it is absent or of another class.
void* ReceiverAt(lua_State* state, int index, const Class& owner);

}  // namespace scenix
