#include "launch/hotupdate/script_types.h"

#include "engine/object/class.h"
#include "luahost/lua_environment.h"

namespace Launch {

void ShowTypesToScripts(const scenix::Assembly& assembly,
                        const std::function<void(const std::exception&)>& failed) {
  for (const scenix::Class* type : assembly.classes) {
    if (type->GetFullName().find('<') != std::string::npos) continue;
    try {
      // The binding makes what scripts see of a class when it first hands it over.
      Druv::Script::LuaEnvironment::LuaEnv()->NewTable().Set(1, type);
    } catch (const std::exception& error) {
      failed(error);
    }
  }
}

}  // namespace Launch
