-- The network: a web request asks where the game server is, and one message goes there. The sample's
-- game server only sends back what it gets.
local Net = CS.Druv.Script.Net
local servers = require "servers"

local CLIENT, SERVER, CHAT, SAY = 1, 2, 7, 500  -- end points, module and action

local herald = {}

local function Greet(ip, port)
  local net = CS.scenix.SceneObject.Create("Net"):AddComponent(Net)
  net:RegistMessageFunction(function(_, _, _, _, _, body)
    print("the game server answers: " .. body)
    net:Disconnect()
  end)
  net:Connect(ip, port, Net.CONNECT_TYPE.Connect_Type_TCP, function(code, reason)
    if code ~= Net.ConnectErrorCode.Success then return print("no game server: reason " .. reason) end
    net:SendMessage(CLIENT, SERVER, CHAT, SAY, "hail", 0, 0)
  end)
end

function herald.Ask()
  servers(function(server, askNext)
    CS.Druv.Script.HttpUtils.Instance:Get(server .. "game_server", 5, function(_, _, _, failure, _, answer)
      local ip, port = (answer or ""):match "^([%w._-]+):(%d+)%s*$"  -- it may be a login page
      if failure or not ip then return askNext() end
      Greet(ip, port)
    end)
  end, function() print "the herald finds no game server" end)
end

return herald
