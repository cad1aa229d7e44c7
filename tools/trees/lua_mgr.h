#pragma once

#include <string>
#include <vector>

#include "engine/lua/lua_env.h"
#include "engine/scene/component.h"

namespace Druv::Script {

// Tasks of a behaviour tree that call the scripts' "__LuaCall" with one text: their arguments, with
// "#" between them.
class LuaMgr : public scenix::Component {
 public:
  using Text = const std::string&;

  void Init();  // finds the function; due before the tasks run

  // These leave their task running.
  void L(Text m);
  void L(Text m, Text a1);
  void L(Text m, Text a1, Text a2);
  void L(Text m, Text a1, Text a2, Text a3);
  void L(Text m, Text a1, Text a2, Text a3, Text a4);
  void L(Text m, Text a1, Text a2, Text a3, Text a4, Text a5);
  bool LReal(const std::vector<std::string>& args);  // always false

  void LReset();  // succeeds

  static inline scenix::LuaEnv* luaEnv = nullptr;
  scenix::Delegate<void(const std::string&)> LuaCall;
  int tree_ind = -1;  // of the last call since LReset, from 0
};

}  // namespace Druv::Script
