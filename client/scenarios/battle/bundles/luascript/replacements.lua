-- Battles are fought while groups of the client's methods are replaced, and after each group as the
-- client is written. The settings: "manner" is what stands in for the methods, "groups" are their
-- names: "Class.One Class.Two;Class.Three". It tells the test "replaced GROUP" and "called METHOD".
local scenario = require "scenario"
local report = require "report"
local restart = require "restart"  -- while the game starts over it can't be loaded
local engine = CS.scenix

local MOST_FRAMES = 3000  -- for a battle while methods are replaced
local MOST_BATTLES = 8
local PATIENCE = 30       -- seconds for a battle afterwards

local player

-- Whatever methods do now, the story itself goes on: this runs by the engine alone.
local function RunBesideTheGame(body)
  local thread, runner = coroutine.create(body), nil
  local function Resume()
    if coroutine.status(thread) ~= "suspended" then return end
    local isGood, failure = coroutine.resume(thread)
    if not isGood then pcall(scenario.Fail, debug.traceback(thread, tostring(failure))) end
  end
  while coroutine.status(thread) ~= "dead" do
    if not runner or not runner:IsRunning() then runner = engine.Tween.Run(nil, 1e9, Resume) end
    coroutine.yield()
  end
end

local function Load(bundle)
  local asset = scenario.Call(function(done) CS.Druv.Base.AssetLoader.LoadAssetAsync(bundle, "", done) end)
  return asset or error(bundle .. " can't be loaded")
end

local function Battle()
  local hasLoaded, hasEnded = false, false
  for kind = 0, 9 do CS.Druv.Base.GameObjectPool.GetPrefabPool():SetActive(kind, true) end
  if not engine.SceneObject.Find "UIRoot" then
    engine.SceneObject.Instantiate(Load "stages/screens").name = "UIRoot"
  end
  player = engine.SceneObject.Instantiate(Load "stages/player"):GetComponent(CS.Druv.Battle.BattlePlayer)
  player:RegisterLoadingCompleteHandler(function() hasLoaded = true end)
  player:RegisterBattleEventHandler(function(event) hasEnded = hasEnded or event == "BattleEnd" end)
  report.Field(player, function() return true end, function() end)
  player:Load()
  scenario.Await(function() return hasLoaded end)
  player:Play()
  while not hasEnded do
    scenario.Tap(500, 500)
    scenario.Frames(15)
  end
  player:ClearBattle()
end

local function Leave()
  pcall(function() engine.Object.Destroy(player.sceneObject) end)
  player = nil
  coroutine.yield()
  collectgarbage()
end

-- Gives whether a battle was fought to its end, and else why not.
local function Fight(goesOn)
  local thread = coroutine.create(Battle)
  local isGood, failure = true, "it doesn't end"
  while coroutine.status(thread) ~= "dead" and goesOn() do
    isGood, failure = coroutine.resume(thread)
    coroutine.yield()
  end
  local isFought = isGood and coroutine.status(thread) == "dead"
  if not isFought then failure = debug.traceback(thread, tostring(failure)) end
  Leave()
  return isFought, failure
end

local function FightPatiently()
  local last = os.time() + PATIENCE
  return Fight(function() return os.time() <= last end)
end

local restarts = 0
local MANNERS = {
  fails = function() error "the replacement fails" end,
  returns_nothing = function() end,
  clears_the_battle = function() player:ClearBattle() end,
  restarts_the_game = function()
    restarts = restarts + 1
    if restarts <= 3 then restart() end
  end,
}

local isInside = false  -- what a replacement does may call others

-- Gives a function that takes the replacement out, with `onlyIfCalled` unless nobody has called it.
local function Replace(method, manner)
  local class, name = CS, method:match "[^.]*$"
  for part in method:match "(.*)%.":gmatch "[^.]+" do class = class[part] end
  local isCalled = false
  hotfix(class, name, function()
    if not isCalled then
      isCalled = true
      print("called " .. method)
    end
    if manner == MANNERS.fails then manner() end
    if isInside then return end
    isInside = true
    pcall(manner)
    isInside = false
  end)
  return function(onlyIfCalled)
    if isCalled or not onlyIfCalled then hotfix(class, name, nil) end
  end
end

-- When no battle comes to its end, what was called may keep the others from being called.
local function FightOn(restore)
  for _ = 1, MOST_BATTLES do
    local frames = 0
    restarts = 0
    local isFought = Fight(function()
      frames = frames + 1
      return frames < MOST_FRAMES
    end)
    if isFought then return end
    for _, each in ipairs(restore) do each(true) end
  end
end

local function ReplaceAll(methods, manner)
  local restore = {}
  for method in methods:gmatch "[^ ;]+" do restore[#restore + 1] = Replace(method, manner) end
  return restore
end

-- A battle, and a start of the game.
local function PlayWithout(methods, manner)
  local restore = ReplaceAll(methods, manner)
  FightOn(restore)
  for _, each in ipairs(restore) do each() end
  restore = ReplaceAll(methods, manner)
  local starts, frames = scenario.starts, 0
  pcall(restart)
  repeat
    frames = frames + 1
    coroutine.yield()
  until scenario.starts > starts and frames > 100 or frames == MOST_FRAMES
  for _, each in ipairs(restore) do each() end
  if scenario.starts == starts then scenario.Restart(restart) end
end

return function()
  local manner = MANNERS[scenario.Setting "manner"]
  RunBesideTheGame(function()
    for methods in scenario.Setting "groups":gmatch "[^;]+" do
      print("replaced " .. methods)
      PlayWithout(methods, manner)
      if not FightPatiently() then
        print "the game is started over"
        scenario.Restart(restart)
        local isFought, failure = FightPatiently()
        if not isFought then scenario.Fail("the game doesn't play on: " .. failure) end
      end
    end
    ReplaceAll(scenario.Setting "groups", manner)  -- the client ends with them
    scenario.End()
  end)
end
