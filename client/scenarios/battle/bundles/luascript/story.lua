-- Battles with all pools on: one to its end, replayed, skipped, cleared in its midst, fought anew,
-- and followed by reinforcements, a boss, a hero's show on a screen, and a giant.
local scenario = require "scenario"
local report = require "report"
local sights = require "sights"
local engine = CS.scenix
local Base, Battle = CS.Druv.Base, CS.Druv.Battle
local Equal, Check = scenario.Equal, scenario.Check

local WHOLE = {
  "BattleBegin", "line 41",
  "round 1", "sound 77", "0 hits 6: 100", "energy 0", "buff 5 on 6", "0 hits 6: 150",
  "0 hits 8: 50", "1 dies", "9 hits 1: 1000",
  "round 2", "held by 2", "tap on 2", "2 hits 6: 300", "2 hits 10: 300", "2 hits 11: 300",
  "property 4 of 2", "chant#2#6,10,11",
  "removeBuff#6#5", "removeBuff#6#6", "buff 5 off 6", "held by 5",
  "round 3", "7 dies", "power 0#20", "5 hits 7: 1000",
  "power 60#13", "power 0#13", "13 hits 9: 800",
  "line 42", "BattleEnd"}
local STEP_KINDS = [[Action Container RoundStart RoundEnd Ludus FloatText Hud BuffHud TalkingBubble
  WeaponHub BuffFx BuffFxSustained BuffArrayHud HighLight Dim Cutscene Suspend SuspendNew Hp MaxHp
  CountDamage RoleProp Revive MultiSegmentFloatText WinningStreak]]
local HEALTH = {1000, 500, 1000, 400, 1500, 1000, 450, 0, 950, 200, 700, 700}

-- In the dialog, in a move attack, when the player is to tap, under the banner, in the cartoon, and in
-- the ultimate skill.
local MOMENTS = {"line 41", "0 hits 8: 50", "held by 2", "property 4 of 2", "buff 5 off 6", "5 hits 7: 1000"}
local OWED = {["property 4 of 2"] = "chant#2#6,10,11"}  -- by the timeline that runs then

local player, start  -- `start`: how the field's battle begins
local heard = {}
local mayGoOn = false
local openings = 0

