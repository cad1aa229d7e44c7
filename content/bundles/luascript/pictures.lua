-- Takes a screenshot through the client's service, and says where it is.
local Screenshots = CS.CaptureImage.CaptureScreenshotMgr

local pictures = {}
local waiting = {}

-- The service names a picture by the time, and tells only the phone's gallery: a hot-fix listens in.
hotfix(Screenshots, "ScanFile", function(_, paths)
  local picture = table.remove(waiting, 1)
  print(("a picture of the %s is in %s"):format(picture.name, paths[1]))
  if picture.onTaken then picture.onTaken() end
end)

-- Shows what the end of this frame draws.
function pictures.Take(name, onTaken)
  table.insert(waiting, {name = name, onTaken = onTaken})
  Screenshots.Instance:CaptureScreenshot()
end

return pictures
