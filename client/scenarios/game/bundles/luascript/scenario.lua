-- Plays a story: the function that the module "story" returns. It runs as a coroutine inside Update,
-- and the client ends with it.
--
--   local scenario = require "scenario"
--   return function()
--     local window = CS.scenix.SceneObject.Instantiate(scenario.Load "ui/window")
--     scenario.Tap(540, 1200)
--     scenario.Until(function() return not window.activeSelf end)
--     scenario.Equal(chosen, 3, "the chosen row")
--   end
--
-- The machine's speed changes nothing: a frame of play is 1/30 s on all of the client's clocks, and
-- some thousand run in a second. What threads and servers do takes real time, though: wait for that
-- with Await or Call, under which the clocks only creep, so that no time-out passes.
--
-- The story's module may define the global frame functions other than Update.
local engine = CS.scenix
local Input = engine.Input

local scenario = {
  FRAME = 1 / 30,
  starts = 0,  -- of the scripts in this process
}

local CREEP = engine.FixedStep.seconds  -- as the client was started
local story
local updates = {}

-- What the test has given to this run, as text.
function scenario.Setting(name) return os.getenv("SCENARIO_" .. name) end

---- Checks. They may also stand in callbacks; one that fails ends the run.

local function Report(trace)
  print("scenario: failed: " .. trace)
  engine.FrameLoop.Quit()
end

function scenario.Fail(text)
  Report(debug.traceback(text, 2))
  error(text, 2)
end

function scenario.Check(condition, what)
  if not condition then scenario.Fail("not so: " .. (what or "a check")) end
  return condition
end

local function Show(value)
  if type(value) == "string" then return ("%q"):format(value) end
  if type(value) ~= "table" then return tostring(value) end
  local items = {}
  for key, item in pairs(value) do
    items[#items + 1] = (key == #items + 1 and "" or tostring(key) .. " = ") .. Show(item)
  end
  return "{" .. table.concat(items, ", ") .. "}"
end

local function AreEqual(a, b)
  if type(a) ~= "table" or type(b) ~= "table" then return a == b end
  for key, item in pairs(a) do
    if not AreEqual(item, b[key]) then return false end
  end
  for key in pairs(b) do
    if a[key] == nil then return false end
  end
  return true
end

local function Differ(actual, expected, what)
  scenario.Fail(("%s is %s, not %s"):format(what or "a value", Show(actual), Show(expected)))
end

-- Tables are compared by what they hold.
function scenario.Equal(actual, expected, what)
  if not AreEqual(actual, expected) then Differ(actual, expected, what) end
end

-- Numbers, or a vector and a list of its first coordinates.
function scenario.Near(actual, expected, what, tolerance)
  local function IsNear(a, b) return math.abs(a - b) <= (tolerance or 0.001) end
  if type(expected) == "number" then
    if not IsNear(actual, expected) then Differ(actual, expected, what) end
    return
  end
  local coordinates = {}
  for i = 1, #expected do coordinates[i] = actual[("xyzw"):sub(i, i)] end
  for i = 1, #expected do
    if not IsNear(coordinates[i], expected[i]) then Differ(coordinates, expected, what) end
  end
end

-- An error with `part` in its first line must be logged in this run, from now on.
function scenario.ExpectError(part) print("scenario: expects the error: " .. part) end

---- Waits. Only the story itself can wait, not its callbacks.

local function Pass(step, condition)
  local frames = 0
  while true do
    local result = condition()
    if result then return result end
    engine.FixedStep.seconds = step
    coroutine.yield()
    frames = frames + 1
    if frames == 20000 then print(debug.traceback "scenario: a long wait") end
  end
end

-- Both give what the condition gave.
function scenario.Until(condition) return (Pass(scenario.FRAME, condition)) end
function scenario.Await(condition) return (Pass(CREEP, condition)) end

function scenario.Frames(count)
  local last = engine.Time.frameCount + (count or 1)
  scenario.Until(function() return engine.Time.frameCount >= last end)
end

local function FramesOf(seconds) return math.ceil(seconds / scenario.FRAME - 1e-6) end

function scenario.Wait(seconds) scenario.Frames(FramesOf(seconds)) end

-- Calls `begin` with a callback, awaits the call of that, and gives its arguments.
function scenario.Call(begin)
  local answer
  begin(function(...) answer = {count = select("#", ...), ...} end)
  scenario.Await(function() return answer end)
  return unpack(answer, 1, answer.count)
end

function scenario.Load(bundle, asset)
  local loaded = scenario.Call(function(done)
    CS.Druv.Base.AssetLoader.LoadAssetAsync(bundle, asset or "", done)
  end)
  return scenario.Check(loaded, bundle .. " can be loaded")
end

-- Has `update(delta)` called in each frame, before the story goes on, until it returns true or the
-- game restarts.
function scenario.EachFrame(update) updates[#updates + 1] = update end

-- The soft restart; comes back when the scripts have started again. Modules are loaded anew then,
-- when they are required again. `cause` is what makes the game restart, if not the plain call.
function scenario.Restart(cause)
  local starts = scenario.starts
  updates = {}
  local restart = cause or require "restart"
  restart()
  scenario.Await(function() return scenario.starts > starts end)
end

---- The player. Places are pixels from the lower left corner of the screen, 1080 x 2340. Each of these
---- comes back when the game has seen all of it.

function scenario.Tap(x, y)
  Input.PressTouch(0, {x, y})
  scenario.Frames()
  Input.ReleaseTouch(0)
  scenario.Frames(2)
end

-- Each stroke {fromX, fromY, toX, toY} is one finger's. They move evenly, and rest before they leave.
function scenario.Strokes(strokes, seconds, rest)
  for i, way in ipairs(strokes) do Input.PressTouch(i - 1, {way[1], way[2]}) end
  scenario.Frames()
  local frames = FramesOf(seconds or 0.3)
  for frame = 1, frames do
    local part = frame / frames
    for i, way in ipairs(strokes) do
      Input.MoveTouch(i - 1, {way[1] + (way[3] - way[1]) * part, way[2] + (way[4] - way[2]) * part})
    end
    scenario.Frames()
  end
  scenario.Wait(rest or 0)
  for i = 1, #strokes do Input.ReleaseTouch(i - 1) end
  scenario.Frames(2)
end

function scenario.Drag(fromX, fromY, toX, toY, seconds, rest)
  scenario.Strokes({{fromX, fromY, toX, toY}}, seconds, rest)
end

-- Two fingers to the left and right of a place, whose distance changes.
function scenario.Pinch(x, y, fromDistance, toDistance, seconds, rest)
  local from, to = fromDistance / 2, toDistance / 2
  scenario.Strokes({{x - from, y, x - to, y}, {x + from, y, x + to, y}}, seconds, rest)
end

function scenario.Back()
  Input.PressKey "escape"
  Input.ReleaseKey "escape"
  scenario.Frames(3)
end

-- Ends the client at once; a story that returns does so by itself.
function scenario.End()
  print "scenario: the end"
  engine.FrameLoop.Quit()
end

---- For init.lua.

function scenario.Begin()
  scenario.starts = scenario.starts + 1
  story = story or coroutine.create(require(scenario.Setting "story" or "story"))
end

function scenario.Update(delta)
  local at = 1
  while updates[at] do
    if updates[at](delta) == true then table.remove(updates, at) else at = at + 1 end
  end
  if coroutine.status(story) == "dead" then return end
  local isGood, failure = coroutine.resume(story)
  if not isGood then return Report(debug.traceback(story, tostring(failure))) end
  if coroutine.status(story) == "dead" then scenario.End() end
end

return scenario
