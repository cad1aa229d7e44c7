-- Ways for a story to go, good and bad.
local scenario = require "scenario"
local engine = CS.scenix
local Input, Time = engine.Input, engine.Time

local ways = {}

function ways.plays()
  for _ = 1, 2 do
    local began, frame = Time.realtimeSinceStartup, Time.frameCount
    scenario.Wait(10)
    scenario.Equal(Time.frameCount - frame, 300, "the number of frames")
    scenario.Near(Time.realtimeSinceStartup - began, 10, "their time")

    local seen = {}
    scenario.EachFrame(function()
      if Input.WasPointerPressed() then seen.from = Input.GetPointerPosition() end
      if Input.WasPointerReleased() then seen.to = Input.GetPointerPosition() end
    end)
    scenario.Drag(10, 20, 300, 400)
    scenario.Near(seen.from, {10, 20}, "the press")
    scenario.Near(seen.to, {300, 400}, "the release")
    scenario.Restart()
  end
  scenario.Equal(scenario.starts, 3, "the number of starts")
end

local function FailInACallback()
  CS.Druv.Script.BaseObject():AddTimer(0.1, function() error "out of luck" end)
  scenario.Wait(0.1 + 2 * scenario.FRAME)
end

function ways.fails_a_check() pcall(scenario.Equal, {1, 2}, {1, 3}, "the pair") end
function ways.raises() error "out of luck" end
ways.logs_an_error = FailInACallback
function ways.misses_an_error() scenario.ExpectError "out of luck" end

function ways.expects_an_error()
  scenario.ExpectError "out of luck"
  FailInACallback()
end

function ways.quits()
  engine.FrameLoop.Quit()
  scenario.Frames(2)
end

function ways.exits() os.exit(3) end

function ways.counts_and_stays()
  local runs = engine.Preferences.GetInt "runs" + 1
  engine.Preferences.SetInt("runs", runs)
  engine.Preferences.Save()
  print("run " .. runs)
  scenario.Await(function() return false end)
end

return ways[scenario.Setting "way"]
