-- Other scenes take the place of the one that the scripts began in.
local scenario = require "scenario"
local Scenes = CS.scenix.Scenes

return function()
  for _ = 1, 2 do
    for _, name in ipairs {"GameApp", "reStart"} do
      Scenes.LoadAsync(name)
      scenario.Until(function() return Scenes.GetActiveSceneName() == name end)
      scenario.Wait(1)
      local hasFlown = false
      CS.Druv.Script.BaseObject():AddTimer(0.1, function() hasFlown = true return -1 end)
      scenario.Until(function() return hasFlown end)
    end
    scenario.Restart()
  end
end
