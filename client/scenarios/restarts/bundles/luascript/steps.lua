-- Has the game restart once more in each step of a restart, and of the start that follows. Every time one
-- game of one version has to come, also when the old one holds a scene back.
local scenario = require "scenario"
local restart = require "restart"
local Base, Script, Updater, Restart = CS.Druv.Base, CS.Druv.Script, CS.AssetsUpdator, CS.GameReStart
local SceneObject, Scenes = CS.scenix.SceneObject, CS.scenix.Scenes
local Life = CS.GameObjectLifeTest

local isReached

local function Again()
  isReached = true
  restart()
end

-- Once, in place of a private step or a callback.
local function InPlaceOf(class, method)
  return function()
    hotfix(class, method, function()
      hotfix(class, method, nil)
      Again()
    end)
  end
end

-- Once, before the method does its work.
local function Before(class, method)
  return function()
    hotfix(class, method, function(...)
      hotfix(class, method, nil)
      Again()
      return class[method](...)
    end)
  end
end

local function At(callback, isKept)
  return function()
    local object = SceneObject.Create "Old"
    object:AddComponent(Life)
    if isKept then object:KeepAcrossScenes() end
    InPlaceOf(Life, callback)()
  end
end

local STEPS = {
  {"a callback", function() Restart.Instance:RegisterCallback(Again) end},
  {"the restart's own callback", function() Restart.Instance:ExecuteCallbacks(Again) end},
  {"an object's OnDisable", At "OnDisable"},
  {"an object's OnDestroy", At "OnDestroy"},
  {"a kept object's OnDestroy", At("OnDestroy", true)},
  {"the clean-up", Before(Base.AssetLoader, "CleanupStaticVariables")},
  {"the main loop's end", InPlaceOf(Script.MainLoop, "OnDestroy")},
  {"LuaManager.Awake", InPlaceOf(Script.LuaManager, "Awake")},
  {"LuaManager.SetLuaGlobals", InPlaceOf(Script.LuaManager, "SetLuaGlobals")},
  {"AssetsUpdator.Awake", InPlaceOf(Updater, "Awake")},
  {"AssetLoader.Awake", InPlaceOf(Base.AssetLoader, "Awake")},
}
for _, method in ipairs {"ClearBehvScriptStaticData", "OnLoadAndClearData", "ClearDontDestroyObj", "LoadScene"} do
  STEPS[#STEPS + 1] = {"GameReStart." .. method, Before(Restart, method)}
end
for _, method in ipairs {"CheckAgreePri", "Init", "FindAllFontInScene", "InitStart", "CheckUpdateFileTxt", "Load",
                         "ParseUpdateJson", "SetOldResVersion", "UpdateRes", "PrepareHashCheck",
                         "OnUpdateCompleted"} do
  STEPS[#STEPS + 1] = {"AssetsUpdator." .. method, Before(Updater, method)}
end

local function CheckVersion(version)
  scenario.Equal({require "edition", scenario.Load("art/note.txt").text, Base.OldResVersionManager.currentOldResVersion},
                 {version, "note " .. version, version}, "the versions")
end

-- A scene that waits for a permission that never comes.
local function HoldScene()
  held = Scenes.LoadAsync "GameApp"
  held:SetActivationAllowed(false)
end

return function()
  CheckVersion(1)
  Before(Updater, "UpdateRes")()
  scenario.Restart(function() require "upgrade".Check() end)
  CheckVersion(2)
  for round = 1, 2 do
    for _, step in ipairs(STEPS) do
      local name, prepare = step[1], step[2]
      print("round " .. round .. ": " .. name)
      isReached = false
      if round == 2 then HoldScene() end
      local starts = scenario.starts
      prepare()
      scenario.Restart(restart)
      scenario.Check(isReached, name .. " comes")
      CheckVersion(2)
      scenario.Frames(5)
      scenario.Equal(scenario.starts, starts + 1, "the starts after " .. name)
    end
  end
end
