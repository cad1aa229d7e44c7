-- Talks to servers that send each message back.
local scenario = require "scenario"
local Net = CS.Druv.Script.Net
local Code, Type = Net.ConnectErrorCode, Net.CONNECT_TYPE

local function Port(name) return tonumber(scenario.Setting(name)) end

local function Noise(length)
  local bytes = {}
  for i = 1, length do bytes[i] = string.char(math.random(0, 255)) end
  return table.concat(bytes)
end

-- Short ones, one that is compressed, and one that is cut into frames when `longest` allows.
local function Messages(longest)
  local messages = {}
  for i = 1, 120 do messages[i] = "message " .. i end
  messages[40], messages[80] = ("abc"):rep(3000), Noise(longest) .. "."
  return messages
end

local function TalkThroughTheBridge(address, port, kind, isCutOff)
  local net = CS.scenix.SceneObject.Create("Net"):AddComponent(Net)
  local codes, heard, inFrame = {}, {}, {}
  net:RegistMessageFunction(function(source, destination, module, action, _, body)
    scenario.Equal({source, destination, module, action}, {1, 2, 7, 500 + #heard + 1}, "a message's head")
    heard[#heard + 1] = body
    local frame = CS.scenix.Time.frameCount
    inFrame[frame] = (inFrame[frame] or 0) + 1
    scenario.Check(inFrame[frame] <= 50, "a frame has at most 50 messages")
  end)
  local function AwaitCode(code, what)
    scenario.Equal(scenario.Await(function() return table.remove(codes, 1) end), code, what)
  end
  local function Exchange()
    heard = {}
    local messages = Messages(40000)
    for i, body in ipairs(messages) do net:SendMessage(1, 2, 7, 500 + i, body, 0, 0) end
    scenario.Await(function() return #heard >= #messages end)
    scenario.Check(table.concat(heard, "|") == table.concat(messages, "|"), "all come back whole and in order")
  end
  local function Connect()
    net:Connect(address, port, kind, function(code) codes[#codes + 1] = code end)
    AwaitCode(Code.Success, "the answer to Connect")
  end

  local function AwaitHangUp()
    local code = scenario.Await(function() return table.remove(codes, 1) end)
    scenario.Check(code == Code.Lost or code == Code.Error, "the script hears that the server has hung up")
    scenario.Check(not net.isConnected, "the connection is gone")
  end

  Connect()
  Exchange()
  heard = {}
  net:SendMessage(1, 2, 7, 501, Noise(40000) .. "bye", 0, 0)
  AwaitHangUp()
  scenario.Equal(#heard, 0, "the messages out of half an answer")
  Connect()
  Exchange()
  heard = {}
  local noise = Noise(40000)
  for i = 1, 10 do net:SendMessage(1, 2, 7, 500 + i, noise, 0, 0) end  -- too much for the server
  AwaitHangUp()
  Connect()
  Exchange()
  if isCutOff then
    heard = {}
    net:SendMessage(1, 2, 7, 501, noise, 0, 0)
    return scenario.Restart()
  end
  net:Disconnect()
  CS.scenix.Object.Destroy(net.sceneObject)
end

local function TalkOverUdp()
  local client, isOpen, failure, heard = CS.Druv.Base.UDPSocketClient(), false, nil, {}
  client:SetSink{
    OnConnect = function() isOpen = true end,
    OnConnectError = function(_, _, reason) failure = reason end,
    OnReceive = function(_, _, buffer, offset, size) heard[#heard + 1] = buffer:sub(offset + 1, offset + size) end}
  local function Await(condition)
    scenario.Await(function()
      client:Update()
      return condition()
    end)
  end
  local function Exchange()
    isOpen, heard = false, {}
    client:CreateConnection("127.0.0.1", Port "udp")
    Await(function() return isOpen end)
    local messages = Messages(16000)
    for _, body in ipairs(messages) do client:Send(body, #body) end
    Await(function() return #heard >= #messages end)
    scenario.Check(table.concat(heard, "|") == table.concat(messages, "|"), "all come back, though datagrams were lost")
  end

  Exchange()
  heard = {}
  local last = Noise(16000) .. "bye"
  client:Send(last, #last)
  Await(function() return failure end)
  scenario.Equal(failure, CS.Druv.Base.SOCKET_ERROR.SOCKET_ERROR_SERVER_HANDSHAKE_DISCONNECT, "why the conversation is over")
  scenario.Equal(#heard, 0, "the messages out of half an answer")
  Exchange()
  client:Disconnect()
  Await(function() return client:CanClose() end)
  client:Close()
end

return function()
  -- The WebSocket client tells of every end at the level of errors.
  for _, line in ipairs{"WebSocket 断开连接", "关闭WebSocket", "Close socket", "OnConnectError error:"} do
    scenario.ExpectError(line)
  end
  for _, isCutOff in ipairs {true, false} do  -- by a restart; the server is free for the next client
    TalkThroughTheBridge("127.0.0.1", Port "tcp", Type.Connect_Type_TCP, isCutOff)
    TalkThroughTheBridge("ws://127.0.0.1", Port "web", Type.Connect_Type_Web, isCutOff)
    TalkOverUdp()
  end
end