local function Hear(...) heard[#heard + 1] = table.concat{...} end
local function IsLast(what) return heard[#heard] == what end

local function HasHeard(what)
  for _, each in ipairs(heard) do
    if each == what then return true end
  end
end

local function Listen()
  local events = Battle.BattleEvent
  player:RegisterBattleEventHandler(Hear)
  player:RegisterRoundEventHandler(function(round) Hear("round ", round) end)
  player:RegisterOnHpChangedHandler(function(damage, from, to) Hear(from, " hits ", to, ": ", damage) end)
  player:RegisterOnHitHandler(function(_, dealt) Hear("the boss has taken ", dealt) end)
  player:RegisterOnRoleDeadHandler(function(id) Hear(id, " dies") end)
  player:RegisterOnLuaCallbackHandler(function(text) Hear(text) end)
  player:RegisterWeaponPowerEventHandler(function(text) Hear("power ", text) end)
  player:RegisterRolePropChangedHandler(function(id, property) Hear("property ", property, " of ", id) end)
  player:RegisterOnBattleBuffChangeCallbackHandler(function(id, buff, _, isOn)
    Hear("buff ", buff, isOn and " on " or " off ", id)
  end)
  player:RegisterRequireBubbleTextHandler(function(id) return "motto " .. id end)
  events.OnBattleDialog:Add(function(key) Hear("line ", key) end)
  events.OnBubbleShow:Add(function(sound) Hear("sound ", sound) end)
  events.OnBattleSuspend:Add(function(id) Hear("held by ", id) end)
  events.OnClickBattleSuspend:Add(function(id) Hear("tap on ", id) end)
  events.OnBattleMpMaxCallback:Add(function(bar) Hear("energy ", bar.data.id) end)
end

-- What no track binds is the scripts' to name.
local function BindTheRest(director, timeline, action)
  local references = {caster = action.role.roleGO}
  for _, name in ipairs{"Lantern", "Torch", "CloseUp"} do
    references[name] = player.hub.transform:Find(name).sceneObject
  end
  director.references = references
  for _, track in ipairs(timeline.tracks) do
    if #track.children > 0 then
      for i = 1, 2 do track.children[i].clips[1].asset.node = action.role.node end
    end
  end
end

local function SetUp()
  for kind = 0, 9 do Base.GameObjectPool.GetPrefabPool():SetActive(kind, true) end
  Base.Config.EnableJumpOut, Base.Config.EnableCrazingBehaviour = true, true
  engine.SceneObject.Instantiate(scenario.Load "stages/screens").name = "UIRoot"
  player = engine.SceneObject.Instantiate(scenario.Load "stages/player"):GetComponent(Battle.BattlePlayer)
  Battle.BattleEvent.OnRoundActionBind:Add(BindTheRest)
  Listen()
  scenario.EachFrame(sights.Look)
end

local function AwaitStandEffect()
  local summon = player:GetRole(report.SUMMON, false)
  scenario.Await(function() return not summon or summon.node.card.standEffectObject end)
end

local function Load(describe)
  openings = 0
  describe(player, function() return mayGoOn end, function() openings = openings + 1 end)
  local isLoaded = false
  local function OnLoaded() isLoaded = true end
  player:RegisterLoadingCompleteHandler(OnLoaded)
  player:Load()
  scenario.Await(function() return isLoaded end)
  player:UnRegisterLoadingCompleteHandler(OnLoaded)
  AwaitStandEffect()
  player.hub.sceneObject:GetComponent(engine.Animator).controller = scenario.Load "models/moves"
end

-- Plays the player's part until `last` is heard: he taps wherever the battle waits for him.
local function Follow(last)
  while not HasHeard(last) do
    if IsLast "line 41" or IsLast "held by 2" then
      local before = #heard
      scenario.Wait(1)
      Equal(#heard, before, "what was heard while the battle waits")
      scenario.Tap(500, 500)
      scenario.Until(function() return #heard > before end)
    elseif IsLast "held by 5" and not mayGoOn then
      scenario.Wait(1)
      Check(IsLast "held by 5", "the scripts hold the battle up")
      mayGoOn = true
    else
      scenario.Frames()
    end
  end
end

local function Begin(how)
  heard, mayGoOn = {}, false
  player[how](player)
end

local function CheckState(expected, when)
  local state = sights.State(player)
  for key, value in pairs(expected) do Equal(state[key], value, key .. " " .. when) end
end

local function FightUntil(moment)
  Begin "Replay"
  CheckState(start, "at the start of a replay")
  Follow(moment)
  heard = {}
end

local function WatchWhole(how)
  Begin(how)
  CheckState(start, "at the start of " .. how)
  AwaitStandEffect()
  player.hub.sceneObject:GetComponent(engine.Animator):ResetTrigger "Born"
  sights.Begin(player)
  Follow "BattleEnd"
  Equal(heard, WHOLE, "what the scripts heard")
  Equal(sights.End(), {}, "what wasn't seen")
  Equal(openings, 1, "how often the description's callback has run, replays included")
  for id = 0, 11 do
    local role = player:GetRole(id)
    Equal(role.node.Hud.hp, HEALTH[id + 1], "the health of " .. id)
    Equal(role:IsDead(), id == 7, "the death of " .. id)
    Equal(tostring(role.roleGO.transform.position), start["role " .. id].place, "the place of " .. id)
    Equal(role.roleGO.activeSelf, id ~= 7, "whether " .. id .. " is seen")
  end
  Check(player:GetRole(report.SUMMON):IsDead(), "the summon dies with its master")
end

local function OpenIntroduction()
  local bubbles, node = player.hub.bubbleManager, player:GetRole(3).node
  bubbles:Show(node, 1, "")
  Equal(bubbles.bubbleGo.gameObject:GetComponent(Battle.BattleIntroductionBubble).heroName.text, "hero 3")
  scenario.Tap(500, 500)
  Check(not bubbles.bubbleGo, "a tap beside the hero closes his introduction")
end

local function ShowSkillDetail()
  local bubbles = player.hub.bubbleManager
  local collection = bubbles.collection
  collection.skillDetail, collection.CharImage = scenario.Load "shows/detail", scenario.Load "shows/faces"
  bubbles:Show{image = "face", name = "hero 3", skill = "Thunder", desc = "It strikes three."}
  local panel = bubbles.skillDetailBubble
  Equal({panel.Name.text, panel.SkillName.text, panel.SkillDescription.text, panel.CharImg.sprite.name},
        {"hero 3", "Thunder", "It strikes three.", "face"}, "the skill's panel")
  scenario.Until(function() return panel:IsNull() end)
  Check(not bubbles.skillDetailBubble, "the panel leaves by itself")
end

local function CheckGone(names)
  for _, name in ipairs(names) do
    Check(not engine.SceneObject.Find(name .. "(Clone)"), "no " .. name .. " is left")
  end
end

-- What the running timeline owes counts, and nothing else follows.
local function Skip(how, moment)
  FightUntil(moment)
  player[how](player)
  scenario.Tap(500, 500)
  if how == "SkipToPostlude" then Follow "BattleEnd" end
  scenario.Wait(2)
  local expected = how == "Stop" and {"BattleSkip"} or {"line 42", "BattleEnd"}
  if OWED[moment] then table.insert(expected, 1, OWED[moment]) end
  Equal(heard, expected, ("what follows %s at %q"):format(how, moment))
  CheckGone{"Dialog", "Mask", "Cartoon", "Film"}
  scenario.Near(player:GetRole(0).roleGO.transform.localPosition, {0, 0, 0}, "the first attacker's place")
end

local function Clear()
  heard = {}
  player:ClearBattle()
  scenario.Wait(2)
  Equal(heard, {}, "what is heard of a cleared battle")
  CheckGone{"Layout", "Hero", "Spirit", "Sky", "Bolt", "Halo", "Film", "Burning", "Streak", "Dialog", "Mask", "Cartoon"}
end

-- The tracks of "skills/melee" still know the battle's heroes.
local function ShowOnAScreen()
  local spirit = scenario.Load "spirit.prefab"
  local dojo = engine.SceneObject.Find "Dojo":GetComponent(CS.UIAssistant)
  dojo.node:AttachActor(engine.SceneObject.Instantiate(spirit), false, false)
  dojo:RegisterHandler(Hear)
  local podium = engine.SceneObject.Find "Podium":GetComponent(Battle.UIActorNode)
  podium:AttachActor(engine.SceneObject.Instantiate(spirit), false, false)
  scenario.Wait(1)  -- the last attacker is on his way back
  local before = sights.State(player)
  for _ = 1, 2 do
    heard = {}
    dojo:Play(scenario.Load "skills/melee")
    scenario.Wait(0.4)
    CheckState(before, "during a show")
    Follow "PlayEnd"
    Equal(heard, {"PlayBegin", "PlayEnd"}, "what a show tells")

    podium.card:UnloadStandEffect()
    local entrance = engine.SceneObject.Instantiate(scenario.Load "shows/entrance")
    podium:PlayShowUIEffect(entrance)
    Check(entrance:GetComponent(Battle.SkillEffectConfig):GetWaitShowEffect(), "the entrance waits")
    scenario.Wait(0.3)
    scenario.Await(function() return podium.card.standEffectObject end)
  end
  engine.Object.Destroy(dojo.node.card.sceneObject)
  engine.Object.Destroy(podium.card.sceneObject)
end

return function()
  SetUp()
  Load(report.Field)
  start = sights.State(player)
  WatchWhole "Play"
  WatchWhole "Replay"
  FightUntil "round 1"
  OpenIntroduction()
  ShowSkillDetail()

  for _, moment in ipairs(MOMENTS) do
    Skip("Stop", moment)
    Skip("SkipToPostlude", moment)
  end
  WatchWhole "Replay"
  for _, moment in ipairs(MOMENTS) do
    FightUntil(moment)
    local layout = player.hub
    Clear()
    Check(layout:IsNull(), "the layout ends with its battle")
    Load(report.Field)
    WatchWhole "Play"
  end
  player:ClearBattleRightPals()
  for kind in STEP_KINDS:gmatch "%w+" do
    Check(#player.factory:GetPool(Battle["Episode" .. kind]) > 0, "the report has an Episode" .. kind)
  end

  Load(report.Reinforcements)
  for _, how in ipairs{"Play", "Replay"} do
    Begin(how)
    Follow "BattleEnd"
    Equal(player:GetRole(7).node.Hud.hp, 500, "the newcomer's health")
  end
  Clear()

  Load(report.Lair)
  for _, how in ipairs{"Play", "Replay"} do
    Begin(how)
    scenario.Await(function() return player.hub.outsideManager._canvasGroup.alpha == 1 end)  -- the storm's film
    Follow "BattleEnd"
    Equal(heard, {"BattleBegin", "the boss has taken 700", "0 hits 7: 700", "the boss has taken 1300",
                  "0 hits 7: 600", "BattleEnd"}, "what is heard in the lair")
    Equal(player:GetRole(7).node.Hud.targetLayer, 1, "the boss's band")
  end
  ShowOnAScreen()
  Clear()

  Load(report.Giant)
  local bar = player:GetRole(7).node.Hud
  for _, how in ipairs{"Play", "Replay"} do
    Begin(how)
    Equal({bar.currentLayer, bar.currentPercent}, {2, 1}, "where the giant's bar begins")
    Follow "BattleEnd"
    scenario.Wait(1)
    for _, place in ipairs{"target", "current"} do
      Equal(bar[place .. "Layer"], 1, "the layer that the giant's bar has come to")
      scenario.Near(bar[place .. "Percent"], 0.7, "how full that is")
    end
  end
  Clear()
end
