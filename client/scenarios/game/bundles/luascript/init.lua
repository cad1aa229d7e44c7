-- The game of all scenarios: it plays a story (scenario.lua).
local scenario = require "scenario"  -- before "restart", so that it and its story outlive restarts
require "restart"

function Update(delta) scenario.Update(delta) end

scenario.Begin()
