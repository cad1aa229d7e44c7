-- What the main camera shows, at a fifth of the screen's size.
local scenario = require "scenario"
local engine = CS.scenix

local WIDTH, HEIGHT = 216, 468
local NAMES = {[0] = "black", "red", "green", "yellow", "blue", "magenta", "cyan", "white"}

local picture = {}

-- How far a place of the map lies outside of the view, in its units; negative inside.
function picture.Beyond(x, z)
  local camera = engine.Camera.main
  local eye = camera.transform.position
  local half = eye.y * math.tan(math.rad(camera.fieldOfView / 2))
  return math.max(math.abs(x - eye.x) - half * WIDTH / HEIGHT, math.abs(z - eye.z) - half)
end

-- In units of the map, as far away as a place of it.
function picture.ViewHeight(x, z)
  local camera = engine.Camera.main
  local eye = camera.transform.position
  return 2 * math.tan(math.rad(camera.fieldOfView / 2)) * math.sqrt((x - eye.x) ^ 2 + eye.y ^ 2 + (z - eye.z) ^ 2)
end

-- Takes a frame. `look` gets a function that names the colour at a place of the map.
function picture.Take(look)
  local camera = engine.Camera.main
  local target = engine.RenderTarget.GetTemporary(WIDTH, HEIGHT)
  camera.target = target
  scenario.Frames()
  camera.target = nil
  look(function(x, z)
    local place = camera:WorldToViewport {x, 0, z}
    local color = target:GetPixel(math.floor(place.x * WIDTH), math.floor(place.y * HEIGHT))
    local function Bit(share) return share > 0.5 and 1 or 0 end
    return NAMES[Bit(color.r) + 2 * Bit(color.g) + 4 * Bit(color.b)]
  end)
  engine.RenderTarget.ReleaseTemporary(target)
end

-- Calls `visit(x, z, number)` for a grid of 20 by 20 places, 20 apart.
function picture.Grid(offsetX, offsetZ, visit)
  for n = 1, 400 do visit((n - 1) % 20 * 20 + offsetX, math.floor((n - 1) / 20) * 20 + offsetZ, n) end
end

return picture
