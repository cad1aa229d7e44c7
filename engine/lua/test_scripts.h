#pragma once

#include <string>
#include <string_view>

#include <gtest/gtest.h>

#include "engine/lua/lua_env.h"

namespace scenix {

// For tests: runs a script of assertions, and fails the test with its error. The script has
// Fails(text, function, ...), which asserts that the call raises an error that contains the text.
inline void ExpectScript(LuaEnv& env, std::string_view script) {
  constexpr std::string_view kFails =
      "local function Fails(text, ...) local isGood, got = pcall(...) "
      "if isGood or not tostring(got):find(text, 1, true) then "
      "error(('expected %q, got %s'):format(text, isGood and 'no error' or got), 2) end end ";
  try {
    env.Run(std::string(kFails).append(script), "=test");
  } catch (const Error& error) {
    ADD_FAILURE() << error.what() << "\n" << error.Trace();
  }
}

}  // namespace scenix
