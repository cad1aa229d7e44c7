-- Both mini-games one after the other. Then the game starts over in the middle of each, and it is played
-- again.
local scenario = require "scenario"

local GAMES = {"orchard_story", "squad_story"}

local function StartOverIn(name)
  require("host").Begun = function()
    scenario.Wait(0.2)
    scenario.Restart()
    error("left", 0)
  end
  local _, reason = pcall(require(name))
  scenario.Equal(reason, "left", "why the play is over")
end

return function()
  for _, name in ipairs(GAMES) do require(name)() end
  for _, name in ipairs(GAMES) do
    StartOverIn(name)
    require(name)()
  end
end
