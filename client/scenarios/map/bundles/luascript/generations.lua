-- Huts are scene objects under the batching world's systems; towns are entities under those of the
-- default entity world. Both have labels out of one atlas.
local Crowd = require "crowd"
local scenario = require "scenario"
local engine = CS.scenix
local Utility = CS.Scenix.Entities.EntityHybridUtility

local ENGINE_ENTITY = 0x100

local generations = {}

function generations.Huts()
  local template = scenario.Load "map/hut"
  local kind = {name = "hut", color = "red", offset = 0, highestLevel = 4}
  function kind.System(name) return CS.Entities.World.Instance:GetOrCreateSystem(CS.Entities[name]) end
  function kind.PinPlacement(crowd)
    kind.System "LuaEntityTransformUpdate":PinLuaTable(
        crowd.positions, crowd.masks, crowd.scales, crowd.offsets, nil, crowd.indexer, crowd.transforms)
  end
  function kind.Show(crowd, e)
    local object = engine.SceneObject.Instantiate(template)
    local label = object:GetComponentInChildren(CS.Vendar.VTTextSprite)
    label.text = "hut " .. e
    crowd.transforms:Set(e - 1, object.transform)
    return {object = object, label = label}
  end
  function kind.Hide(_, _, view) engine.Object.Destroy(view.object) end
  function kind.StyleOf(view)
    local style = CS.Vendar.TextBakeParamsNative()
    for _, name in ipairs {"font", "pixelHeight", "richText", "padding"} do style[name] = view.label[name] end
    style.faceColor, style.outlineWidth = {r = 255, g = 255, b = 255, a = 255}, 0
    style.outlineColor = {r = 0, g = 0, b = 0, a = 0}
    return style
  end
  return Crowd.New(kind)
end

function generations.Towns()
  local town, camp = scenario.Load "map/town", scenario.Load "map/camp"
  local kind = {name = "town", color = "blue", offset = 7, highestLevel = 6}
  function kind.System(name) return engine.EntityWorld.Default:GetOrCreateSystem(CS.Scenix.Entities[name]) end
  function kind.PinPlacement(crowd)
    kind.System "LuaEntityTransformUpdate":PinLuaTable(
        crowd.positions, crowd.masks, crowd.scales, crowd.offsets, nil, crowd.indexer, crowd.engineEntities, nil, crowd.transforms)
  end
  -- One with a label has a scene object too, which is placed, and which it follows.
  function kind.Show(crowd, e)
    if e % 2 == 1 then
      local entity = Utility.Instantiate(camp, 0, 0, false, 1)
      crowd.masks[e] = bit.bor(crowd.masks[e], ENGINE_ENTITY)
      crowd.engineEntities[e] = CS.Scenix.Entities.EnityConversionUtility.EncodeEntityId(entity)
      return {entity = entity}
    end
    local entity = Utility.Instantiate(town, 0, 0, false, 1)
    local label = Utility.GetChild(entity, Utility.GetEntityChildNameIndexDict(entity).Label)
    Utility.SetVTText(label, "town " .. e)
    crowd.transforms:Set(e - 1, Utility.GetRootTransform(entity))
    return {entity = entity, label = label}
  end
  function kind.Hide(crowd, e, view)
    crowd.engineEntities[e] = 0
    Utility.DestroyEntity(view.entity)
  end
  function kind.StyleOf(view) return Utility.GetVTTextCompFromEntity(view.label):GetBakeParams() end
  return Crowd.New(kind)
end

local function CheckLabel(text, style)
  local Atlas = CS.Vendar.VTTextAtlasShelf
  local key, texture = Atlas.MakeKey(text, style), Atlas.Instance:GetAtlasRT()
  local isThere, place = Atlas.Instance:TryGetUV(key)
  scenario.Check(isThere, text .. " is in the atlas")
  Atlas.Instance:Release(key)
  local left, bottom = place.atlasRect01.x * texture.width, place.atlasRect01.y * texture.height
  local ink = 0
  for x = 0, place.pixelSize.x - 1 do
    ink = ink + texture:GetPixel(left + x, bottom + math.floor(place.pixelSize.y / 2)).r
  end
  scenario.Check(ink > 0, text .. " is drawn")
end

-- The atlas is too small for all texts of a round, unless those that left the view make room.
function generations.CheckLabels(crowd)
  for e, view in pairs(crowd.views) do
    if view.label then CheckLabel(("%s %d"):format(crowd.kind.name, e), crowd.kind.StyleOf(view)) end
  end
end

return generations
