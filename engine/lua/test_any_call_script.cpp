/*
 * Holds the Lua script that makes the calls for AnyCaller. It links each described class to its
 * Lua table, to the classes derived from it and to the members that give one. Begin selects a
 * class and seeds the stream of chance; Use then picks members of it, makes arguments by their
 * kind, and counts the calls that raised nothing. Making an argument may construct objects or use
 * further members, at most five levels deep. Objects that come out are kept and serve later calls
 * as targets and arguments.
 */
#include "engine/lua/test_any_call.h"

namespace scenix {

// The raw string ends at the first )lua", which the script must not contain. Lua's % follows the
// divisor's sign, so negative draws give valid indices too: -7 % 4 is 1. Choose weighs each entry
// by one draw and its number. With weights 5 and 9 the second wins; a new entry of 12 would take
// this pick, one of 7 would change nothing. Keep holds 30 recent objects and 3 per class, then
// overwrites a drawn one. Each Use allows 200 callback runs aside and 200 others, or callbacks
// that call back might never end.
const char AnyCaller::kScript[] = R"lua(
local described, isTraced = ...
local engine = CS.scenix

-- Chance. Each call, and each object that is made for one, has a stream of its own, so that it
-- doesn't matter to the others how much it draws.
local stream = 0
local function Mix(a, b)
  for _ = 1, 3 do
    a = bit.tobit(bit.bxor(a, bit.rshift(a, 15), b) * 0x5BD1F + 0x3C6EF372)
    b = bit.rol(b, 11)
  end
  return bit.bxor(a, bit.rshift(a, 16))
end
local function Draw()
  stream = bit.tobit(stream + 0x61C88647)
  return Mix(stream, 1)
end
local function UpTo(most) return Draw() % (most + 1) end -- from 0
local function Pick(list) return list[Draw() % math.max(#list, 1) + 1] end
local function OneIn(count) return Draw() % count == 0 end

-- Picks among classes or members: a new one takes the picks that fall on it, and shifts no others.
local function Choose(list)
  local draw, best, most = Draw(), nil, -math.huge
  for _, each in ipairs(list) do
    local weight = Mix(draw, each.number)
    if weight > most then best, most = each, weight end
  end
  return best
end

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
local isAside       -- inside the use of another class's member, of which nothing is kept
local depth = 0     -- of calls that are made for another one's sake
local Make, Use, UseSubject

-- As pcall, with its own stream.
local function Apart(seed, aside, work, ...)
  if depth >= 5 then return true end
  local outerStream, outerAside, outerDepth = stream, isAside, depth
  stream, isAside, depth = seed, aside, depth + 1
  local isGood, result = pcall(work, ...)
  stream, isAside, depth = outerStream, outerAside, outerDepth
  return isGood, result
end

local function Deeper(work, ...)
  local isGood, result = Apart(Draw(), isAside, work, ...)
  if isGood then return result end
end

-- Uses a member for the sake of an object.
local function Prepare(seed, member, work, ...)
  local isGood, result = Apart(Mix(seed, member.number), isAside or member.owner ~= subject, work, ...)
  if isGood then return result end
end

local function Remember(list, object, most, draw) list[#list < most and #list + 1 or draw % most + 1] = object end

local function Keep(class, object)
  local draw = Draw()
  if type(object) ~= "userdata" or isAside then return object end
  Remember(recent, object, 30, draw)
  while class do
    known[class] = known[class] or {}
    Remember(known[class], object, 3, draw)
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
  local maker = Choose(class.makers) or {number = 0, inputs = {}}
  return Prepare(Draw(), {number = maker.number, owner = class}, function()
    local arguments = {}
    for i, input in ipairs(maker.inputs) do arguments[i] = Make(input) end
    if isTraced then io.stderr:write("new ", class.name, "\n") end
    return class.table(unpack(arguments, 1, #maker.inputs))
  end)
end

-- Sets its fields, as a scene would have.
local function Furnish(class, object, seed)
  for _, member in ipairs(class.members) do
    if member.isWritable and not member.isStatic and Mix(member.number, seed) % 4 ~= 0 then
      Prepare(seed, member, Use, member, object)
    end
  end
  if classes[class.base] and not class.base:find "^scenix" then Furnish(classes[class.base], object, seed) end
end

local function FromSource(class, seed)
  local outer = stream
  stream = seed
  local source = Choose(class.sources)
  stream = outer
  return source and Prepare(seed, source, Use, source)
end

local function ObjectOf(class)
  if class == nil then return Pick(recent) end
  if known[class] and not OneIn(12) then return Pick(known[class]) end
  local kind = (class == subject or OneIn(2)) and not OneIn(4) and class or Choose(class.kinds)
  local seed, isGiven, isFurnished = Draw(), OneIn(4), not OneIn(3)
  local object = isGiven and FromSource(class, seed)
  if not object then
    object = select(2, Apart(seed, isAside, Construct, kind))
    if type(object) ~= "userdata" then
      object = not isGiven and FromSource(class, seed) or nil
    elseif depth < 3 and isFurnished then
      Furnish(kind, object, seed)
    end
  end
  return Keep(class, object)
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
function makers.class() return (OneIn(2) and subject or Choose(described)).table end
function makers.list(type)
  local list = {}
  for _ = 1, UpTo(4) do list[#list + 1] = Deeper(Make, type.item) end
  return list
end
function makers.map(type)
  local map = {}
  for _ = 1, UpTo(3) do map[makers[type.key.kind](type.key)] = Deeper(Make, type.item) end
  return map
end
function makers.table()
  if OneIn(2) then return makers.list {item = Pick {kAny, kReal, kWhole}} end
  local map = makers.map {key = {kind = "text"}, item = kAny}
  if OneIn(3) then setmetatable(map, {}) end
  if OneIn(6) then map.self = map end
  return map
end
function makers.any() return makers[Pick(kKinds)](kAny) end

local function Destroy(object) (OneIn(2) and engine.Object.Destroy or engine.Object.DestroyImmediate)(object) end

local callsBack = {} -- left for this turn, aside and not: callbacks that add callbacks would never end
function makers.callback(type)
  local manner, seed, aside = UpTo(7), Draw(), isAside or false
  local function Answer(...)
    for i = 1, select("#", ...) do Keep(nil, (select(i, ...))) end
    if manner == 1 then error "the script's own" end
    if manner == 2 and not aside then pcall(function() Destroy(Pick(known[subject]).sceneObject) end) end
    if manner == 3 then return end
    if manner >= 5 and not aside then for _ = 1, 3 do Deeper(UseSubject) end end
    return Deeper(Make, type.item or kAny)
  end
  return function(...)
    if callsBack[aside] == 0 then error "enough" end
    callsBack[aside], seed = callsBack[aside] - 1, seed + 1
    return select(2, assert(Apart(seed, aside, Answer, ...)))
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

-- Changes a list or map in place.
local function Change(member, container)
  local type, way = member.result, UpTo(3)
  local key = type.key and Make(type.key) or UpTo(#container) + 1
  local item = Make(type.item)
  if isTraced then Trace(member, ({[0] = "clear", "remove", "set", "add"})[way], key, item) end
  if way == 0 then
    container:Clear()
  elseif way == 1 then
    if type.key then container:Remove(key) else container:RemoveAt(key) end
  elseif way == 2 or type.key then
    container[key] = item
  else
    container:Insert(key, item)
  end
end

function Use(member, target)
  target = member.isStatic and member.owner.table or target or ObjectOf(member.owner)
  local result
  if member.inputs then
    local arguments, count = {}, #member.inputs
    if isWild and OneIn(10) then count = UpTo(12) end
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
    if member.result.item and type(result) == "userdata" and OneIn(2) then Deeper(Change, member, result) end
  end
  return Keep(member.result and classes[member.result.class], result)
end

-- One of its own members, or now and then one of a base.
function UseSubject()
  local class = subject
  while classes[class.base] and (#class.members == 0 or OneIn(5)) do class = classes[class.base] end
  local member = Choose(class.members)
  Use(member, not member.isStatic and ObjectOf(subject) or nil)
end

local function Begin(name, seed)
  subject, known, recent = classes[name], {}, {}
  stream = Mix(seed, subject.number)
end

local function UseSome(count)
  local good = 0
  callsBack[true], callsBack[false] = 200, 200
  for _ = 1, count do
    isWild = OneIn(3)
    if Apart(Draw(), false, UseSubject) then good = good + 1 end
    if OneIn(40) then Deeper(Destroy, Pick(recent)) end
  end
  return good
end

return {Begin = Begin, Use = UseSome}
)lua";

}  // namespace scenix
