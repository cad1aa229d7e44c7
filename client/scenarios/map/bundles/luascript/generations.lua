-- Huts are scene objects under the batching world's systems; towns are entities under those of the
-- default entity world. Both have labels out of one atlas, and an army that runs.
local Crowd = require "crowd"
local scenario = require "scenario"
local engine = CS.scenix
local Utility = CS.Scenix.Entities.EntityHybridUtility

local Signs = CS.Vendar.VTTextBatchRenderer

local ENGINE_ENTITY = 0x100
local RUN, RUN_START, RUN_END = 1, 31, 62  -- of "map/states"

local generations = {}

-- As the batching world keeps an army, for a renderer that reads its store.
local function Enlist(store, object, states)
  local renderer = object:GetComponentInChildren(engine.MeshRenderer)
  local mesh = renderer.sceneObject:GetComponent(engine.MeshFilter).sharedMesh
  local animator = store:CreateGpuAnimatorEntity(1, states, {}, {speedFactor = 1})
  return {animator, store:CreateSkinMeshEntity(1, animator, object.transform, mesh, renderer.sharedMaterials, 0)}
end

-- Its soldiers are drawn as entities, or by their own renderers.
function generations.Huts(areEntities)
  local template, soldier = scenario.Load "map/hut", scenario.Load "map/soldier"
  local states = scenario.Load "map/states".animations
  engine.EntityWorld.Default:GetOrCreateSystem(CS.Scenix.Entities.SkinMeshSystem).Enabled = areEntities
  local store, signs = CS.Entities.World.Instance.entityManager, engine.SceneObject.Find "Labels":GetComponent(Signs)
  local kind = {name = "hut", offset = 0, highestLevel = 4}
  function kind.System(name) return CS.Entities.World.Instance:GetOrCreateSystem(CS.Entities[name]) end
  function kind.PinPlacement(crowd)
    kind.System "LuaEntityTransformUpdate":PinLuaTable(
        crowd.positions, crowd.masks, crowd.scales, crowd.offsets, nil, crowd.indexer, crowd.transforms)
    for _, name in ipairs {"GpuAnimatorSystem", "SkinMeshSytem", "SpriteMeshSytem"} do kind.System(name) end
  end
  function kind.Show(crowd, e)
    if e == Crowd.ARMY then
      local object = engine.SceneObject.Instantiate(soldier)
      object:GetComponent(CS.Wexel.ScriptConnector).LogicObj:SetAnimatorState(RUN)
      crowd.transforms:Set(e - 1, object.transform)
      return {object = object, color = "cyan", records = Enlist(store, object, states)}
    end
    local object = engine.SceneObject.Instantiate(template)
    local label = object:GetComponentInChildren(CS.Vendar.VTTextSprite)
    label.text = "hut " .. e
    crowd.transforms:Set(e - 1, object.transform)
    return {
      object = object, color = "red", label = label, crest = object:GetComponentInChildren(CS.SpriteRenderBehaviour),
      sign = signs:AddInstance({0, 0, 1, 1}, {8, 8}, object.transform.position, {1, 1, 1, 1}, 0),
    }
  end
  function kind.Hide(_, _, view)
    for _, entity in ipairs(view.records or {}) do store:DestoryEntity(entity) end
    if view.sign then scenario.Check(signs:RemoveInstance(view.sign), "a sign is there until its hut goes") end
    engine.Object.Destroy(view.object)
  end
  -- Each hut has a sign, and a crest that is an entity of its own.
  function kind.CheckStores(views)
    local huts, owners = 0, {}
    for _, view in pairs(views) do
      if view.crest then
        local entity = view.crest.entity
        huts = huts + 1
        scenario.Check(entity.version % 2 == 1 and not owners[entity.index], "a crest's entity is its own")
        owners[entity.index] = true
        scenario.Near(view.crest.transform.localScale, {1, 2.5}, "the size of a tiled crest")
      end
    end
    scenario.Equal(signs.AliveCount, huts, "the number of signs")
  end
  function kind.CheckArmy(view)
    local renderer = view.object:GetComponentInChildren(engine.MeshRenderer)
    scenario.Equal(renderer.enabled, not areEntities, "whether the army draws itself")
    if areEntities then return end
    local frame = renderer:GetPropertyBlock():GetVector "_AnimationState".z
    scenario.Check(frame >= RUN_START and frame < RUN_END, "the army runs")
  end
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
  local town = scenario.Load "map/town"
  local army = {template = scenario.Load "map/soldier", color = "cyan"}
  local camp = {template = scenario.Load "map/camp", color = "blue"}
  local fort = {template = scenario.Load "map/fort", color = "magenta"}
  local kind = {name = "town", offset = 7, highestLevel = 6}
  function kind.System(name) return engine.EntityWorld.Default:GetOrCreateSystem(CS.Scenix.Entities[name]) end
  function kind.PinPlacement(crowd)
    kind.System "LuaEntityTransformUpdate":PinLuaTable(
        crowd.positions, crowd.masks, crowd.scales, crowd.offsets, nil, crowd.indexer, crowd.engineEntities, nil,
        crowd.transforms)
  end
  -- One with a label has a scene object too, which is placed, and which it follows.
  function kind.Show(crowd, e)
    if e % 2 == 1 then
      local it = e == Crowd.ARMY and army or e % 4 == 1 and camp or fort
      local entity = Utility.Instantiate(it.template, 0, 0, false, 1)
      crowd.masks[e] = bit.bor(crowd.masks[e], ENGINE_ENTITY)
      crowd.engineEntities[e] = CS.Scenix.Entities.EnityConversionUtility.EncodeEntityId(entity)
      return {entity = entity, color = it.color}
    end
    local entity = Utility.Instantiate(town, 0, 0, false, 1)
    local label = Utility.GetChild(entity, Utility.GetEntityChildNameIndexDict(entity).Label)
    Utility.SetVTText(label, "town " .. e)
    crowd.transforms:Set(e - 1, Utility.GetRootTransform(entity))
    return {entity = entity, color = "blue", label = label}
  end
  function kind.Hide(crowd, e, view)
    crowd.engineEntities[e] = 0
    Utility.DestroyEntity(view.entity)
  end
  function kind.CheckArmy(view)
    scenario.Equal(Utility.GetEntityAnimationStates(view.entity), {Stand = 0, Run = RUN}, "what the army can do")
    Utility.PlayAnimationState(view.entity, RUN)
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
