-- Ten thousand villages in plain arrays. Jobs of the batching world tell which have come into view
-- and which are far enough out of it; only those in between are entities. Some are towns, which have
-- a crest and a name.
local Array = require "array"
local Utility = CS.Scenix.Entities.EntityHybridUtility

local SIDE, SPACING = 100, 10
local WAITS, LOADED = 1, 2  -- in the lowest bits of a state mask

local count = SIDE * SIDE
local positions, masks = Array(3 * count, 0), Array(count, WAITS)
local toLoad, toUnload = Array(256, 0), Array(256, 0)
local entities, village, town = {}, nil, nil

local villages = {shown = 0}

local function Build(e)
  if e % 7 ~= 0 then return Utility.Instantiate(village, 0, 0, false, 0) end
  local entity = Utility.Instantiate(town, 0, 0, false, 1)  -- 1: texts become labels
  Utility.SetVTText(Utility.GetChild(entity, 3), "Town " .. e)
  return entity
end

-- In Update the last frame's jobs are complete, and the arrays are ours.
function villages.Update()
  for i = 2, toLoad[1] + 1 do
    local e = toLoad[i]
    masks[e] = masks[e] - WAITS + LOADED
    entities[e] = Build(e)
    Utility.SetPositon(entities[e], positions[3 * e - 2], 0, positions[3 * e])
  end
  for i = 2, toUnload[1] + 1 do
    local e = toUnload[i]
    masks[e] = masks[e] - LOADED + WAITS
    Utility.DestroyEntity(entities[e])
    entities[e] = nil
  end
  villages.shown = villages.shown + toLoad[1] - toUnload[1]
  toLoad[1], toUnload[1] = 0, 0
end

function villages.Show(villageTemplate, townTemplate)
  village, town = villageTemplate, townTemplate
  for e = 1, count do
    positions[3 * e - 2], positions[3 * e] = (e - 1) % SIDE * SPACING, math.floor((e - 1) / SIDE) * SPACING
  end
  local parameters = {count, 0, 0, 1}
  local function Fill() parameters[3] = CS.Druv.Script.LevelDetailCamera.instance:GetCurrentLodLevel() + 1 end
  CS.Entities.World.Instance:GetOrCreateSystem(CS.Entities.LuaEntityCulling):PinLuaTable(
      positions, nil, Array(count, 2), Array(count, 61), masks, nil, nil, Fill, toLoad, toUnload, nil, parameters)
end

return villages
