#include "engine/lua/init_chunk.h"

namespace scenix {

const char kInitChunk[] = R"lua(
local native, Vector2, Vector3, Vector4, Quaternion, Color = ...

-- Events: object.OnTap:Add(listener), object.OnTap:Remove(listener)
local Event = {}
Event.__index = Event
function Event:Add(listener) self.add(self.object, listener) end
function Event:Remove(listener) self.remove(self.object, listener) end

local function EventGetter(add, remove)
  return function(object)
    return setmetatable({object = object, add = add, remove = remove}, Event)
  end
end

-- Members are looked up once; what is kept here must be quick to find, and the compiler sees it.
local function Reader(find, class)
  local values, getters = {}, {}
  return function(object, key)
    local value = values[key]
    if value ~= nil then return value end
    local getter = getters[key]
    if getter == nil then
      local add, remove
      value, getter, add, remove = find(class, key)
      if value ~= nil then
        values[key] = value
        return value
      end
      if add then getter = EventGetter(add, remove) end
      if getter == nil then return nil end
      getters[key] = getter
    end
    return getter(object)
  end
end

local function Writer(find, class)
  local setters = {}
  return function(object, key, value)
    local setter = setters[key]
    if setter == nil then
      setter = find(class, key)
      setters[key] = setter
    end
    setter(object, value)
  end
end

-- Both ways from a class to its table.
local classes = {}

local Open

local function OpenClass(class, name)
  local statics = Reader(native.FindStatic, class)
  local type = setmetatable({}, {
    __index = function(type, key)
      local value = statics(nil, key)
      if value == nil and _G.type(key) == "string" then
        value = Open(name .. "." .. key)
        if value ~= nil then rawset(type, key, value) end
      end
      return value
    end,
    __newindex = Writer(native.FindStaticSetter, class),
    __call = function(_, ...) return native.FindConstructor(class)(...) end,
    __tostring = function() return name end,
  })
  classes[class], classes[type] = type, class
  return type
end

local function OpenNamespace(prefix)
  return setmetatable({}, {
    __index = function(namespace, key)
      local value = Open(prefix .. key)
      if value ~= nil then rawset(namespace, key, value) end
      return value
    end,
  })
end

function Open(name)
  local class, isNamespace = native.Find(name)
  if class then return classes[class] or OpenClass(class, name) end
  if isNamespace then return OpenNamespace(name .. ".") end
end

CS = OpenNamespace("")
local engine = OpenNamespace("scenix.")
rawset(CS, "scenix", engine)
engine.Vector2, engine.Vector3, engine.Vector4 = Vector2, Vector3, Vector4
engine.Quaternion, engine.Color = Quaternion, Color

-- Walks over lists and maps of C++. They may change on the way.
local function ListPairs(list)
  local index = 0
  return function()
    index = index + 1
    if index <= #list then return index, list[index] end
  end
end

local function MapPairs(map)
  local keys, index = native.Keys(map), 0
  return function()
    repeat
      index = index + 1
      local key = keys[index]
      if key == nil then return nil end
      local value = map[key]
      if value ~= nil then return key, value end
    until false
  end
end

local function Walker(plain)
  return function(container)
    local meta = type(container) == "userdata" and getmetatable(container)
    if meta and meta.__pairs then return meta.__pairs(container) end
    return plain(container)
  end
end
pairs, ipairs = Walker(pairs), Walker(ipairs)

IsNull = native.IsNull

-- The metatable of a class's objects. `kind` is "object", "shared", "list" or "map".
local function Metatable(class, kind)
  local meta = {setmetatable({}, {__mode = "v"}), __tostring = native.Text}
  if kind ~= "object" then meta.__gc = native.Release end
  if kind == "list" or kind == "map" then
    meta.__index, meta.__newindex, meta.__len = native.GetItem, native.SetItem, native.Length
    meta.__pairs = kind == "list" and ListPairs or MapPairs
  else
    meta.__index = Reader(native.FindMember, class)
    meta.__newindex = Writer(native.FindSetter, class)
  end
  return meta
end

return Metatable, classes, OpenClass
)lua";

}  // namespace scenix
