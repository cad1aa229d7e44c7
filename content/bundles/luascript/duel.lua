-- A battle that the server has fought. Its report is described to the battle player, which loads
-- what it needs, replays it, and tells what happens.
local GameObjectPool = CS.Druv.Base.GameObjectPool

local NAMES = {[0] = "the hero", [6] = "the guard"}  -- by their positions, which are their ids too
local REPORT = {{from = 6, to = 0, damage = 20}, {from = 0, to = 6, damage = 100}}

local function Describe(player)
  player:BattleBegin("duel/layout")
  for position in pairs(NAMES) do player:RegisterActor(position, position, "duel/fighter") end
  for index, hit in ipairs(REPORT) do
    player:BeginSkill(hit.from, {hit.to}, "duel/strike", index)
    player:AppendCountDamage(hit.to, hit.from, hit.damage, 0)  -- at the timeline's hit number 0
    player:EndSkill()
  end
end

local duel = {}

function duel.Fight()
  GameObjectPool.GetAsync("duel/player", "", function(object)
    object:SetActive(true)
    local player = CS.Druv.Battle.BattlePlayer.Instance
    player:RegisterLoadingCompleteHandler(function() player:Play() end)
    player:RegisterOnHpChangedHandler(function(damage, from, to)
      print(NAMES[from] .. " takes " .. damage .. " health from " .. NAMES[to])
    end)
    player:RegisterBattleEventHandler(function(event)
      if event ~= "BattleEnd" then return end
      print "the duel is over"
      player:ClearBattle()
    end)
    Describe(player)
    player:Load()
  end)
end

return duel
