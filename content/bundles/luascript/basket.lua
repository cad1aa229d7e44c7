-- A mini-game, which has a manifest and bundles of its own. The host opens it, hands it a loader,
-- and closes it when it says "Finish".
local engine, Preload = CS.scenix, CS.MiniGame.Preload
local GAME_STATE = CS.zerk.GAME_STATE

local game = {state = GAME_STATE.LOADING}

function game:Open(level, load, send)
  load("basket/scene", function(template)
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

local basket = {}

function basket.Play()
  CS.SorvelPreloadEnter.Instance = game
  Preload.MiniGameAssetBundleManager.miniGameVersionHash = "1"
  local host = engine.SceneObject.Create "MiniGame"
  host:SetActive(false)
  host:AddComponent(Preload.MiniGameAssetBundleManager).CDN_URL =
      engine.Device.StreamingAssetsPath() .. "/minigames"
  host:AddComponent(Preload.MiniGameManager).loadGameFinish = function()
    CS.SorvelPreloadEnter.Instance = nil
    print "the mini-game is closed"
  end
  host:SetActive(true)
end

return basket
