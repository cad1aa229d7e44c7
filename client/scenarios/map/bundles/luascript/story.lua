-- The world map from straight above. After each gesture a picture must show what lies in view, and the
-- rest must be unloaded. It is played four times, with a restart in between, also in the middle of a
-- flight; the trees and an army are entities every second time.
local scenario = require "scenario"
local engine = CS.scenix

local AT_ONCE = CS.Druv.Script.WorldCamera.INVALID_FLOAT_VALUE

local function OpenWorld()
  scenario.Call(function(done) CS.Druv.Base.AssetLoader.LoadAssetBundleLoadAllAssetsAsync("shaders", done) end)
  scenario.Call(CS.Wexel.AotObjectContainer.RegisterMethodsFromConfig)  -- the connectors' classes
  local world = engine.SceneObject.Instantiate(scenario.Load "map/world")
  scenario.Until(function() return CS.Druv.Script.CoreUtils.inputManager end)
  scenario.Check(not engine.EntityWorld.Default, "the entities of the last map are gone")
  engine.EntityWorld.CreateDefault "default"
  local keeper = world:GetComponentInChildren(CS.Scenix.Entities.PlayerLoopDisableManager)
  keeper.IsActive = true
  keeper:SetUnloadFunction(function() engine.EntityWorld.DisposeDefault() end)

  local view = CS.Druv.Script.LevelDetailCamera.instance.worldCamera
  view:OnInit()
  view:OnInitAfter()
  return world, view
end

local function Play(round)
  local generations, picture, scenery = require "generations", require "picture", require "scenery"
  local world, view = OpenWorld()
  local AreTreesRight = scenery.Trees(round % 2 == 0)
  local fog = scenery.Fog(world:GetComponentInChildren(CS.Fog.FogKit))
  view:SetLuaViewChange(function(x, z) fog.Lift(x, z) end)
  view:SetCameraDxf(5000, AT_ONCE)
  scenario.Call(function(done) view:ViewTerrainPos(150, 150, AT_ONCE, done) end)
  local huts, towns, CheckMines = generations.Huts(round % 2 == 0), generations.Towns(), scenery.Mines()
  local CheckPin = scenery.Pin()

  local function Look(hasHuts)
    scenario.Until(function() return not view:IsSlipping() end)
    scenario.Frames(5)
    local isSettled, pictures = false, 0
    while not isSettled do
      pictures = pictures + 1
      if pictures == 200 then print(debug.traceback "a long wait for the trees") end
      picture.Take(function(ColorAt)
        scenario.Equal(huts:Check(ColorAt) >= 4, hasHuts, "whether there are huts")
        scenario.Check(towns:Check(ColorAt) >= 4, "there are towns")
        CheckMines(ColorAt)
        isSettled = AreTreesRight(ColorAt)
      end)
    end
    generations.CheckLabels(huts)
    generations.CheckLabels(towns)
    huts.kind.CheckStores(huts.views)
    CheckPin()
    fog.Check()
  end
  Look(true)

  -- The ground stays under the finger.
  local function GroundAt(x, y) return view:GetTouchTerrainPos(view:GetCamera(), x, y) end
  for _, way in ipairs {{1000, 2200, 100, 100}, {1000, 2200, 100, 100}, {200, 1200, 900, 1100}} do
    local grabbed = GroundAt(way[1], way[2])
    scenario.Drag(way[1], way[2], way[3], way[4], 0.3, 0.2)
    scenario.Near(GroundAt(way[3], way[4]), {grabbed.x, 0, grabbed.z}, "the ground under the finger", 0.1)
    Look(true)
  end
  local before = view:GetViewCenter().y
  scenario.Drag(500, 600, 500, 1600, 0.2)
  scenario.Check(view:IsSlipping(), "a fling glides on")
  Look(true)
  scenario.Check(view:GetViewCenter().y < before - 50, "it glides further than the finger went")

  local center = view:GetViewCenter()
  local row = math.floor(center.y / 20) * 20 + 4  -- between the rows of the others
  huts:March(math.floor(center.x) - 5, row + 10)
  towns:March(math.floor(center.x) + 5, row + 10)
  Look(true)

  -- Too far away for huts, and back.
  for _ = 1, 2 do
    local between = GroundAt(540, 1000)
    scenario.Pinch(540, 1000, 800, 400, 0.5)
    scenario.Near(view:getCurrentCameraDxf(), 9400, "the zoom", 600)
    scenario.Near(GroundAt(540, 1000), {between.x, 0, between.z}, "the ground between the fingers", 0.1)
    Look(false)
    scenario.Pinch(540, 1000, 400, 800, 0.5)
    Look(true)
    view:SetCameraDxf(5000, AT_ONCE)
  end

  local tapped
  view:SetMapClickListener(function(x, z) tapped = {x = x, y = z} end)
  scenario.Tap(300, 400)
  scenario.Near(tapped, {GroundAt(300, 400).x, GroundAt(300, 400).z}, "the tapped place")

  picture.Grid(0, 0, fog.Lift)
  scenario.Frames(2)
  scenario.Check(not fog.IsShown(), "no fog is left")

  if round % 2 == 1 then
    view:ViewTerrainPos(350, 350, 2000, function() scenario.Fail "a flight outlives its map" end)
    scenario.Frames(10)
  end
end

return function()
  for round = 1, 4 do
    Play(round)
    scenario.Restart()
  end
end
