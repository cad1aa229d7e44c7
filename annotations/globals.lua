---@meta _
-- What the client gives scripts besides its classes; docs/scripts.md says more.

--- Whether an object has ended, or is nil.
---@param object any
---@return boolean
function IsNull(object) end

--- Has a function stand in for all methods of a name, also for the client's own calls. Of an object's
--- method it gets the object first.
---@param class table
---@param method string
---@param replacement? function # nil: as it was written
function hotfix(class, method, replacement) end

--- Copies a configuration table into one of yours. It is there once `GameSchemeMgr` has its data.
---@param file integer # -1: all
---@param to table
---@return boolean isDone
function ExportGameSchemeToLua(file, to) end

--- The same for the texts of the language in use.
---@param file integer
---@param to table
---@return boolean isDone
function ExportGameSchemeToLua_Lang(file, to) end

-- These are the game's to define; the client calls those that exist.

---@param step number # seconds
function FixedUpdate(step) end
---@param delta number # seconds since the last frame
function Update(delta) end
function LateUpdate() end
function OnEndOfFrame() end
---@param isSecond boolean # pressed again within a short time
function ClickBackBtn(isSecond) end

--- A list in a field: what is written to it arrives there. Assigning a table to the field replaces the
--- content.
---@class client.List: table
---@field Count integer
local List = {}
---@param item any
function List:Add(item) end
---@param place integer # from 1
---@param item any
function List:Insert(place, item) end
---@param item any
---@return boolean wasThere
function List:Remove(item) end
---@param place integer
function List:RemoveAt(place) end
---@param item any
---@return boolean
function List:Contains(item) end
---@param item any
---@return integer place # -1: none
function List:IndexOf(item) end
function List:Clear() end

--- A map in a field. A set is one whose items are all true.
---@class client.Map: table
---@field Count integer
local Map = {}
---@param key any
---@param item? any # not of a set
function Map:Add(key, item) end
---@param key any
---@return boolean wasThere
function Map:Remove(key) end
---@param key any
---@return boolean
function Map:ContainsKey(key) end
--- Only of a set.
---@param key any
---@return boolean
function Map:Contains(key) end
---@param key any
---@return boolean isThere
---@return any item
function Map:TryGetValue(key) end
function Map:Clear() end

--- An event. A function that is assigned to its field is the only listener then; nil leaves none.
---@class client.Event
local Event = {}
---@param listener function
function Event:Add(listener) end
---@param listener function
function Event:Remove(listener) end
