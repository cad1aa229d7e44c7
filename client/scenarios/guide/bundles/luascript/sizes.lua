-- Sends messages of every critical size to the server of docs/server.md, which sends them back.
local scenario = require "scenario"
local Net = CS.Druv.Script.Net

local HEAD, HEAD_WITH_SID, FULL = 8, 12, 16383

local function Noise(size)
  local bytes = {}
  for i = 1, size do bytes[i] = string.char(math.random(0, 255)) end
  return table.concat(bytes)
end

return function()
  local net = CS.scenix.SceneObject.Create("Net"):AddComponent(Net)
  local heard = {}
  net:RegistMessageFunction(function(...) heard[#heard + 1] = {...} end)
  local code = scenario.Call(function(done)
    net:Connect("127.0.0.1", tonumber(scenario.Setting "port"), Net.CONNECT_TYPE.Connect_Type_TCP, done)
  end)
  scenario.Equal(code, Net.ConnectErrorCode.Success, "the answer to Connect")

  local sent = {}
  local function Send(body)
    sent[#sent + 1] = body
    net:SendMessage(1, 2, 7, 1, body)
  end
  for _, size in ipairs {0, 1, 2 * FULL + 1000} do Send(Noise(size)) end
  for frames = 1, 2 do
    for _, head in ipairs {HEAD, HEAD_WITH_SID} do
      for size = frames * FULL - head - 1, frames * FULL - head + 1 do
        Send(Noise(size))
        Send(("x"):rep(size))  -- the server compresses it
      end
    end
  end
  scenario.Await(function() return #heard >= #sent end)
  for i, body in ipairs(sent) do
    local source, destination, module, action, sid, answer = unpack(heard[i])
    scenario.Equal({source, destination, module, action}, {2, 1, 7, 1}, "an answer's head")
    scenario.Equal(sid, 2, "the speaker: the guide's script was the first player")
    scenario.Check(answer == body, "a message of " .. #body .. " bytes comes back as it was")
  end
end
