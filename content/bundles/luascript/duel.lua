-- A battle that the server has fought. Its report is described to the battle player, which loads
-- what it needs, replays it, and tells what happens.
local GameObjectPool = CS.Druv.Base.GameObjectPool
local pictures = require "pictures"

local HERO, GUARD = 0, 6  -- their positions, which are their ids too
local FIGHTERS = {
  [HERO] = {name = "the hero", model = "duel/hero", health = 100},
  [GUARD] = {name = "the guard", model = "duel/guard", health = 150},
}
local REPORT = {{from = GUARD, to = HERO, damage = 20}, {from = HERO, to = GUARD, damage = 100}}

local function Describe(player)
  player:BattleBegin("duel/layout")
  for id, fighter in pairs(FIGHTERS) do
    player:RegisterActor(id, id, fighter.model)
    player:SetActorHudData(id, fighter.health, 30, fighter.health, 100, 1, "", false, 1, false)
  end
  for index, hit in ipairs(REPORT) do
    player:BeginSkill(hit.from, {hit.to}, "duel/strike", index)
    -- All of this happens at the timeline's hit number 0.
    player:AppendHud(hit.to, -hit.damage, 0, 0, 0, hit.from, hit.damage)
    player:AppendFloatText(hit.to, "damage", "-" .. hit.damage, 0, 0, 420, 0, "")
    player:AppendCountDamage(hit.to, hit.from, hit.damage, 0)
    player:EndSkill()
  end
end

local duel = {}
local player, onOver  -- one player shows all duels

local function Begin()
  Describe(player)
  player:Load()
end

local function Listen()
  player:RegisterLoadingCompleteHandler(function() player:Play() end)
  player:RegisterOnHpChangedHandler(function(damage, from, to)
    print(FIGHTERS[from].name .. " takes " .. damage .. " health from " .. FIGHTERS[to].name)
  end)
  -- The timeline's own event, a moment after the hit, with its caster and targets.
  player:RegisterOnLuaCallbackHandler(function(event)
    if event == ("struck#%d#%d"):format(HERO, GUARD) then pictures.Take "duel" end
  end)
  player:RegisterBattleEventHandler(function(event)
    if event ~= "BattleEnd" then return end
    print "the duel is over"
    player:ClearBattle()
    onOver()
  end)
end

function duel.Fight(onFinished)
  onOver = onFinished
  if player then return Begin() end
  GameObjectPool.GetAsync("duel/player", "", function(object)
    object:SetActive(true)
    player = CS.Druv.Battle.BattlePlayer.Instance
    Listen()
    Begin()
  end)
end

return duel
