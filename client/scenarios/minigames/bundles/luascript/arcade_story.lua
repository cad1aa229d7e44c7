-- Both mini-games one after the other, before and after a restart.
local scenario = require "scenario"

return function()
  for round = 1, 2 do
    require "orchard_story"()
    require "squad_story"()
    require "orchard_story"()
    if round == 1 then scenario.Restart() end
  end
end
