-- A mini-game, which has a manifest and bundles of its own. The host opens it, hands it a loader,
-- and closes it when it says "Finish".
local engine, Preload = CS.scenix, CS.MiniGame.Preload
local Manager = CS.Druv.Base.AssetBundleManager
local GAME_STATE = CS.zerk.GAME_STATE
local servers = require "servers"

local game = {}

function game:Open(level, load, send)
  load("basket/scene", function(template)
    if not template then return send "Finish" end  -- it is damaged
    self.root = engine.SceneObject.Instantiate(template)
    local driven = self.root:GetComponentInChildren(CS.GameLuaBehaviour)
    local worth = driven.longObjDic.worth.value
    driven:BindLuaTable {
      OnTriggerEnter = function(_, fruit)
        print(fruit.name .. " falls into the basket: " .. worth .. " points")
        send "Finish"
      end
    }
    self.state = GAME_STATE.PLAYING
  end)
end

function game:State() return self.state end
function game:Close() engine.Object.Destroy(self.root) end

-- The files are in the folder "minigames" of that place. When they can't be had, `fail` is called.
local function OpenFrom(place, fail)
  CS.SorvelPreloadEnter.Instance = game
  game.state = GAME_STATE.LOADING
  local host = engine.SceneObject.Create "MiniGame"
  host:SetActive(false)
  host:AddComponent(Preload.MiniGameAssetBundleManager).CDN_URL = place .. "minigames"
  host:AddComponent(Preload.MiniGameManager).loadGameFinish = function()
    CS.SorvelPreloadEnter.Instance = nil
    if game.state == GAME_STATE.LOADING then return fail() end
    print "the mini-game is closed"
  end
  host:SetActive(true)
end

local basket = {}

function basket.Play()
  -- Each entry of a list of files names the list's version.
  local running = Manager.hashRemote:GetVer "Android"
  local shipped = Manager.hashStreamingAssets:GetVer "Android"
  Preload.MiniGameAssetBundleManager.miniGameVersionHash = running
  local function AskServers()
    servers(OpenFrom, function() print "the mini-game can't be had" end)
  end
  if running ~= shipped then return AskServers() end
  OpenFrom(engine.Device.StreamingAssetsPath() .. "/", AskServers)
end

return basket
