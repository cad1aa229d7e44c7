-- The world map. Its scene brings the application's shell, the camera and the batching world; the
-- default entity world is the scripts' to make. The camera flies in, the player drags the view, and an
-- army sets out.
local AssetLoader = CS.Druv.Base.AssetLoader
local EntityWorld = CS.scenix.EntityWorld
local Input = CS.scenix.Input
local SceneObject = CS.scenix.SceneObject
local Time = CS.scenix.Time
local WorldCamera = CS.Druv.Script.WorldCamera

local army = require "army"
local villages = require "villages"

local map = {}
local isLoading = false
local isOpen = false
local liftAt = math.huge  -- when the player's finger leaves the map

local function Drag(view)
  local function OnMoved() liftAt = Time.realtimeSinceStartup + 0.2 end  -- a finger at rest leaves no glide
  local function OnEnded()
    print(("the player drags the map to %.0f"):format(view:GetViewCenter().x))
    AssetLoader.LoadAssetAsync("map/soldier", "", function(soldier)
      AssetLoader.LoadAssetAsync("map/standard", "", function(standard)
        army.March(soldier, standard, 480, 480, 500, 520)
      end)
    end)
  end
  CS.Druv.Script.CoreUtils.inputManager:AddLuaTouch2DEvent(nil, OnMoved, OnEnded)
  Input.PressTouch(0, {600, 600})
  Input.MoveTouch(0, {300, 600})
end

local function FlyIn()
  local view = CS.Druv.Script.LevelDetailCamera.instance.worldCamera
  view:OnInit()
  view:OnInitAfter()
  view:SetCameraDxf(5000, WorldCamera.INVALID_FLOAT_VALUE)
  view:ViewTerrainPos(500, 500, 300, function()
    print(("the map shows %d villages"):format(villages.shown))
    Drag(view)
  end)
end

-- The entity world belongs to no scene, so it is taken down with one of the scene's objects.
local function CreateEntityWorld()
  CS.Entities.Hybrid.LuaVmWrapRegister.Register()
  EntityWorld.CreateDefault "default"
  local manager = SceneObject.Find("Entities"):GetComponent(CS.Scenix.Entities.PlayerLoopDisableManager)
  manager.IsActive = true
  manager:SetUnloadFunction(function()
    isOpen = false
    Input.ReleaseTouch(0)  -- a restart may come in the middle of the drag
    EntityWorld.DisposeDefault()
  end)
  isOpen = true
end

function map.Update()
  if isOpen then villages.Update() end
  if Time.realtimeSinceStartup >= liftAt then
    liftAt = math.huge
    Input.ReleaseTouch(0)
  end
  if not (isLoading and CS.Druv.Script.CoreUtils.inputManager) then return end
  isLoading = false  -- the shell has started
  CreateEntityWorld()
  AssetLoader.LoadAssetBundleLoadAllAssetsAsync("shaders", function()  -- sprites and labels find them by name
    AssetLoader.LoadAssetAsync("map/village", "", function(village)
      AssetLoader.LoadAssetAsync("map/town", "", function(town)
        villages.Show(village, town)
        FlyIn()
      end)
    end)
  end)
end

function map.Open()
  -- The lists name the classes that connectors may make, the baked animator among them.
  CS.Wexel.AotObjectContainer.RegisterMethodsFromConfig(function()
    CS.scenix.Scenes.LoadAsync("GameApp", CS.scenix.SceneMode.Additive)
    isLoading = true
  end)
end

return map
