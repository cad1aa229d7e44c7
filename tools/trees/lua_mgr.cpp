/*
 * Passes the tasks of a tree on to one Lua function. Init has to fetch that function first; until
 * then a call only logs. The L overloads hand their arguments to LReal, which joins and sends
 * them. They don't touch the task's status, so the tree calls them again in the next frame,
 * whereas LReset ends its task.
 */
#include "tools/trees/lua_mgr.h"

#include "core/logging/obj_ex.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "luahost/lua_environment.h"
#include "tools/trees/behaviour_tree.h"

namespace Druv::Script {

using namespace scenix;

void LuaMgr::Init() {
  luaEnv = LuaEnvironment::LuaEnv();
  // A missing global gives an empty LuaFunction here rather than an error.
  LuaCall =
      luaEnv->GetGlobals().Get<LuaFunction>("__LuaCall").value_or(LuaFunction()).To<void(Text)>();
  global::ObjEx::Print(Ref(this), ValueList{"LuaCallis", ToValue(LuaCall)});
}

void LuaMgr::L(Text m) {
  LReal({m});
}

void LuaMgr::L(Text m, Text a1) {
  LReal({m, a1});
}

void LuaMgr::L(Text m, Text a1, Text a2) {
  LReal({m, a1, a2});
}

void LuaMgr::L(Text m, Text a1, Text a2, Text a3) {
  LReal({m, a1, a2, a3});
}

void LuaMgr::L(Text m, Text a1, Text a2, Text a3, Text a4) {
  LReal({m, a1, a2, a3, a4});
}

void LuaMgr::L(Text m, Text a1, Text a2, Text a3, Text a4, Text a5) {
  LReal({m, a1, a2, a3, a4, a5});
}

bool LuaMgr::LReal(const std::vector<std::string>& args) {
  if (LuaCall) {
    // Counted before the call, so the script runs with tree_ind already at its own call: 0 for the
    // first after LReset.
    ++tree_ind;
    LuaCall(Join(args, "#"));
  } else {
    Log::Info("LuaCall = null");
  }
  return false;
}

void LuaMgr::LReset() {
  tree_ind = -1;
  // Works only as a task, since Current throws when none is being run.
  tools::TreeTask::Current().status = tools::TreeTask::Status::Succeeded;
}

using Text = LuaMgr::Text;
namespace {
// Each overload is registered by itself, because a tree picks its method by the number of
// arguments.
const auto kLuaMgr = Register<LuaMgr, Component>()
                         .Field<&LuaMgr::LuaCall>()
                         .NotStored()
                         .Field<&LuaMgr::tree_ind>()
                         .NotStored()
                         .Method<&LuaMgr::Init>()
                         .Method<&LuaMgr::LReal>()
                         .Method<&LuaMgr::LReset>()
                         .Method<Overload<void(Text)>(&LuaMgr::L)>()
                         .Method<Overload<void(Text, Text)>(&LuaMgr::L)>()
                         .Method<Overload<void(Text, Text, Text)>(&LuaMgr::L)>()
                         .Method<Overload<void(Text, Text, Text, Text)>(&LuaMgr::L)>()
                         .Method<Overload<void(Text, Text, Text, Text, Text)>(&LuaMgr::L)>()
                         .Method<Overload<void(Text, Text, Text, Text, Text, Text)>(&LuaMgr::L)>();
}  // namespace

}  // namespace Druv::Script
