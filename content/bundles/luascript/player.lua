-- Plays the player: nobody holds this phone, so a script does to it what people do.
local BaseObject = CS.Druv.Script.BaseObject
local FrameLoop = CS.scenix.FrameLoop
local Input = CS.scenix.Input

local function PressBack()
  Input.PressKey "escape"
  Input.ReleaseKey "escape"
end

local steps = {
  {wait = 0.8, act = PressBack},
  {wait = 0.2, act = PressBack},
  {wait = 0.2, act = function() FrameLoop.SetPaused(true) end},  -- somebody calls
  {wait = 0.2, act = function() FrameLoop.SetPaused(false) end},
}

local player = {}

function player.Play()
  local at = 1
  BaseObject():AddTimer(steps[1].wait, function()
    steps[at].act()
    at = at + 1
    return steps[at] and steps[at].wait or -1
  end)
end

return player
