-- Takes a screenshot through the client's service, and says where it is.
local Screenshots = CS.CaptureImage.CaptureScreenshotMgr

local pictures = {}
local waiting = {}

-- The service names a picture by the time, and tells only the phone's gallery: a hot-fix listens in.
local function OnSaved(service, paths)
  hotfix(Screenshots, "ScanFile", nil)
  service:ScanFile(paths)
  local picture = table.remove(waiting, 1)
  if waiting[1] then hotfix(Screenshots, "ScanFile", OnSaved) end
  print(("a picture of the %s is in %s"):format(picture.name, paths[1]))
  if picture.onTaken then picture.onTaken() end
end

-- Shows what the end of this frame draws.
function pictures.Take(name, onTaken)
  table.insert(waiting, {name = name, onTaken = onTaken})
  hotfix(Screenshots, "ScanFile", OnSaved)
  Screenshots.Instance:CaptureScreenshot()
end

return pictures
