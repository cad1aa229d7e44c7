#pragma once

#include <memory>
#include <optional>
#include <string>

#include "engine/lua/lua_env.h"

namespace Druv::Script {

// An environment as scripts hold it and hand it on. It doesn't keep the environment alive. The main
// one is CS.Druv.Script.LuaEnvironment.LuaEnv.
class LuaEnvHandle {
 public:
  explicit LuaEnvHandle(scenix::LuaEnv& environment);

  // Both are null when the main environment can't be had any more.
  static scenix::SharedRef<LuaEnvHandle> Main();
  static scenix::LuaEnv* GetMain();

  // Null without a handle, and after the environment's end.
  static scenix::LuaEnv* Of(const scenix::SharedRef<LuaEnvHandle>& handle) noexcept;

 private:
  scenix::LuaTable globals_;
};

class LuaVmHelp {
 public:
  // Calls a global function of any environment by its dotted path, and gives all its results.
  // Nothing, after a log line, without an environment. Throws LuaError when there is no such
  // function.
  static std::optional<scenix::ValueList> Call(const scenix::SharedRef<LuaEnvHandle>& luaEnv,
                                               const std::string& funcName,
                                               const scenix::ValueList& data);
};

}  // namespace Druv::Script
