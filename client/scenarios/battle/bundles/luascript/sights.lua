-- What a whole battle of the field shows at some moment: a test for each kind of track and of step.
local report = require "report"
local scenario = require "scenario"
local engine = CS.scenix
local Battle, Time = CS.Druv.Battle, engine.Time

local player

local function Node(id) return player:GetRole(id).node end
local function Card(id) return Node(id).card end
local function Skin(id) return Card(id).skinnedMeshes[1].sharedMaterial end
local function Shown(name) return engine.SceneObject.Find(name .. "(Clone)") end
local function Part(name) return player.hub.transform:Find(name).sceneObject end

local function IsNear(a, b) return math.abs(a - b) < 0.001 end
local function Distance(a, b) return math.sqrt((a.x - b.x) ^ 2 + (a.y - b.y) ^ 2 + (a.z - b.z) ^ 2) end

local function IsAt(object, other)
  local a, b = object.transform.position, other.transform.position
  return math.abs(a.x - b.x) + math.abs(a.y - b.y) < 0.01
end

local function IsOn(name, holder)
  local effect = Shown(name)
  return effect and effect.transform.parent == holder.transform
end

local function Says(object, words)
  local text = object and object:GetComponentInChildren(engine.UIText)
  return text and text.text == words
end

local function Floats(words)
  for _, text in ipairs(player.hub.textManager.textList) do
    if text.root.activeSelf and Says(text.root, words) then return true end
  end
end

local function Sounds(id, name)
  local source = player:GetRole(id).audio
  return source.isPlaying and source.clip.name == name
end

local function Width(image) return image.sceneObject:GetComponent(engine.UIRectangle).size.x end
local function Icons(id) return Part("CanvasBuff/Row_" .. id).transform.childCount end

local TRACKS = {
  ["a move attack"] = function()
    local attacker, target = Card(0), Card(6)
    return IsAt(attacker, Node(6)) and
           attacker.transform.localScale.x == target.transform.localScale.x / target.config.size
  end,
  ["an animator's trigger"] = function() return Card(0).animator:GetInteger "Skill" == 7 end,
  ["an animator's speed"] = function() return Card(0).animator.speed == 3 end,
  ["a flash"] = function() return IsOn("Flash", Node(6)) end,
  ["a spawned effect"] = function() return IsOn("Dust", Card(8)) end,
  ["cracks"] = function() return Shown "Cracks" end,
  ["a shake"] = function() return player.hub.sceneObject:GetComponent(engine.Animator):GetBool "Born" end,
  ["a sound"] = function() return Sounds(0, "whoosh") end,
  ["a hit's sound"] = function() return Sounds(0, "clang") end,
  ["a flight"] = function()
    local bolt = Shown "Bolt"
    if not bolt then return end
    local burst, trail = bolt.transform:Find "Burst".position, bolt.transform:Find "Trail"
    return burst == Card(6):GetShoujiPoint() and trail.position.x == Card(2):GetShifaPoint().x and
           IsNear(trail.localScale.z, Distance(trail.position, burst) / 5)
  end,
  ["a pose"] = function() return Card(2).transform:Find "Body".localPosition.y < -0.5 end,
  ["a hop"] = function() return Node(2).transform.localPosition.y > -1 end,
  ["slow motion"] = function() return Time.timeScale == 0.5 end,
  ["bullet time"] = function() return Time.timeScale < 0.4 end,
  ["a fading bar"] = function() return Node(2).Hud.hp_bar.color.a < 0.2 end,
  ["a tint"] = function() return Skin(2).color.r == 1 and Skin(2).color.g < 0.5 end,
  ["a tint by reference"] = function() return Skin(2).color.b == 1 and Skin(2).color.r < 0.5 end,
  ["a glow"] = function() return Skin(2):GetFloat "_SelfLightness" > 0.5 end,
  ["an object by reference"] = function() return IsOn("Halo", Card(2)) end,
  ["controlled objects"] = function() return Part "Lantern".activeSelf and Part "Torch".activeSelf end,
  ["a camera's shot"] = function()
    local live = player.hub.battleCamera.sceneObject:GetComponent(engine.CameraBrain).liveCamera
    return live and live.name == "CloseUp"
  end,
  ["a jump out"] = function() return Card(5).avatar and Card(5).avatar.sceneObject.activeInHierarchy end,
  ["the cinematic"] = function()
    local films, scene = player.hub.outsideManager, Battle.BattleOutsideScene.instance
    return films._canvasGroup.alpha == 1 and scene.m_camera.target == films.image.texture and
           player.transform:Find "Spot".sceneObject.activeSelf
  end,
  ["a flinch"] = function() return Node(6).transform.localScale.x < 0.9 end,
  ["greyness"] = function() return IsNear(Skin(8):GetFloat "_Grayness", 0.4) end,
  ["a dissolving hero"] = function() return Skin(1):GetFloat "_SliceAmount" > 0.5 end,
}

