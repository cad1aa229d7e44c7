-- The battles of the story, as a game's scripts describe them from the server's reports.
local Battle = CS.Druv.Battle

local report = {SUMMON = 20, WEAPON = 13}

local BANNER_COLORS = {{0, 0, 0, 1}, {1, 1, 1, 1}, {0, 0, 1, 1}}

-- A hero's id is his position.
local function Enlist(player, first, last)
  for id = first, last do
    player:RegisterActor(id, id, "hero.prefab")
    player:SetActorHudData(id, 1000, 0, 1000, 100, 30, "ziran", false, 1, false)
    player:SetActorBubbleData(id, "hero " .. id, 3, "brave", "bold", 1, "At your service")
  end
end

local function Hit(player, from, to, damage, segment, isDeadly)
  local reaction = player:AppendAction(to, isDeadly and "skills/die" or "skills/hurt", segment)
  if isDeadly then reaction:SetSkillProperty("die", 1) end
  player:AppendHud(to, -damage, 0, 0, segment, from, damage)
  player:AppendCountDamage(to, from, damage, segment)
end

-- One hit for each of `damages`, in one growing text.
local function Melee(player, from, to, damages, isDeadly)
  player:BeginSkill(from, "skills/melee", 0)
  local text = player:AppendMultiSegmentFloatText()
  for i, damage in ipairs(damages) do
    player:AppendSegmentTargetNew({to}, {to})
    Hit(player, from, to, damage, i - 1, isDeadly and i == #damages)
    player:AppendMultiSegmentFloatTextInfo(to, "damage", "-" .. damage, 0, 0, 0, text, i - 1, "")
  end
end

local function FirstRound(player)
  player:RoundStart(1, 10, 0.2)
  player:AppendTalkingBubble(0, "Charge!", 0, 77)
  player:BeginSkill(7, "skills/summon", 11)
  Melee(player, 0, 6, {100, 150})
  player:AppendHud(0, 0, 100, 200, 0, 0, 0)
  player:AppendAddBuff(6, 5, "fire", 0)
  player:AppendAddBuffArray(6, 6, "ice", 0)
  player:AppendAddSustainedBuffFx(6, 5, 1, "effects/burning", 0, 0)
  Melee(player, 0, 8, {50})  -- cuts his skill before, on its way back
  player:AppendBuffFx(8, "spark.prefab", 0)
  Melee(player, 9, 1, {1000}, true)
  player:AppendWinningStreak(9, 1, "effects/streak", 0.1, 0, 0, 0)
  player:RoundEnd(19)
end

local function SecondRound(player, mayGoOn)
  player:RoundStart(2, 20, 0.2)
  player:SetupSuspend(2, "mask.prefab")
  player:InsertNormalSkillDetail(2, "skills/spell", "Thunder", BANNER_COLORS, "")
  player:BeginSkill(2, {6, 10, 11}, "skills/spell", 21)
  for _, id in ipairs{6, 10, 11} do Hit(player, 2, id, 300, 0) end
  player:AppendFloatText(10, "damage", "-300000", 0, 0, 10, 0, nil)
  player:AppendDimEffect(2, {6}, Battle.EpisodeDim.Operation.Dim, 0)
  player:AppendRolePropChange(2, 0, 4, 1, 2, 3)
  player:AppendReviveEpisode(2, {1}, 0)
  player:RoundEnd(29)
  player:AppendModifyHp(1, 500, 0)
  player:AppendModifyMaxHp(3, 400, 0)
  player:AppendModifyMaxHp(4, 1500, 0)
  player:AppendRemoveBuff(6, 5, 0)
  player:AppendRemoveBuffArray(6, 6, "ice", 0)
  player:AppendRemoveSustainedBuffFx(6, 5, 1, 0)
  player:SetupCutscene("shows/cartoon")
  player:SetupSuspendNew(5, "mask.prefab", function() return not mayGoOn() end)
end

local function ThirdRound(player)
  player:RoundStart(3, 30, 0.2)
  player:InsertHightLight(5, true)
  player:InsertHightLight(5, false)
  player:BeginSkill(5, {7}, "skills/ultimate", 31)
  Hit(player, 5, 7, 1000, 0, true)  -- and his summon with him
  player:WeaponPowerChange(report.WEAPON, 0, 60, 0)
  player:BeginSkill(report.WEAPON, {9}, "strike", 32)
  Hit(player, report.WEAPON, 9, 800, 0)
  player:RoundEnd(39)
end

-- Twelve heroes, a weapon and a summon, in three rounds with every kind of step and track.
function report.Field(player, mayGoOn, onOpening)
  player:BattleBegin(3)
  player:InitializeRandom(11)
  Enlist(player, 0, 11)
  player:RegisterWeapon(report.WEAPON)
  player:RegisterSummoned(report.SUMMON, 7, "spirit.prefab")
  player:SetupContainer(onOpening)
  player:SetupPrelude("opening")
  player:SetupPreludeCutscene("shows/dialog")
  FirstRound(player)
  SecondRound(player, mayGoOn)
  ThirdRound(player)
  player:SetupPostlude("opening")
  player:SetupPostludeCutscene("shows/narration")
end

-- The next team to the right, against those who stand to the left.
function report.Reinforcements(player)
  Enlist(player, 6, 7)
  Melee(player, 0, 7, {400, 100})
end

local function EnterLair(player, health, most, layers, isBoss)
  player:BattleBegin(9, 4)
  player:InitializeRandom(12)
  Enlist(player, 0, 5)
  player:RegisterActor(7, 7, "hero.prefab")
  player:SetActorHudData(7, health, 0, most, 100, 99, "duoluo", false, layers, isBoss)
end

function report.Lair(player)
  EnterLair(player, 0, 5000, 2, true)
  player:SetActorBossHpData(7, 0, 1000)
  player:SetActorBossHpData(7, 1000, 5000)
  player:BeginSkill(1, {7}, "skills/storm", 0)
  Melee(player, 0, 7, {700, 600})
end

-- One with three bars of health, one above the other.
function report.Giant(player)
  EnterLair(player, 3000, 3000, 3, false)
  Melee(player, 0, 7, {700, 600})
end

return report
