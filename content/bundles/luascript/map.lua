-- A map of ten thousand villages in plain arrays. The camera flies over it, and jobs tell which
-- villages have come into view and which are far enough out of it.
local SceneObject = CS.scenix.SceneObject
local NewTable = require "table.new"

local SIDE, SPACING = 100, 10
local WAITS, LOADED = 1, 2  -- in the lowest bits of a state mask

local function Array(size, value)
  local array = NewTable(size, 0)
  for i = 1, size do array[i] = value end
  return array
end

local count = SIDE * SIDE
local positions, masks = Array(3 * count, 0), Array(count, WAITS)
local toLoad, toUnload = Array(256, 0), Array(256, 0)
local shown, seen = 0, 0

local map = {}

-- In Update the last frame's jobs are complete, and the arrays are ours.
function map.Update()
  for i = 2, toLoad[1] + 1 do masks[toLoad[i]] = masks[toLoad[i]] - WAITS + LOADED end
  for i = 2, toUnload[1] + 1 do masks[toUnload[i]] = masks[toUnload[i]] - LOADED + WAITS end
  shown, seen = shown + toLoad[1] - toUnload[1], seen + toLoad[1]
end

function map.Open()
  for e = 1, count do
    positions[3 * e - 2], positions[3 * e] = (e - 1) % SIDE * SPACING, math.floor((e - 1) / SIDE) * SPACING
  end

  local object = SceneObject.Create "Map"
  object.tag = "MainCamera"
  object.transform.position, object.transform.eulerAngles = {0, 700, 0}, {50, 0, 0}
  object:AddComponent(CS.scenix.Camera).cullingMask = 0
  object:AddComponent(CS.Entities.LuaBarrierSystem)
  local culling = object:AddComponent(CS.Entities.World):GetOrCreateSystem(CS.Entities.LuaEntityCulling)
  culling:PinLuaTable(positions, nil, Array(count, 2), Array(count, 61), masks, nil, nil, function() end,
                      toLoad, toUnload, nil, {count, 0, 3, 1})

  local view = object:AddComponent(CS.Druv.Script.WorldCamera)
  view.worldMaxX, view.worldMaxY = SIDE * SPACING, SIDE * SPACING
  view.stopUITouchWhenAutoMoving = false
  view:OnInit()
  view:OnInitAfter()
  view:SetCameraDxf(5000, CS.Druv.Script.WorldCamera.INVALID_FLOAT_VALUE)
  view:ViewTerrainPos(500, 500, 300, function()
    print(("the map shows %d villages; the flight passed %d"):format(shown, seen))
  end)
end

return map
