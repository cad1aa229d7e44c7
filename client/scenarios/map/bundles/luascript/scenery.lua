-- Mines out of the sprite atlas, trees, and the fog.
local picture = require "picture"
local scenario = require "scenario"
local engine = CS.scenix
local Vegetation = CS.Vegetation

local ROCKS = 9  -- a layer

local scenery = {}

-- Each of these gives a function that checks a picture.

function scenery.Mines()
  local template, items = scenario.Load "map/mine", {}
  CS.Vendar.DynamicAtlas.DynamicAtlasManager.Open(true)
  picture.Grid(0, 8, function(x, z, n)
    if n % 3 ~= 0 then return end
    local object = engine.SceneObject.Instantiate(template)
    object.transform.position = {x, 0, z}
    items[n] = object:GetComponent(CS.Vendar.DynamicAtlas.DynamicAtlasSpriteItem)
  end)
  local source = scenario.Load("icons/ore").texture
  scenario.Frames(10)  -- 32 of their spheres follow in a frame
  scenario.Await(function() return not source.isInMemory end)

  return function(ColorAt)
    picture.Grid(0, 8, function(x, z, n)
      if not items[n] then return end
      local beyond = picture.Beyond(x, z)
      if beyond > 6 then scenario.Check(not items[n].IsLoaded, "a mine out of view lets go of its sprite") end
      if beyond < -1 then
        scenario.Check(items[n].IsUsingAtlas, "a mine's sprite is the atlas's")
        scenario.Equal(ColorAt(x, z), "magenta", "the colour of mine " .. n)
      end
    end)
    scenario.Check(not source.isInMemory, "only the atlas holds the picture")
  end
end

-- From nearby all of them are seen, from further away every second one. Under rocks there are none,
-- unless they are entities.
function scenery.Trees(areEntities)
  local function Density(index, every)
    local density, chunks = Vegetation.LODData(), {}
    density.m_lodIndex = index
    picture.Grid(13, 8, function(x, z, n)
      local chunk, tree = Vegetation.ChunkData(), Vegetation.ItemData()
      tree.m_posWS, tree.m_size = {x, z}, {2, 2, 2}
      chunk.m_chunkIndex, chunk.m_chunkPosition = n - 1, {x, z}
      chunk.m_itemDataLst = n % every == 0 and {tree} or {}
      chunks[n] = chunk
    end)
    density.m_chunkDataLst = chunks
    return density
  end
  local data = Vegetation.InstanceData()
  data.m_lodDataLst, data.m_chunkSize = {Density(0, 1), Density(1, 2)}, {20, 10, 20}
  data.m_meshLst, data.m_matLst = {scenario.Load "map/square"}, {scenario.Load "map/green"}

  CS.Scenix.Entities.EntityHybridUtility.EnableVegetationEcs(areEntities)
  local object = engine.SceneObject.Create "Trees"
  object:SetActive(false)
  local trees = object:AddComponent(Vegetation.VegetationInstanceRender)
  trees.m_instanceData, trees.m_objectRotation, trees.m_slg_lod_layer = data, {0, 0, 0}, {3, 4}
  trees.m_cullLayer = 2 ^ ROCKS
  object:SetActive(true)

  local rocks = engine.SceneObject.Create "Rocks"
  rocks.layer, rocks.transform.position = ROCKS, {150, 0, 200}
  rocks:AddComponent(engine.BoxCollider).size = {100, 2, 400}
  local function IsSeen(x, n, every) return n % every == 0 and (areEntities or math.abs(x - 150) > 50) end

  -- Their jobs take as many frames as they like, so this one answers whether they have caught up.
  return function(ColorAt)
    local every = CS.Druv.Script.LevelDetailCamera.instance:GetCurrentLodLevel() <= 3 and 1 or 2
    local areRight = true
    picture.Grid(13, 8, function(x, z, n)
      local color = IsSeen(x, n, every) and "green" or "black"
      if picture.Beyond(x, z) < -1 and ColorAt(x, z) ~= color then areRight = false end
    end)
    return areRight
  end
end

-- It faces the camera at one size on the screen, 100 pixels to the right of its place.
function scenery.Pin()
  local followers, pin = CS.Entities.TransformaccessMgr.Instance, engine.SceneObject.Create "Pin".transform
  local code = followers:AddTransform(pin)
  scenario.Equal(code, 10000, "the first follower's code")
  followers:SetPositionAddScreenOffset(code, 200, 0, 200, 100, 0)
  return function()
    local viewHeight = picture.ViewHeight(200, 200)
    scenario.Near(pin.localScale.x, viewHeight / 12.8, "the size of the pin")
    scenario.Near(pin.localPosition, {200 + 100 / engine.Screen.height * viewHeight, 0, 200}, "the place of the pin")
  end
end

-- Cells of 100 by 100 that the view has been to are clear.
function scenery.Fog(kit)
  local cells = require "table.new"(16, 0)
  for i = 1, 16 do cells[i] = 0 end
  kit:CreateFogMap(4, 4)
  local fog = {}
  function fog.Lift(x, z)
    cells[math.floor(z / 100) * 4 + math.floor(x / 100) + 1] = 1
    kit:UpdateFogMap(cells)
  end
  function fog.IsShown() return kit.meshRenderer.enabled end
  function fog.Check()
    local material = kit.meshRenderer.sharedMaterial
    scenario.Check(fog.IsShown(), "the fog is shown")
    scenario.Equal(material:GetTexture "_FogMaskMap", material:GetTexture "_AlphaTex", "the ground's fog")
    local mask = kit.m_BlurMaterial:GetTexture "_FogMaskTex"
    for i = 1, 16 do
      scenario.Equal(mask:GetPixel((i - 1) % 4, math.floor((i - 1) / 4)).a, cells[i], "cell " .. i .. " of the fog")
    end
  end
  return fog
end

return scenery
