-- Heroes on the march. For the way each has an object out of the pool, which a timer moves.
local BaseObject = CS.Druv.Script.BaseObject
local GameObjectPool = CS.Druv.Base.GameObjectPool
local MessageManager = CS.Druv.Base.MessageManager

local LEAGUES = 3

local function Walk(hero, object)
  local league = 0
  BaseObject():AddTimer(hero.pace, function()
    league = league + 1
    object.transform.localPosition = {league, 0, 0}
    if league < LEAGUES then return hero.pace end  -- after so many seconds it is called again

    print(hero.name .. " arrives")
    GameObjectPool.Release(object)
    MessageManager.Broadcast "arrived"
    return -1  -- never again
  end)
end

local march = {}

function march.Begin(hero)
  GameObjectPool.GetAsync("art/hero", "", function(object, wasUsed)
    print(hero.name .. " sets out with " .. (wasUsed and "a used" or "a new") .. " object")
    object.name = hero.name
    object:SetActive(true)
    Walk(hero, object)
  end)
end

return march
