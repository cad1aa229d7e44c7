/*
 * Lets scripts use C++ lists and maps much like tables of their own. The work on the containers is
 * native; the Lua chunk here adds methods, walks and the library functions on top of it.
 * OpenContainers compiles the chunk, runs it with the table of native functions, and passes one of
 * its two results on to ExtendTableLibrary. The chunk itself replaces pairs, ipairs and
 * table.remove, while next, unpack, concat, insert and sort go out in the `library` table. Walks
 * go by places or by a table of keys, so they hold no C++ iterator that a change could break.
 */
#include "engine/lua/container_chunk.h"

#include <lua.hpp>

#include "engine/lua/container_functions.h"
#include "engine/lua/table_library.h"

namespace scenix {

namespace {

// In a map with the keys a, b and c, next(map) takes a from FirstKey and sets hasBegun. next(map,
// a) finds no place for a yet, so Begin lists the keys, and EntryAfter goes on from place 1 to b.
// The end drops the walk. Sorting works on places: the items 30, 10, 20 give {2, 3, 1}, which
// Reorder applies in one go, so a comparison that raises leaves the list as it was. __index asks
// for an item first, so a map's own key "Count" or "Add" hides the member of that name.
constexpr char kContainerChunk[] = R"lua(
local native = ...
local Get, Count, KindOf, ContainsKey = native.Get, native.Count, native.KindOf, native.ContainsKey
local type, select, rawequal, unpack = type, select, rawequal, unpack
local concat, remove, sort = table.concat, table.remove, table.sort

local List = {Insert = native.Insert, IndexOf = native.IndexOf, Clear = native.Clear}
function List:Add(item) native.Insert(self, Count(self) + 1, item) end
function List:Contains(item) return native.IndexOf(self, item) > 0 end
function List:RemoveAt(place) native.RemoveAt(self, place) end
function List:Remove(item)
  local place = native.IndexOf(self, item)
  if place > 0 then native.RemoveAt(self, place) end
  return place > 0
end

local Map = {Add = native.AddEntry, ContainsKey = ContainsKey, Clear = native.Clear}
local Set = {Contains = ContainsKey}
function Map:TryGetValue(key) return ContainsKey(self, key), (Get(self, key)) end
function Map:Remove(key)
  local isThere = ContainsKey(self, key)
  if isThere then native.SetEntry(self, key, nil) end
  return isThere
end

-- Walks. The container may change on the way.

local function ListStep(list, place)
  place = place + 1
  if place <= Count(list) then return place, (Get(list, place)) end
end

local function NumberedStep(map, key)
  local item = Get(map, key + 1)
  if item ~= nil then return key + 1, item end
end

local function EntryAfter(map, keys, place)
  for i = place + 1, #keys do
    local item = Get(map, keys[i])
    if item ~= nil then return i, item end
  end
end

local function MapPairs(map)
  local keys, place = native.Keys(map), 0
  return function()
    local found, item = EntryAfter(map, keys, place)
    place = found or #keys
    return keys[found], item
  end
end

-- Other objects may have a walk of their own.
local function Walker(Plain, name, Walk)
  return function(container)
    if type(container) ~= "userdata" then return Plain(container) end
    local kind, meta = KindOf(container), getmetatable(container)
    if kind == "list" then return ListStep, container, 0 end
    return (kind and Walk or meta and meta[name] or Plain)(container)
  end
end
pairs = Walker(pairs, "__pairs", MapPairs)
ipairs = Walker(ipairs, "__ipairs", function(map) return NumberedStep, map, 0 end)

-- `next` may be given a key that was taken out meanwhile, so it goes by the keys that the map had
-- at the walk's second step. The first one, which often only asks whether there is any, is cheap:
-- it notes that whoever comes with its key has begun anew. What is kept refers to no view, which
-- would then never end; the latest map is held for scripts that ask its owner for it at each step.
local walks, latest = setmetatable({}, {__mode = "k"})

local function Begin(walk, map, key)
  local keys, places = native.Keys(map), {}
  for i = 1, #keys do places[keys[i]] = i end
  -- Of a record each copy is another value, so that a first one isn't found.
  local place = key == nil and 0 or places[key] or walk.hasBegun and 1
  if not place then error("invalid key to 'next'", 0) end
  walk.keys, walk.places, walk.firsts, walk.hasBegun = keys, places, {}, false
  return place
end

local function NextEntry(map, key)
  if Count(map) == 0 then return nil end
  local walk = walks[map] or {places = {}, firsts = {}}
  walks[map], latest = walk, map
  local place = not walk.firsts[key] and walk.places[key]
  if not place and (key == nil or walk.hasBegun and not ContainsKey(map, key)) then
    local first = native.FirstKey(map)
    local item = Get(map, first)
    if walk.places[first] then walk.firsts[first] = true end
    key, walk.hasBegun = nil, true
    if item ~= nil then return first, item end
  end
  place = place or Begin(walk, map, key)
  local found, item = EntryAfter(map, walk.keys, place)
  if found then return walk.keys[found], item end
  walks[map], latest = nil, nil
end

local function NextItem(list, place)
  for i = (place or 0) + 1, Count(list) do
    local item = Get(list, i)
    if item ~= nil then return i, item end
  end
end

-- The standard library.

local function Items(container, first, last)
  local items = {}
  for i = first, math.min(last, KindOf(container) == "list" and Count(container) or last) do
    items[i] = Get(container, i)
  end
  return items
end

-- For a table of another environment: what calls the library there.
local function HomeOf(object)
  local meta = getmetatable(object)
  return type(meta) == "table" and rawget(meta, "__library")
end
local function NextAtHome(foreign, key) return HomeOf(foreign)(foreign, "next", key) end

local library = {}
function library.next(container, key)
  local kind = KindOf(container)
  local key, item = (kind == "list" and NextItem or kind and NextEntry or NextAtHome)(container, key)
  return key == nil and {} or {[key] = item}
end
function library.unpack(container, first, last)
  first, last = first or 1, last or Count(container)
  return unpack(Items(container, first, last), first, last)
end
function library.concat(container, separator, first, last)
  first, last = first or 1, last or Count(container)
  return concat(Items(container, first, last), separator, first, last)
end
function library.insert(list, ...)
  local count = select("#", ...)
  if count == 1 then return List.Add(list, ...) end
  if count ~= 2 then error("wrong number of arguments to 'insert'", 0) end
  native.Insert(list, ...)
end
function library.sort(list, IsLess)
  local items, places = Items(list, 1, Count(list)), {}
  for i = 1, Count(list) do places[i] = i end
  IsLess = IsLess or function(a, b) return a < b end
  sort(places, function(a, b) return IsLess(items[a], items[b]) end)
  native.Reorder(list, places)
end

for _, name in ipairs {"unpack", "concat", "insert", "sort"} do
  local OnContainer = library[name]
  library[name] = function(container, ...)
    if KindOf(container) then return OnContainer(container, ...) end
    return HomeOf(container)(container, name, ...)
  end
end

-- The only one that the runtime has as a function of scripts, too.
function table.remove(list, place)
  if type(list) ~= "userdata" then return remove(list, place) end
  if HomeOf(list) then return HomeOf(list)(list, "remove", place) end
  if not KindOf(list) then return remove(list, place) end
  local count = Count(list)
  place = place or count
  if place >= 1 and place <= count then return native.RemoveAt(list, place) end
end

local function MakeContainer(meta, kind, Member)
  local methods = kind == "list" and List or Map
  function meta.__index(container, key)
    local item = Get(container, key)
    if item ~= nil or type(key) ~= "string" then return item end
    if key == "Count" then return Count(container) end
    return methods[key] or native.IsSet(container) and Set[key] or Member(container, key)
  end
  meta.__newindex, meta.__len = kind == "list" and native.SetItem or native.SetEntry, Count
end

return MakeContainer, library
)lua";

}  // namespace

// Must come before scripts that keep pairs, ipairs or table.remove in a local, since those would
// go on with the plain ones. The chunk in turn takes the plain functions into locals and upvalues
// before it replaces them, and falls back on them for ordinary tables. Errors aren't caught here,
// so the caller has to be ready for them.
void OpenContainers(lua_State* state) {
  // This compiles the chunk and runs nothing yet. The size leaves out the literal's closing zero,
  // which isn't part of the source. The "=" makes Lua show the name as it stands in messages. On
  // failure the message is on top of the stack, where lua_error looks for it.
  if (luaL_loadbuffer(state, kContainerChunk, sizeof(kContainerChunk) - 1, "=Containers") != 0) {
    lua_error(state);
  }
  // This table is the chunk's only argument, which it reads as `native = ...`. The names used
  // there must match those registered in PushContainerFunctions; a missing one would be nil and
  // fail only when it is called.
  PushContainerFunctions(state);
  // The two results are MakeContainer and, above it, `library`. The order matters, because the
  // next call works from the top of the stack and MakeContainer has to be what remains for the
  // caller.
  lua_call(state, 1, 2);
  ExtendTableLibrary(state);
}

}  // namespace scenix
