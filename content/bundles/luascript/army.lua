-- An army on the map. Systems of the default entity world move its object along timed way points; the
-- object's connector has handed it over to an entity, which plays the baked animation. Its standard is a
-- sprite of the batching world with a name.
local Array = require "array"
local pictures = require "pictures"
local Entities = CS.Scenix.Entities

local HANDLE = 100001  -- version 1 of slot 1, which stands for entity 1
local LOADED, LEVEL, SECONDS = 2, 3, 0.3
local STAND, RUN = 0, 1

local function Place(x, z) return z * 1e12 + x * 1e4 end

local army = {}

function army.March(template, standard, fromX, fromZ, toX, toZ)
  local object = CS.scenix.SceneObject.Instantiate(template)
  local animator = object:GetComponent(CS.Wexel.ScriptConnector).LogicObj
  CS.Entities.World.Instance:GetOrCreateSystem(CS.Entities.SpriteMeshSytem)
  CS.scenix.SceneObject.Instantiate(standard).transform:SetParent(object.transform, false)
  local transforms = CS.scenix.TransformList(1)
  transforms:Add(object.transform)

  local now = CS.scenix.Time.time
  local record = {HANDLE, 2 * 10000 + 2, now, Place(fromX, fromZ), now + SECONDS, Place(toX, toZ)}
  local positions, masks, scales, arrivals = Array(3, 0), {LOADED}, {1}, Array(2, 0)
  local marches = {1, LEVEL, 1, 6}
  local function Fill()
    if arrivals[1] == 0 then return end
    arrivals[1], marches[1] = 0, 0
    animator:SetAnimatorState(STAND)
    print(("the army stands at %.0f, %.0f"):format(object.transform.position.x, object.transform.position.z))
    pictures.Take("map", function() CS.Druv.Base.MessageManager.Broadcast "marched" end)
  end

  local world = CS.scenix.EntityWorld.Default
  world:GetOrCreateSystem(Entities.LuaEntityMovementSystem):PinLuaTable(
      record, {1}, positions, masks, {HANDLE}, Fill, marches, arrivals)
  world:GetOrCreateSystem(Entities.LuaEntityCulling):PinLuaTable(
      positions, scales, {1}, {61}, masks, nil, nil, function() end, nil, nil, nil, {1, 0, LEVEL, 1})
  world:GetOrCreateSystem(Entities.LuaEntityTransformUpdate):PinLuaTable(
      positions, masks, scales, nil, nil, nil, nil, nil, transforms)
  animator:SetAnimatorState(RUN)
end

return army
