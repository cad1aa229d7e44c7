-- Starts the game over inside the process. The script environment stays, so the game's modules have to
-- be forgotten for the new ones to be loaded. Require it before any other.
local clients = {}
for name in pairs(package.loaded) do clients[name] = true end
clients.init, clients.restart = nil, nil
local rules = debug.getmetatable(_G)

local function Forget()
  CS.Druv.Base.MessageManager.Clear()  -- a listener of the old game that fails would stop those of the new
  for name in pairs(package.loaded) do
    if not clients[name] then package.loaded[name] = nil end
  end
  debug.setmetatable(_G, rules)  -- the old game may have refused globals that the new one sets
end

return function()
  CS.GameReStart.Instance:ExecuteCallbacks(function()
    CS.Druv.Base.MessageManager.Clear()  -- what ends now still broadcasts
    -- The rest goes when the caller has returned, as it may be loading modules. Tweens outlive the restart.
    CS.scenix.Tween.CallAfter(nil, 0, Forget)
  end)
end
