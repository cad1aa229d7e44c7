-- A casual game (squad.lua), whose scene takes the place of that of the play before.
local scenario, host, squad = require "scenario", require "host", require "squad"
local engine, Pelvar = CS.scenix, CS.CasualGame.lib_Pelvar
local TulmGame, TulmPoolMgr = Pelvar.TulmG.TulmGame, Pelvar.TulmG.TulmPoolMgr

local function LoadLevel()
  local bundle = scenario.Call(function(done)
    CS.MiniGame.Preload.MiniGameAssetBundleManager.Instance:LoadAsync("squad/level", done)
  end)
  local last = TulmGame.Instance
  engine.Scenes.LoadAsync(bundle:GetScenePaths()[1])
  return scenario.Await(function() return TulmGame.Instance ~= last and TulmGame.Instance end)
end

local function CheckManagers(root)
  local pools = root.sceneObject:GetComponentInChildren(TulmPoolMgr)
  scenario.Equal(TulmGame.GetMgr(TulmPoolMgr), pools, "the registered pool manager")
  scenario.Equal(TulmPoolMgr._Instance, pools, "the pool manager's instance")

  local title = engine.SceneObject.Find "Title":GetComponent(engine.UIText)
  scenario.Equal(title.text, "Squad, fire!", "the title")
  Pelvar.TulmLocalizeMgr._Instance:ChangeLanguage "de"
  scenario.Equal(title.text, "Trupp, Feuer!", "the title in the other language")
end

return function()
  engine.SceneObject.Find "MainLoop":KeepAcrossScenes()  -- which calls the scripts
  local texts
  for _ = 1, 2 do
    local play
    host.Play {
      Begin = function(_, send)
        local root = LoadLevel()
        scenario.Check(not TulmGame.IsInited, "the new scene isn't inited at once")
        play = squad.Begin(root, function() send "Finish" end)
        scenario.Until(function() return TulmGame.IsInited end)
        CheckManagers(root)
      end,
      Close = function() end,
    }
    scenario.Equal(play.hits, {"Near", "Near", "Far", "Far", "Far"}, "the hits")
    scenario.Equal(#play.shots, 6, "the number of shots")

    -- Each went back once: a second return would have destroyed it.
    scenario.Wait(2)
    for _, shot in ipairs(play.shots) do
      scenario.Equal(shot.transform.parent.name, "Spare", "a bullet's place")
    end

    -- The scene outlives its preloader, and so do its assets.
    texts = texts or Pelvar.TulmLocalizeMgr._Instance.LanguageCsv
    scenario.Check(texts.text:find "Squad", "the first play's texts can be read")
    scenario.Equal(Pelvar.TulmLocalizeMgr._Instance.LanguageCsv, texts, "the scene's texts")
  end
end
