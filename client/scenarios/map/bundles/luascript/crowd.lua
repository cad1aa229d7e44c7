-- Things and banners on a grid and one army, in plain arrays that the four systems of one generation
-- work on. A banner faces the camera at one size on the screen: from nearby it hangs 40 pixels below its
-- place, from further away 3 units.
local NewTable = require "table.new"
local picture = require "picture"
local scenario = require "scenario"

local COUNT = 401
local ARMY = COUNT
local ARMY_HANDLE = 100001  -- version 1 of slot 1
local WAITS, LOADED, DIRTY, FACES_CAMERA = 1, 2, 8, 16
local BANNER_SIZE, BANNER_LEVEL = 0.15, 4
local BANNER_OFFSETS = 2 + 8 + BANNER_LEVEL * 2 ^ 6 + 40 * 2 ^ 20 + 30 * 2 ^ 40

local function Array(size, value)
  local array = NewTable(size, 0)
  for i = 1, size do array[i] = value or 0 end
  return array
end

local function Level() return CS.Druv.Script.LevelDetailCamera.instance:GetCurrentLodLevel() + 1 end
local function Pair(x, z) return z * 10000 + x end

local function IsBanner(e) return e % 7 == 3 end

local Crowd = {ARMY = ARMY}
Crowd.__index = Crowd

function Crowd:PinPoints()
  local places, loaded, toLoad, toUnload = Array(400), Array(400), Array(64), Array(400)
  picture.Grid(0, 0, function(x, z, n) places[n] = Pair(x, z) end)
  local parameters, distances = Array(4), Array(12, Pair(80, 80))  -- loaded within 40, kept within 80
  local function Fill()
    local eye = CS.scenix.Camera.main.transform.position
    parameters[1], parameters[2], parameters[3], parameters[4] = 400, Level(), math.floor(eye.x), math.floor(eye.z)
  end
  local function TakeResults()
    for i = 1, toLoad[1] do loaded[toLoad[3 * i - 1]] = 2 ^ toLoad[3 * i + 1] end  -- one resource each
    for i = 1, toUnload[1] do loaded[toUnload[i + 1]] = 0 end
    toLoad[1], toUnload[1] = 0, 0
  end
  self.kind.System "LuaPointCloudProcessor":PinLuaTable(
      places, Array(400, 1), Array(400, 1), loaded, Array(6, 4), Array(6), distances, parameters, toLoad, toUnload,
      Fill, TakeResults)
  self.points = loaded
end

-- `kind` has the generation's systems, and makes and ends what shows an entity: a view with its color.
function Crowd.New(kind)
  local self = setmetatable({
    kind = kind, views = {}, positions = Array(3 * COUNT), masks = Array(COUNT, WAITS), scales = Array(COUNT, 2),
    toLoad = Array(COUNT + 1), toUnload = Array(COUNT + 1), arrivals = Array(2), marches = {0, 0, 1, 6},
    record = Array(6), indexer = {100000 + ARMY}, engineEntities = Array(COUNT),
    offsets = Array(COUNT, BANNER_OFFSETS), transforms = CS.scenix.TransformList(COUNT),
    banner = scenario.Load "map/banner",
  }, Crowd)
  picture.Grid(kind.offset, 0, function(x, z, e) self.positions[3 * e - 2], self.positions[3 * e] = x, z end)
  self.positions[3 * ARMY] = -500
  for e = 1, COUNT do
    self.transforms:Add(nil)
    if IsBanner(e) then self.masks[e], self.scales[e] = WAITS + FACES_CAMERA, BANNER_SIZE end
  end

  self:PinPoints()
  kind.System "LuaEntityMovementSystem":PinLuaTable(
      self.record, {1}, self.positions, self.masks, self.indexer, function() self.marches[2] = Level() end,
      self.marches, self.arrivals)
  local parameters = {COUNT, 0, 0, 1}
  kind.System "LuaEntityCulling":PinLuaTable(
      self.positions, self.scales, Array(COUNT, 2), Array(COUNT, 10 * kind.highestLevel + 1), self.masks, Array(COUNT),
      self.indexer, function() parameters[3] = Level() end, self.toLoad, self.toUnload, Array(COUNT + 1), parameters)
  kind.PinPlacement(self)
  scenario.EachFrame(function() self:Update() end)
  return self
