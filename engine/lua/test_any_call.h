#pragma once

#include <span>
#include <string_view>

#include "engine/lua/lua_env.h"
#include "engine/object/class.h"

namespace scenix {

// For tests: a script that uses the members of registered classes in any order and with anything
// for arguments. Most arguments are of the declared type, so that calls get far; among them are
// nil, NaN, huge and negative counts, destroyed objects, and callbacks that fail or call back in.
// The same seed makes the same choices for a class, whatever members other classes have. With
// ANY_CALL_TRACE set, each call is written to stderr.
class AnyCaller {
 public:
  // It uses `classes` only, but for the members in `leftOut`: "scenix.FrameLoop.Quit".
  AnyCaller(LuaEnv& env, std::span<const Class* const> classes,
            std::span<const std::string_view> leftOut = {});

  // A number from the environment, such as ANY_CALL_SEED.
  static int Setting(const char* name, int usual);

  // Turns to one class, and forgets the objects made so far.
  void Begin(const Class& type, int seed);
  // Uses about that many members of it. Gives how many of them raised no error.
  int Use(int count);

 private:
  static const char kScript[];

  LuaFunction begin_;
  LuaFunction use_;
};

}  // namespace scenix
