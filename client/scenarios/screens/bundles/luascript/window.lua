-- The open window. All that its widgets report is noted, so one that answers a touch meant for another
-- shows.
local scenario = require "scenario"
local engine = CS.scenix

local window = {}
local root
local heard = {}

function window.Make(bundle, parent) root = engine.SceneObject.Instantiate(scenario.Load(bundle), parent) end

function window.Open()
  root:SetActive(true)
  scenario.Frames(3)
end

function window.Close() engine.Object.Destroy(root) end

function window.Note(word)
  return function(...)
    local words = {word}
    for _, value in ipairs {...} do
      if type(value) ~= "userdata" then words[#words + 1] = tostring(value) end
    end
    heard[#heard + 1] = table.concat(words, " ")
  end
end

function window.Heard(expected)
  scenario.Equal(heard, expected, "what the window reported")
  heard = {}
end

function window.Object(path) return path == "" and root or root.transform:Find(path).sceneObject end
function window.Part(path, class) return window.Object(path):GetComponent(class) end

-- The middle of a part on the screen.
function window.Place(part)
  local position = part.transform.position
  return position.x, position.y
end

function window.Tap(part) scenario.Tap(window.Place(part)) end

function window.Carry(from, to)
  local x, y = window.Place(from)
  scenario.Drag(x, y, window.Place(to))
end

return window
