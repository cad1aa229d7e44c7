-- A mini-game whose scripts run in an environment of their own (package/CasualGame/Orchard).
local scenario, host = require "scenario", require "host"
local Base, Help = CS.zerk.MiniGameBase, CS.Druv.Script.LuaVmHelp
local Preload, Manager = CS.MiniGame.Preload, CS.Druv.Base.AssetBundleManager

-- What nobody uses any more.
local function FreeMemory()
  Manager.MEM_UNLOAD_COUNT = 0
  Manager.UnloadAllUnusedBundle(100)
end

-- The game has no use for what a play has left.
local function GiveBack(bundles)
  for _, name in ipairs(bundles) do
    local left = scenario.Check(Manager.GetLoadState(name), name .. " was left")
    if left.m_ReferencedCount > 0 then Manager.UnloadAssetBundle(name, false) end
  end
end

return function()
  for _, language in ipairs {{"English", "Orchard"}, {"German", "Obstgarten"}} do
    local outcome, environment, bundles = {caught = {}}, nil, {}
    host.Play {
      Begin = function(load, send)
        Base.LuaVmManager.Instance:Create(nil)
        environment = Base.LuaVmManager.Instance:GetLuaEnv()
        scenario.Call(function(ready)
          Help.Call(environment, "Orchard.Open", {language[1], outcome, load, send, ready})
        end)
        FreeMemory()
        local manifest = Preload.MiniGameAssetBundleManager.Instance.assetBundleManifest
        for _, name in ipairs(manifest.assetbundles) do
          if name:find "^orchard/" then table.insert(bundles, name) end
        end
      end,
      -- The mini-game's own scripts are running: they have said "Finish".
      Close = function()
        Help.Call(environment, "Orchard.Close", {})
        Base.LuaVmManager.Dispose()
      end,
    }
    GiveBack(bundles)
    scenario.Equal(Orchard, nil, "the mini-game's global in the main environment")
    scenario.Equal(outcome.openings, 1, "the number of openings that its environment has seen")
    scenario.Equal(outcome.title, language[2], "the title")
    scenario.Equal(outcome.caught, {"fruit 1", "fruit 2", "fruit 3"}, "what was caught")
    scenario.Equal(outcome.points, 21, "the score")
    scenario.Check(outcome.updates > 30, "its container was updated")

    -- What it has left with the timer and the messenger ended with its environment.
    local ticks = outcome.ticks
    scenario.Check(ticks > 0, "its endless timer ran")
    scenario.Wait(1)
    scenario.Equal(outcome.ticks, ticks, "the runs of its endless timer")
    Base.EventMessager.SendEvent(1, {points = 0})
  end
end
