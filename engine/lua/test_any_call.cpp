#include "engine/lua/test_any_call.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include <fmt/core.h>

#include "engine/scene/component.h"

namespace scenix {

namespace {

using Form = TypeInfo::Form;

// What follows writes the classes as Lua tables.

std::string Describe(const TypeInfo* type) {
  if (type == nullptr) return "nil";
  const auto plain = [](std::string_view kind) { return fmt::format("{{kind='{}'}}", kind); };
  const auto holder = [](std::string_view kind, const TypeInfo* item, const TypeInfo* key) {
    return fmt::format("{{kind='{}',item={},key={}}}", kind, Describe(item), Describe(key));
  };
  switch (type->form) {
    case Form::Bool:
      return plain("bool");
    case Form::Float:
    case Form::Double:
      return plain("real");
    case Form::Text:
    case Form::TextView:
    case Form::Bytes:
      return plain("text");
    case Form::Vector2:
    case Form::Vector3:
    case Form::Vector4:
    case Form::Quaternion:
    case Form::Color:
      return plain("vector");
    case Form::Object:
    case Form::Shared:
    case Form::Record:
      if (type->type == nullptr || type->type->GetContainer() != nullptr) return plain("table");
      return fmt::format("{{kind='object',class='{}'}}", type->type->GetFullName());
    case Form::Type:
      return plain("class");
    case Form::List:
      return holder("list", type->item, nullptr);
    case Form::Map:
      return holder("map", type->item, type->key);
    case Form::Optional:
      return Describe(type->item);
    case Form::Callback:
      return holder("callback", type->callback->type->result, nullptr);
    case Form::Event:
      return holder("event", type->item, nullptr);
    case Form::Value:
      return plain("any");
    case Form::Script:
      return type->GetName().ends_with("Function") ? plain("callback") : plain("table");
    default:
      return plain("whole");
  }
}

std::string Describe(const MethodInfo& method) {
  std::string inputs;
  for (const Parameter& parameter : method.type->parameters) {
    if (parameter.way != Parameter::Way::Out) inputs += Describe(parameter.type) + ",";
  }
  return fmt::format("{{name='{}',isStatic={},result={},inputs={{{}}}}},", method.name,
                     method.isStatic, Describe(method.type->result), inputs);
}

std::string Describe(const FieldInfo& field) {
  return fmt::format("{{name='{}',isStatic={},result={},isWritable={}}},", field.name,
                     field.isStatic, Describe(field.type), !field.isReadOnly);
}

std::string Describe(const Class& type, std::span<const std::string_view> leftOut) {
  std::string members;
  const auto add = [&](const auto& member) {
    const std::string name = fmt::format("{}.{}", type.GetFullName(), member.name);
    if (std::ranges::find(leftOut, name) == leftOut.end()) members += Describe(member);
  };
  std::ranges::for_each(type.GetMethods(), add);
  std::ranges::for_each(type.GetFields(), add);
  std::string constructors;
  for (const MethodInfo& constructor : type.GetConstructors()) {
    constructors += Describe(constructor);
  }
  return fmt::format("return {{name='{}',base='{}',isComponent={},members={{{}}},makers={{{}}}}}",
                     type.GetFullName(), type.GetBase() ? type.GetBase()->GetFullName() : "",
                     type.IsA(ClassOf<Component>()), members, constructors);
}

constexpr const char* kScript = R"lua(
local described, isTraced = ...
local random, engine = math.random, CS.scenix

local function Pick(list) return list[random(math.max(#list, 1))] end
local function OneIn(count) return random(count) == 1 end

-- By name; each with the classes that are one of it, and the members that give one.
local classes = {}
for _, class in ipairs(described) do
  classes[class.name], class.kinds, class.sources = class, {}, {}
  class.table = CS
  for part in class.name:gmatch "[^.]+" do class.table = class.table and class.table[part] end
end
for _, class in ipairs(described) do
  local base = class
  while base do
    table.insert(base.kinds, class)
    base = classes[base.base]
  end
  for _, member in ipairs(class.members) do
    member.owner = class
    local given = member.result and classes[member.result.class]
    if given then table.insert(given.sources, member) end
  end
end

local subject       -- the class whose turn it is
local known, recent -- objects: by class, and of any
local isWild        -- whether this call gets what nobody would give on purpose
local depth = 0     -- of calls that are made for another one's sake
local Make, Use, UseSubject

local function Deeper(work, ...)
  if depth >= 4 then return nil end
  depth = depth + 1
  local isGood, result = pcall(work, ...)
  depth = depth - 1
  if isGood then return result end
end

local function Remember(list, object, most) list[#list < most and #list + 1 or random(most)] = object end

local function Keep(class, object)
  if type(object) ~= "userdata" then return object end
  Remember(recent, object, 30)
  while class do
    known[class] = known[class] or {}
    Remember(known[class], object, 3)
    class = classes[class.base]
  end
  return object
end

local function NewSceneObject()
  local object = engine.SceneObject.Create(Pick {"a", "b", "x"})
  local parent = Pick(known[classes["scenix.Transform"]] or {})
  if parent and OneIn(2) then pcall(function() object.transform:SetParent(parent) end) end
  Keep(classes["scenix.Transform"], object.transform)
  return Keep(classes["scenix.SceneObject"], object)
end

local function Construct(class)
  if class.name == "scenix.SceneObject" then return NewSceneObject() end
  if class.name == "scenix.Transform" then return NewSceneObject().transform end
  if class.isComponent then
    local host = OneIn(3) and Pick(known[classes["scenix.SceneObject"]] or {}) or NewSceneObject()
    if OneIn(2) then pcall(host.AddComponent, host, Pick {"UIRectangle", "UIImage", "UICanvas", "Camera"}) end
    return host:AddComponent(class.table)
  end
  local inputs, arguments = (Pick(class.makers) or {inputs = {}}).inputs, {}
  for i, input in ipairs(inputs) do arguments[i] = Make(input) end
  if isTraced then io.stderr:write("new ", class.name, "\n") end
  return class.table(unpack(arguments, 1, #inputs))
end

-- Sets its fields, as a scene would have.
local function Furnish(class, object)
  for _, member in ipairs(class.members) do
    if member.isWritable and not member.isStatic and not OneIn(4) then Deeper(Use, member, object) end
  end
  if classes[class.base] and not class.base:find "^scenix" then Furnish(classes[class.base], object) end
end

local function ObjectOf(class)
  if class == nil then return Pick(recent) end
  if known[class] and not OneIn(12) then return Pick(known[class]) end
  local kind = (class == subject or OneIn(2)) and not OneIn(4) and class or Pick(class.kinds)
  local object = not (#class.sources > 0 and OneIn(4)) and Keep(kind, Deeper(Construct, kind))
  if not object then return #class.sources > 0 and Deeper(Use, Pick(class.sources)) or nil end
  if depth < 2 and not OneIn(3) then Furnish(kind, object) end
  return object
end

local function Either(tame, wild) return Pick(isWild and OneIn(2) and wild or tame) end

local kAny, kReal, kWhole = {kind = "any"}, {kind = "real"}, {kind = "whole"}
local kKinds = {"bool", "whole", "real", "text", "text", "vector", "object", "class", "table", "callback"}
local makers = {}
function makers.bool() return OneIn(2) end
function makers.whole()
  return Either({0, 0, 1, 1, 2, 3, 4, 7, 16}, {-1, -1, -7, 100, 1e9, -1e9, 2 ^ 31 - 1, -2 ^ 31, 2 ^ 62})
end
function makers.real()
  return Either({0, 0.01, 0.5, 1, 1, 2.5, 30}, {-1, 0 / 0, 1 / 0, -1 / 0, 1e-30, 1e9, 1e30, -1e30})
end
function makers.text()
  return Either({"a", "a", "b", "x", "1", "a/b", "story.txt", "hero.prefab", "init", "127.0.0.1"},
                {"", "", "{0}{9}{", "%s%n", "\255\0\200", "<a href=x>[b]#1</", "{\"a\":[1]}", "-1", "1,2|3;4",
                 "1.2.3", "http://127.0.0.1:9/a", "\228\189\160\240\159\152\128", ("long "):rep(70)})
end
function makers.vector() return {Make(kReal), Make(kReal), Make(kReal), Make(kReal)} end
function makers.object(type) return ObjectOf(classes[type.class]) end
function makers.class() return (OneIn(2) and subject or Pick(described)).table end
function makers.list(type)
  local list = {}
  for _ = 1, random(0, 4) do list[#list + 1] = Deeper(Make, type.item) end
  return list
end
function makers.map(type)
  local map = {}
  for _ = 1, random(0, 3) do map[makers[type.key.kind](type.key)] = Deeper(Make, type.item) end
  return map
end
function makers.table()
  if OneIn(2) then return makers.list {item = Pick {kAny, kReal, kWhole}} end
  local map = makers.map {key = {kind = "text"}, item = kAny}
  if OneIn(3) then setmetatable(map, {}) end
  return map
end
function makers.any() return makers[Pick(kKinds)](kAny) end

local function Destroy(object) (OneIn(2) and engine.Object.Destroy or engine.Object.DestroyImmediate)(object) end

local callsBack = 0 -- left for this turn: callbacks that add callbacks would never end
function makers.callback(type)
  local manner = random(8)
  return function(...)
    if callsBack == 0 then error "enough" end
    callsBack = callsBack - 1
    for i = 1, select("#", ...) do Keep(nil, (select(i, ...))) end
    if manner == 1 then error "the script's own" end
    if manner == 2 then pcall(function() Destroy(Pick(known[subject]).sceneObject) end) end
    if manner >= 6 then for _ = 1, 3 do Deeper(UseSubject) end end
    return Deeper(Make, type.item or kAny)
  end
end

function Make(type)
  if isWild and OneIn(4) then
    if OneIn(4) then return makers.any() end
    if type.kind ~= "whole" and type.kind ~= "real" and type.kind ~= "vector" then return nil end
  end
  return makers[type.kind](type)
end

local function Trace(member, ...)
  local texts = {}
  for i = 1, select("#", ...) do
    local value = select(i, ...)
    texts[i] = type(value) == "userdata" and "object" or tostring(value):sub(1, 30)
  end
  io.stderr:write((" "):rep(depth), member.owner.name, ".", member.name, "(", table.concat(texts, ", "), ")\n")
end

function Use(member, target)
  target = member.isStatic and member.owner.table or target or ObjectOf(member.owner)
  local result
  if member.inputs then
    local arguments, count = {}, #member.inputs
    if isWild and OneIn(10) then count = random(0, 12) end
    for i = 1, count do arguments[i] = Make(member.inputs[i] or kAny) end
    if isTraced then Trace(member, unpack(arguments, 1, count)) end
    if member.isStatic then
      result = target[member.name](unpack(arguments, 1, count))
    else
      result = target[member.name](target, unpack(arguments, 1, count))
    end
  elseif member.result.kind == "event" then
    target[member.name]:Add(Make(member.result.item))
  else
    if member.isWritable and not OneIn(4) then
      local value = Make(member.result)
      if isTraced then Trace(member, value) end
      target[member.name] = value
    end
    result = target[member.name]
  end
  return Keep(member.result and classes[member.result.class], result)
end

-- One of its own members, or now and then one of a base.
function UseSubject()
  local class = subject
  while classes[class.base] and (#class.members == 0 or OneIn(5)) do class = classes[class.base] end
  local member = Pick(class.members)
  Use(member, not member.isStatic and ObjectOf(subject) or nil)
end

local function Begin(name, seed)
  math.randomseed(seed)
  subject, known, recent = classes[name], {}, {}
end

local function UseSome(count)
  local good = 0
  callsBack = 200
  for _ = 1, count do
    isWild = OneIn(3)
    if pcall(UseSubject) then good = good + 1 end
    if OneIn(40) then pcall(Destroy, Pick(recent)) end
  end
  return good
end

return {Begin = Begin, Use = UseSome}
)lua";

}  // namespace

AnyCaller::AnyCaller(LuaEnv& env, std::span<const Class* const> classes,
                     std::span<const std::string_view> leftOut) {
  const LuaTable described = env.NewTable();
  int64_t count = 0;
  for (const Class* type : classes) {
    described.Set(++count, env.Load(Describe(*type, leftOut)).Call<LuaTable>());
  }
  const bool isTraced = std::getenv("ANY_CALL_TRACE") != nullptr;
  const auto script = env.Load(kScript, "any call").Call<LuaTable>(described, isTraced);
  begin_ = *script.Get<LuaFunction>("Begin");
  use_ = *script.Get<LuaFunction>("Use");
}

void AnyCaller::Begin(const Class& type, int seed) {
  begin_.Call(type.GetFullName(), seed);
}

int AnyCaller::Use(int count) {
  return use_.Call<int>(count);
}

}  // namespace scenix
