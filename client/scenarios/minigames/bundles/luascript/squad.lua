-- The scripts of a casual game's objects, by their luaName. A hero shoots at the nearest enemy, one
-- bullet at a time; his first shot goes astray.
local Pelvar, Squad = CS.CasualGame.lib_Pelvar, CS.hxsquadsally
local TulmGame = Pelvar.TulmG.TulmGame

local squad = {}
local hero, enemy, bullet = {}, {}, {}
local scripts = {hero = hero, enemy = enemy, bullet = bullet}
local play  -- what has happened in this one

function hero:Begin()
  Squad.LookAtTargetSystem.Instance:RegisterSoldier(self.transform, 20)
  self.bullets = Squad.BulletSystem.Instance
  TulmGame.SubAcion(self.behv, function()
    play.fallen = play.fallen + 1
    if play.fallen == 2 then play.Finish() end
  end, "fallen")
end

function hero:Update()
  local target = Squad.LookAtTargetSystem.Instance:GetSoldierTarget(self.transform)
  if not target or self.shot and self.shot.activeInHierarchy then return end
  if Pelvar.LuaBehvExt.GetLuaComp(target, "enemy").health == 0 then return end  -- just fallen
  local way = #play.shots == 0 and {0, 6, 0} or target.position
  self.shot = TulmGame.PoolObject("bullet")
  self.bullets:RegisterBullet(self.shot.transform, 1, way)
  table.insert(play.shots, self.shot)
end

enemy._DefineList = {{name = "health", type = Pelvar.LuaData.Int32Type}}

function enemy:Begin() Squad.LookAtTargetSystem.Instance:RegisterEnemy(self.transform, 20) end

function enemy:Hit()
  table.insert(play.hits, self.object.name)
  self.health = self.health - 1
  if self.health > 0 then return end
  Squad.LookAtTargetSystem.Instance:UnregisterEnemey(self.transform)
  TulmGame.DestroyTulm(self.object)
  TulmGame.FireAction "fallen"
end

function bullet:Begin() self.bullets = Squad.BulletSystem.Instance end
function bullet:OnDisable() self.bullets:UnregisterBullet(self.transform) end

function bullet:OnTriggerEnter(other)
  TulmGame.ReturnObject(self.object)
  Pelvar.LuaBehvExt.GetLuaComp(other, "enemy"):Hit()
end

local function MakeScript(object)
  local behv = object:GetComponent(Pelvar.LuaBehv)
  local script = {behv = behv, object = object, transform = object.transform}
  for name, member in pairs(scripts[behv.luaName]) do script[name] = member end
  behv.luaComp = script
  if behv.luaData then behv.luaData:InitLua(script) end
  script:Begin()
  behv.luaBehaviour:BindLuaTable(script)
  behv.luaBehaviour.enabled = true
end

-- For the root of a scene that isn't inited yet.
function squad.Begin(root, finish)
  play = {shots = {}, hits = {}, fallen = 0, Finish = finish}
  root.createLuaComponentDel = MakeScript
  return play
end

return squad
