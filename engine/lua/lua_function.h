#pragma once

#include <cstddef>
#include <exception>
#include <lua.hpp>
#include <type_traits>

#include "engine/lua/lua_core.h"
#include "engine/lua/lua_threads.h"
#include "engine/lua/lua_value.h"

namespace scenix {

// A result that owns nothing. It is pushed when the C++ objects of the call are gone.
struct PlainResult {
  const TypeInfo* type = nullptr;
  alignas(16) std::byte bytes[16];

  static bool Holds(const TypeInfo& type) noexcept {
    return type.form <= TypeInfo::Form::Double || type.form == TypeInfo::Form::Object ||
           type.form == TypeInfo::Form::Type ||
           (type.form >= TypeInfo::Form::Vector2 && type.form <= TypeInfo::Form::Color);
  }
};

// Leaves the text on the stack and answers -1.
int PushErrorText(lua_State* state, const char* text) noexcept;

// A function for scripts out of one that may own things and throw, but not raise:
//
//   int Work(lua_State* state)                       gives the number of results on the stack
//   int Work(lua_State* state, PlainResult& plain)   may leave its result there instead
//
// What it throws becomes the script's error, once everything that it owned is gone. Off the main
// thread `Admit` is asked first; see lua_threads.h.
template <auto Work, void (*Admit)(lua_State*) = &AdmitNobody>
int Enter(lua_State* state) {
  PlainResult plain;
  const int results = [&]() noexcept {
    try {
      const LuaCalling calling(state);
      if (!calling.Core().IsOnMainThread()) [[unlikely]]
        Admit(state);
      if constexpr (std::is_invocable_v<decltype(Work), lua_State*>)
        return Work(state);
      else
        return Work(state, plain);
    } catch (const std::exception& error) {
      return PushErrorText(state, error.what());
    }
  }();
  LuaCore::CatchUp(state);
  if (plain.type != nullptr) {
    if (plain.type->form == TypeInfo::Form::Double)
      lua_pushnumber(state, *reinterpret_cast<const double*>(plain.bytes));
    else
      PushValue(state, *plain.type, plain.bytes);
    return 1;
  }
  return results >= 0 ? results : lua_error(state);
}

}  // namespace scenix
