/*
 * Holds, as text, the Lua chunk that gives scripts their view of the engine's classes. It sets the
 * globals CS and IsNull and returns what the host needs to make metatables for objects. Names are
 * opened when first used: an index into CS goes to Open, which asks native.Find whether the name
 * is a class or a namespace, and rawset then keeps the answer. CS.Druv.Base.Config thus takes
 * three lookups, "Druv", "Druv.Base" and "Druv.Base.Config", and none of them is repeated.
 */
#include "engine/lua/init_chunk.h"

namespace scenix {

// Whoever runs the chunk must pass the arguments in the order of its first line and take the
// results in the order of its last. Reader keeps constant values and getters apart: a value is
// returned as found, a getter is called for each read. What GetItem gives is not kept, since it
// depends on the object. Open is declared ahead because OpenClass and OpenNamespace call it, and
// _G.type is spelled out where a parameter named type hides the function. Objects of kind "object"
// get no __gc, unlike the other kinds.
const char kInitChunk[] = R"lua(
local native, MakeContainer, Vector2, Vector3, Vector4, Quaternion, Color = ...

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
-- `GetItem` and `SetItem` are the indexer's, if there is one.
local function Reader(find, class, GetItem)
  local values, getters = {}, {}
  return function(object, key)
    local value = values[key]
    if value ~= nil then return value end
    local getter = getters[key]
    if getter == nil then
      local add, remove
      value, getter, add, remove = find(class, key, object)
      if value ~= nil then
        values[key] = value
        return value
      end
      if add then getter = EventGetter(add, remove) end
      if getter == nil then
        if GetItem then return (GetItem(object, key)) end
        return nil
      end
      getters[key] = getter
    end
    return getter(object)
  end
end

local function Writer(find, class, SetItem)
  local setters = {}
  return function(object, key, value)
    local setter = setters[key]
    if setter == nil then
      setter = find(class, key)
      if setter == nil then return SetItem(object, key, value) end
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
    __call = function(_, ...) return native.FindConstructor(class, ...)(...) end,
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
for name, type in pairs {Vector2 = Vector2, Vector3 = Vector3, Vector4 = Vector4,
                         Quaternion = Quaternion, Color = Color} do
  local class = native.Find("scenix." .. name)
  engine[name], classes[class], classes[type] = type, type, class
end

IsNull = native.IsNull

local weakValues = {__mode = "v"}

-- The metatable of a class's objects. `kind` is "object", "shared", "list" or "map".
local function Metatable(class, kind, hasEquality)
  local meta = {setmetatable({}, weakValues), __tostring = native.Text}
  if kind ~= "object" then meta.__gc = native.Release end
  if hasEquality then meta.__eq = native.AreEqual end
  if kind == "list" then
    MakeContainer(meta, kind, Reader(native.FindMember, class, native.FindExtension))
  elseif kind == "map" then
    MakeContainer(meta, kind, Reader(native.FindMember, class))
  else
    local GetItem, SetItem = native.FindIndexer(class)
    meta.__index = Reader(native.FindMember, class, GetItem)
    meta.__newindex = Writer(native.FindSetter, class, SetItem)
  end
  return meta
end

return Metatable, classes, OpenClass, setmetatable({}, {__mode = "k"}), setmetatable({}, weakValues),
       weakValues
)lua";

}  // namespace scenix
