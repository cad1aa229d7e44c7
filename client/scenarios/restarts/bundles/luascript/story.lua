-- The sample, started over again and again at seeded moments.
local ffi = require "ffi"
local scenario = require "scenario"

ffi.cdef [[
  struct mallinfo2 { size_t arena, ordblks, smblks, hblks, hblkhd, usmblks, fsmblks, uordblks, fordblks, keepcost; };
  struct mallinfo2 mallinfo2(void);
]]

local ROUNDS = tonumber(scenario.Setting "rounds")
local SETTLED = 50  -- by then every cache and table has its size
local WINDOW = 10   -- rounds of which the lowest counts: workers and the log hold memory for a while
local ALLOWED = {heap = 64 * 1024, scripts = 16 * 1024, threads = 2, files = 2}

local function CountEntries(folder)
  local listing = io.popen("ls /proc/$PPID/" .. folder .. " | wc -l")
  local count = listing:read "*n"
  listing:close()
  return count
end

local function Measure(lowest)
  collectgarbage()
  local heap = ffi.C.mallinfo2()
  local now = {heap = tonumber(heap.uordblks + heap.hblkhd), scripts = collectgarbage "count" * 1024,
               threads = CountEntries "task", files = CountEntries "fd"}
  for name, value in pairs(now) do lowest[name] = math.min(lowest[name] or value, value) end
end

local function Begin()
  local game = require "game"
  game.Start()
  scenario.EachFrame(game.Update)
end

-- Gives the number of frames. What the client makes at a first use is there afterwards.
local function PlayToTheEnd()
  local first, hasMarched = CS.scenix.Time.frameCount, false
  Begin()
  CS.Druv.Base.MessageManager.AddListener("marched", function() hasMarched = true end)
  scenario.Until(function() return hasMarched end)
  return CS.scenix.Time.frameCount - first
end

local function PlayForAWhile(mostFrames)
  Begin()
  -- Most moments are early ones, while things are still on their way.
  scenario.Frames(math.floor(mostFrames ^ math.random()) - 1)
end

-- The places in a frame from which a game may restart.
local armed
local function RestartIfArmed(place)
  if armed ~= place then return end
  armed = nil
  require "restart"()
end
function FixedUpdate() RestartIfArmed "FixedUpdate" end
function LateUpdate() RestartIfArmed "LateUpdate" end
function OnEndOfFrame() RestartIfArmed "OnEndOfFrame" end

local CAUSES = {
  function() require "restart"() end,
  function() armed = "FixedUpdate" end,
  function() armed = "LateUpdate" end,
  function() armed = "OnEndOfFrame" end,
  function() CS.Druv.Script.BaseObject():AddTimer(0, function() require "restart"() return -1 end) end,
  function() CS.Druv.Base.AssetLoader.LoadAssetAsync("art/hero", "", function() require "restart"() end) end,
}

-- Gives what was in use at the end of them.
local function PlayRounds(count, frames)
  local lowest = {}
  for round = 1, count do
    PlayForAWhile(frames)
    scenario.Restart(CAUSES[math.random(#CAUSES)])
    if round > count - WINDOW then Measure(lowest) end
  end
  return lowest
end

return function()
  math.randomseed(tonumber(scenario.Setting "seed"))
  jit.off()  -- its traces come and go
  CS.Druv.Base.LogDebug.Instance.CHECK_LOG_INTERVAL_TIME = 1
  local frames = PlayToTheEnd()
  scenario.Restart()
  local before = PlayRounds(SETTLED - 1, frames)

  -- Once, it may be chance: the heap goes up and down, and a table doubles. A leak grows again, and
  -- in twice the rounds also one that was just over the limit.
  local suspects = ALLOWED
  for times = 1, 2 do
    local rounds = times * (ROUNDS - SETTLED)
    local after, grown = PlayRounds(rounds, frames), {}
    for name, allowed in pairs(suspects) do
      local growth = after[name] - before[name]
      print(("%s: %d, and %d more after %d rounds"):format(name, before[name], growth, rounds))
      if growth > allowed then grown[name] = allowed end
    end
    before, suspects = after, grown
    if not next(suspects) then break end
  end
  PlayToTheEnd()
  scenario.Equal(suspects, {}, "what grows")
end