local STEPS = {
  ["the prelude"] = function() return player.eventDirector.time > 0 end,
  ["a dialog"] = function() return Says(Shown "Dialog", "Halt!") end,
  ["a cartoon"] = function()
    local cartoon = Shown "Cartoon"
    return cartoon and cartoon:GetComponentInChildren(engine.UIRawImage).texture
  end,
  ["a narration"] = function() return Says(Shown "Narration", "So it ended.") end,
  ["a mask"] = function() return Shown "Mask" end,
  ["a line"] = function() return Says(Shown "Line", "Charge!") end,
  ["a static bubble"] = function()
    local motto = Part "CanvasTalkingBubble/Motto_7"
    return motto.activeSelf and Says(motto, "motto 5")
  end,
  ["a banner"] = function() return Says(Shown "skillinfo_small", "Thunder") end,
  ["a shortened number"] = function() return Floats "-300k" end,
  ["a second hit's number"] = function()
    if not Floats "-150" then return false end
    scenario.Check(not Floats "-100", "hits of one skill share a growing text")
    return true
  end,
  ["a lagging bar"] = function()
    local bar = Node(6).Hud
    return Width(bar.hp_bar) == 150 and Width(bar.hp_di) > 150
  end,
  ["full energy and a shield"] = function()
    local bar = Node(0).Hud
    return bar.effect and bar.sp == 200 and Width(bar.sp_bar) == 40 and Width(bar.mp_bar) == 200
  end,
  ["low health"] = function() return Node(9).Hud.hpWarningEffect end,
  ["buff icons"] = function() return Icons(6) == 2 end,
  ["the end of buffs"] = function()
    return player.CurrentRound == 3 and Icons(6) == 0 and not Shown "Burning"
  end,
  ["a short effect"] = function()
    return Shown "Spark" and Shown "Spark".transform.position == Card(8):GetBuffHeadPoint()
  end,
  ["a lasting effect"] = function()
    return IsOn("Burning", Card(6)) and Shown "Burning".transform.position == Card(6):GetBuffHeadPoint()
  end,
  ["a winning streak"] = function() return IsOn("Streak", engine.SceneObject.Find "CanvasBelowHUD") end,
  ["the effect before a highlight"] = function() return Shown "Release" end,
  ["a highlight"] = function()
    local grey = Skin(3):GetFloat "_Grayness"
    return grey > 0.9 and Skin(5):GetFloat "_Grayness" == 0 and
           IsNear(player.backgroundLoader.renderer.color.r, 1 - 0.7 * grey)
  end,
  ["a death"] = function() return not Card(1).sceneObject.activeSelf end,
  ["a summon"] = function()
    local card = Card(report.SUMMON)
    return card.sceneObject.activeInHierarchy and card.standEffectObject and
           Skin(report.SUMMON):GetFloat "_SliceAmount" == 0
  end,
}

local sights = {}
local missed = {}

function sights.Begin(battlePlayer)
  player, missed = battlePlayer, {}
  for _, tests in ipairs{TRACKS, STEPS} do
    for name, test in pairs(tests) do missed[name] = test end
  end
end

function sights.Look()
  for name, test in pairs(missed) do
    if test() then missed[name] = nil end
  end
end

-- Ends the watch, and names what it hasn't seen.
function sights.End()
  local names = {}
  for name in pairs(missed) do names[#names + 1] = name end
  table.sort(names)
  missed = {}
  return names
end

-- How the battle stands, in all that a play changes.
function sights.State(battlePlayer)
  player = battlePlayer
  local state = {sky = player.backgroundLoader.renderer.color.r, speed = Time.timeScale}
  for _, team in ipairs{player.roles, player.weapons} do
    for id, role in pairs(team) do
      local card, bar = role.node.card, role.node.Hud
      state["role " .. id] = card and {
        place = tostring(card.transform.position), size = tostring(card.transform.lossyScale),
        head = tostring(card:GetAnchorPoint()), shown = card.sceneObject.activeInHierarchy,
        speed = card.animator.speed, color = tostring(Skin(id).color),
        grey = Skin(id):GetFloat "_Grayness", dissolved = Skin(id):GetFloat "_SliceAmount",
        lit = Skin(id):GetFloat "_SelfLightness", dead = role:IsDead(),
        bar = bar and {bar.hp, bar.data.hp_max, bar.mp, bar.sp, bar.sceneObject.activeSelf, Icons(id)}}
    end
  end
  return state
end

return sights
