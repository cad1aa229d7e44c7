-- The network: a web request asks the content server where the game server is, and one message goes
-- there. The sample's game server only sends back what it gets.
local Net = CS.Druv.Script.Net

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
  local url = CS.AssetsUpdator.UpdateConfig["files_url"]:match("^%a+://[^/]+") .. "/game_server"
  CS.Druv.Script.HttpUtils.Instance:Get(url, 5, function(_, _, _, failure, _, address)
    if failure then return print("the herald finds no game server: " .. failure) end
    local isAddress, ip, port = CS.Druv.Script.ServerInfo.Instance:ParseIpPort(address)
    if isAddress then Greet(ip, port) end
  end)
end

return herald
