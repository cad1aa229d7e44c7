-- Opens a mini-game as the main game does, from the server, and comes back when it is closed.
local scenario = require "scenario"
local engine, Preload = CS.scenix, CS.MiniGame.Preload
local GAME_STATE = CS.zerk.GAME_STATE

local host = {Begun = function() end}  -- called when a game has begun

-- `game` has Begin(load, send), which runs in the story and returns when all is loaded, and Close.
function host.Play(game)
  local opening, isOver
  local closings = 0
  local state = GAME_STATE.LOADING
  CS.SorvelPreloadEnter.Instance = {
    Open = function(_, level, load, send) opening = {level = level, load = load, send = send} end,
    State = function() return state end,
    Close = function()
      closings = closings + 1
      game.Close()
    end,
  }
  Preload.MiniGameAssetBundleManager.miniGameVersionHash = "1"
  local object = engine.SceneObject.Create "MiniGame"
  object:KeepAcrossScenes()
  object:SetActive(false)
  object:AddComponent(Preload.MiniGameAssetBundleManager).CDN_URL =
      scenario.Setting "server" .. "/minigames"
  object:AddComponent(Preload.MiniGameManager).loadGameFinish = function() isOver = true end
  object:SetActive(true)

  scenario.Await(function() return opening end)
  scenario.Equal(opening.level, 1, "the level")
  game.Begin(opening.load, opening.send)
  host.Begun()
  state = GAME_STATE.PLAYING
  scenario.Until(function() return isOver end)
  scenario.Frames()
  scenario.Equal(closings, 1, "the number of closings")
  scenario.Check(not Preload.MiniGameManager.Instance, "the host has ended")
  scenario.Check(not Preload.MiniGameAssetBundleManager.Instance, "the preloader has ended")
end

return host
