-- A small game loop that shows what scripts can call. It prints what it does.
local Base = CS.Druv.Base
local Script = CS.Druv.Script

local game = {}
local heroes = {}
local seconds = 0

-- Something happens every second: a timer answers after how long it wants to be called again.
local function March()
  local clock = Script.BaseObject()
  local steps = 0
  clock:AddTimer(0.2, function()
    steps = steps + 1
    print("step " .. steps)
    if steps == 3 then
      Base.MessageManager.Broadcast("camp")
      return -1
    end
    return 0.2
  end)
end

-- Heroes come out of a pool and go back to it.
local function CallHeroes(count)
  for i = 1, count do
    Base.GameObjectPool.GetAsync("art/hero", "", function(hero, fromCache)
      hero:SetActive(true)
      heroes[i] = hero
      print("hero " .. i .. " comes, used before: " .. tostring(fromCache))
    end)
  end
end

local function Camp()
  print("the heroes camp")
  for i, hero in pairs(heroes) do
    Base.GameObjectPool.Release(hero)
    heroes[i] = nil
  end
end

-- This bundle doesn't ship: it is downloaded when it is asked for, and kept.
local function TellStory()
  Base.AssetLoader.LoadAssetAsync("art/late/story.txt", "", function(story)
    print("story: " .. (story and story.text or "none"))
  end)
end

-- Any method of the game's classes can be replaced while it runs.
local function FixSeason()
  local Season = Base.SeasonManager
  print("season " .. Season.GetCurrentSeason())
  hotfix(Season, "GetCurrentSeason", function() return 7 end)
  print("season " .. Season.GetCurrentSeason() .. " after the fix")
  hotfix(Season, "GetCurrentSeason", nil)
end

function game.Start()
  print("the game starts")
  Base.MessageManager.AddListener("camp", Camp)
  Script.MainLoop.Instance:RegisterApplicationPauseHandler(function(paused)
    print(paused and "paused" or "resumed")
  end)
  March()
  CallHeroes(2)
  TellStory()
  if hotfix then FixSeason() end
end

function game.Update(delta)
  local before = math.floor(seconds)
  seconds = seconds + delta
  if math.floor(seconds) > before then print("second " .. math.floor(seconds)) end
end

function game.Back(isSecond)
  print(isSecond and "back twice: the game would end here" or "back")
end

return game
