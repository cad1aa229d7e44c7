#pragma once

#include <memory>

struct lua_State;

namespace scenix {

class LuaHeld;

// What scripts hold of a table or function of another environment. Every use goes there, with its
// arguments and results crossing as Values do; it is an error once that environment has ended.
struct ForeignValue {
  // Pushes a value of another environment: plain values, vectors and objects as themselves, a
  // function as a function, the rest as an object that stands for it. The same one each time while
  // scripts know it. May raise.
  static void Push(lua_State* state, const LuaHeld& value);
  // Null for everything that Push didn't make.
  static const ForeignValue* At(lua_State* state, int index) noexcept;

  const void* mark;
  int kind;  // its lua_type at home
  std::shared_ptr<LuaHeld> held;
};

}  // namespace scenix
