-- The configuration tables, which people write in gamescp/GameScheme.tables.json.
local GameSchemeMgr = CS.Druv.Script.GameSchemeMgr

local HEROES = 0   -- tables are numbered in the order of that file
local RECORDS = 2  -- beside the records a table has indices, at 1

local tables = {}

-- Calls `done` when the tables are there.
function tables.Load(done)
  GameSchemeMgr.Instance:Init(function()
    local all = {}
    ExportGameSchemeToLua(-1, all)
    tables.heroes = all[HEROES][RECORDS]
    done()
  end)
end

return tables