end

function Crowd:Show(e)
  if not IsBanner(e) then return self.kind.Show(self, e) end
  local banner = CS.scenix.SceneObject.Instantiate(self.banner)
  self.transforms:Set(e - 1, banner.transform)
  return {banner = banner, color = "yellow"}
end

function Crowd:Hide(e)
  self.transforms:Set(e - 1, nil)
  if IsBanner(e) then
    CS.scenix.Object.Destroy(self.views[e].banner)
  else
    self.kind.Hide(self, e, self.views[e])
  end
  self.views[e] = nil
end

function Crowd:Update()
  local masks = self.masks
  for i = 2, self.toLoad[1] + 1 do
    local e = self.toLoad[i]
    scenario.Check(not self.views[e], "an entity is loaded once")
    masks[e] = bit.bor(masks[e] - WAITS, LOADED, DIRTY)
    self.views[e] = self:Show(e)
  end
  for i = 2, self.toUnload[1] + 1 do
    local e = self.toUnload[i]
    masks[e] = masks[e] - LOADED + WAITS
    self:Hide(e)
  end
  self.toLoad[1], self.toUnload[1] = 0, 0
  if self.arrivals[1] > 0 then self.arrivals[1], self.marches[1] = 0, 0 end
end

-- From out of sight into it.
function Crowd:March(toX, toZ)
  local now, record = CS.scenix.Time.time, self.record
  record[1], record[2] = ARMY_HANDLE, 2 * 10000 + 2
  record[3], record[4] = now, toZ * 1e12 + (toX - 90) * 1e4
  record[5], record[6] = now + 0.5, toZ * 1e12 + toX * 1e4
  self.marches[1] = 1
  scenario.Until(function() return self.marches[1] == 0 end)
  scenario.Frames(3)
  scenario.Equal({self.positions[3 * ARMY - 2], self.positions[3 * ARMY]}, {toX, toZ}, "the army's place")
  self.kind.CheckArmy(self.views[ARMY])
end

local function CheckBanner(transform, x, z)
  local viewHeight = picture.ViewHeight(x, z)
  local drop = Level() > BANNER_LEVEL and 3 or 40 / CS.scenix.Screen.height * viewHeight
  scenario.Near(transform.localScale.x, BANNER_SIZE * viewHeight / 12.8, "the size of a banner")
  scenario.Near(transform.position, {x, 0, z - drop}, "the place of a banner")
  return z - drop
end

-- Gives the number of those in the picture.
function Crowd:Check(ColorAt)
  local seen, isInRange = 0, Level() <= self.kind.highestLevel
  for e = 1, COUNT do
    local x, z, view = self.positions[3 * e - 2], self.positions[3 * e], self.views[e]
    local beyond, what = picture.Beyond(x, z), ("%s %d"):format(self.kind.name, e)
    if beyond > 15 then scenario.Check(not view, what .. " is unloaded") end
    if beyond < -1 and isInRange then
      if view.banner then z = CheckBanner(view.banner.transform, x, z) end
      if picture.Beyond(x, z) < -1 then scenario.Equal(ColorAt(x, z), view.color, "the colour of " .. what) end
      seen = seen + 1
    elseif beyond < -1 then
      scenario.Equal(ColorAt(x, z), "black", "the colour where " .. what .. " isn't shown")
    end
  end
  local eye = CS.scenix.Camera.main.transform.position
  picture.Grid(0, 0, function(x, z, n)
    local way = math.max(math.abs(x - eye.x), math.abs(z - eye.z))
    if way < 38 or way > 84 then scenario.Equal(self.points[n], way < 38 and 4 or 0, "what point " .. n .. " has") end
  end)
  return seen
end

return Crowd
