-- Methods of the client itself can be replaced while it runs, for the compiled code that calls them
-- too. That is how a fault is mended in clients that are out already.
local SeasonManager = CS.Druv.Base.SeasonManager

local function Print()
  local path = SeasonManager.GetSeasonPath()  -- asks GetCurrentSeason
  print("season " .. SeasonManager.GetCurrentSeason() .. " has its bundles in '" .. path .. "'")
end

local season = {}

function season.Mend()
  Print()
  hotfix(SeasonManager, "GetCurrentSeason", function() return 7 end)
  Print()
  hotfix(SeasonManager, "GetCurrentSeason", nil)  -- as it was
end

return season
