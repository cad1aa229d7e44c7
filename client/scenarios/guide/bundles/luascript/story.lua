-- Plays the examples of the guides for script writers, which the test has put beside this module.
local scenario = require "scenario"

return function()
  for _, example in ipairs(require "examples") do
    local printed = {}
    local function Print(...)
      local texts = {}
      for i = 1, select("#", ...) do texts[i] = tostring((select(i, ...))) end
      printed[#printed + 1] = table.concat(texts, "\t")
    end
    setfenv(example.run, setmetatable({print = Print}, {__index = _G}))()
    scenario.Await(function() return #printed >= #example.prints end)
    scenario.Equal(printed, example.prints, "what the example at " .. example.place .. " prints")
  end
end
