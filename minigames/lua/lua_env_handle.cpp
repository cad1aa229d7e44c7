/*
 * Gives scripts a handle to an environment and lets them call a global function in it by its path.
 * A handle holds the globals table and asks it for its environment at each use, so an environment
 * that has ended shows up as null. Call makes this check before it looks for the function.
 */
#include "minigames/lua/lua_env_handle.h"

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "luahost/lua_environment.h"
#include "minigames/base/script_table.h"

namespace Druv::Script {

using namespace scenix;

LuaEnvHandle::LuaEnvHandle(LuaEnv& environment) : globals_(environment.GetGlobals()) {}

LuaEnv* LuaEnvHandle::GetMain() try { return LuaEnvironment::LuaEnv(); } catch (const Error&) {
  return nullptr;
}

SharedRef<LuaEnvHandle> LuaEnvHandle::Main() {
  static std::weak_ptr<LuaEnvHandle> known;  // so that scripts can compare handles
  LuaEnv* environment = GetMain();
  if (environment == nullptr) return nullptr;
  SharedRef<LuaEnvHandle> handle = known.lock();
  // Of gives null for an empty handle, so one test covers both cases: nobody holds the last handle
  // any more, or it belongs to another environment than the present one.
  if (Of(handle) != environment) known = handle = std::make_shared<LuaEnvHandle>(*environment);
  return handle;
}

LuaEnv* LuaEnvHandle::Of(const SharedRef<LuaEnvHandle>& handle) noexcept {
  return handle == nullptr ? nullptr : handle->globals_.GetEnvironment();
}

std::optional<ValueList> LuaVmHelp::Call(const SharedRef<LuaEnvHandle>& luaEnv,
                                         const std::string& funcName, const ValueList& data) {
  LuaEnv* environment = LuaEnvHandle::Of(luaEnv);
  if (environment == nullptr) {
    Log::Error("GetFunction failed.Mini Game LuaEnv is null.");
    return std::nullopt;
  }
  const LuaFunction function = zerk::FindFunction(environment->GetGlobals(), funcName);
  if (!function) throw LuaError("LuaVmHelp GetFunction error= '" + funcName + "'");
  return function.CallAll(data);
}

namespace {

const auto kHandle = Register<LuaEnvHandle>();
// Scripts that read LuaEnvironment.LuaEnv get the shared handle from Main and not the environment
// itself.
const auto kMain = Extend<LuaEnvironment>().Property<&LuaEnvHandle::Main>("LuaEnv");
const auto kHelp = Register<LuaVmHelp>().Method<&LuaVmHelp::Call>();

}  // namespace

}  // namespace Druv::Script
