#include <string>
#include <string_view>

#include <gtest/gtest.h>

#include "engine/base/format.h"
#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/lua/lua_env.h"
#include "engine/object/class.h"

namespace scenix {
namespace {

// All members of the engine's classes, as a script's list.
std::string ListMembers() {
  std::string list = "return {";
  const auto add = [&](const Class* type, std::string_view name, bool isStatic, bool isMethod) {
    list +=
        Format("{{class = '{0}', name = '{1}', isStatic = {2}, isMethod = {3}}},",
               type->GetFullName(), name, isStatic ? "true" : "false", isMethod ? "true" : "false");
  };
  for (const Class* type : Class::All()) {
    if (!type->GetFullName().starts_with("scenix.")) continue;  // a test's
    for (const auto& method : type->GetMethods()) add(type, method.name, method.isStatic, true);
    for (const auto& field : type->GetFields()) add(type, field.name, field.isStatic, false);
  }
  return list + "}";
}

constexpr const char* kScript = R"lua(
  local members = ...
  local random = math.random
  math.randomseed(5)
  local known = {}
  local host  -- of the components that are made in this frame

  local function Resolve(name)
    local found = CS
    for part in name:gmatch "[^.]+" do found = found[part] end
    return found
  end

  local values = {
    true, -1, 0, 3, 2.5, 0 / 0, -1e300, 2 ^ 31, 9007199254740993LL, "", "x", "ParticleSystem",
    {1, 2, 3}, {a = {}, b = "t"}, {}, error, function(...) return ... end, CS.scenix.Vector3(1, 2, 3),
  }
  local function Anything()
    local kind = random(4)
    if kind == 1 then return known[random(#known)] end
    if kind == 2 then return Resolve(members[random(#members)].class) end
    return values[random(#values + 1)]
  end

  local function Keep(...)
    for i = 1, select("#", ...) do
      local value = select(i, ...)
      if type(value) == "userdata" then known[#known < 50 and #known + 1 or random(50)] = value end
    end
  end

  local function Has(object, name) return object[name] ~= nil end

  local function FindTarget(member)
    if member.isStatic then return Resolve(member.class) end
    for _ = 1, 20 do
      local object = known[random(#known)]
      local isThere, has = pcall(Has, object, member.name)
      if isThere and has then return object end
    end
    local class = Resolve(member.class)
    local isComponent, made = pcall(host.AddComponent, host, class)
    if not isComponent then made = class() end
    Keep(made)
    return made
  end

  local function Use(member)
    local target = FindTarget(member)
    if not member.isMethod then
      Keep(target[member.name])
      target[member.name] = Anything()
    elseif member.isStatic then
      Keep(target[member.name](Anything(), Anything(), Anything()))
    else
      Keep(target[member.name](target, Anything(), Anything(), Anything()))
    end
  end

  return function()
    host = CS.scenix.SceneObject.Create "object"
    Keep(host, host.transform, host:AddComponent "ParticleSystem")
    local good = 0
    for _ = 1, 50 do
      if pcall(Use, members[random(#members)]) then good = good + 1 end
    end
    return good
  end
)lua";

// Whatever scripts do with the engine is an error of theirs, not the end of the client.
TEST(LuaBinding, StandsAnyCallWithAnyArguments) {
  const LogRecorder log;
  LuaEnv env;
  const auto members = env.Load(ListMembers()).Call<LuaTable>();
  const auto useSome = env.Load(kScript).Call<LuaFunction>(members);
  int good = 0;
  for (int i = 0; i < 200; ++i) {
    good += useSome.Call<int>();
    FrameLoop::Step(0.02);
    env.Tick();
  }
  EXPECT_GT(good, 1000);
  FrameLoop::Reset();
}

}  // namespace
}  // namespace scenix
