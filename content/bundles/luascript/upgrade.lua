-- The client starts with the newest version of the resources that is complete on the device. When the
-- servers have a newer one, the game fetches it meanwhile and then starts over.
local Res = CS.Druv.Res
local Versions = CS.Druv.Base.OldResVersionManager
local restart = require "restart"
local servers = require "servers"

local SECONDS = 20

-- The same file on that server.
local function At(server, url) return server .. url:match "resource/%d+/.*" end

local function Download(list, work, server, done, fail)
  local at, request = 0, Res.SplitServerHttpWebRequest()
  CS.GameReStart.Instance:RegisterCallback(function() request:Dispose() end)  -- or it goes on in the next game
  local function Next()
    at = at + 1
    if at > #work.taskList then return done() end
    local task = work.taskList[at]
    if not Res.SplitServerHashChecker.CheckIsNeedDownloadBeforeRequest(list, task, work.version) then
      return Next()
    end
    task.downloadUrl = At(server, task.downloadUrl)
    request:Download(task, function(isDone)
      if not isDone then return fail(task.downloadUrl) end
      Res.SplitServerFinishFileRecorder.AddFile(work.version, task)
      Next()
    end)
  end
  Next()
end

local upgrade = {}

-- A global, as it must outlive the restart. The client may decline a version that was fetched, when
-- the operators have withdrawn it: then starting over once more wouldn't help.
versionFetched = versionFetched or 0

local function Fetch(version, server, askNext, prefer)
  local function Fail(url)
    print(url .. " can't be had")
    askNext()
  end
  local url = At(server, CS.AssetsUpdator.UpdateConfig["files_url"])
  Res.SplitServerConfigMgr.RequestRemoteFiles(url, version, SECONDS, function(list)
    Res.SplitServerHashChecker.GetVersionTaskAsync(list, version, true, function(work)
      print("version " .. version .. " needs " .. work.fileCount .. " files")
      Download(list, work, server, function()
        Res.SplitServerHashChecker.SaveHashRemoteVirtualFile(list, url, "", work, function()
          versionFetched = version
          prefer()
          restart()
        end, nil)
      end, Fail)
    end, function() Fail(url) end)
  end)
end

function upgrade.Check()
  local version = Versions.remoteFilesUrlVer
  -- With "is_open_old_res_version" off the client has taken the server's list by itself.
  local running = Versions.IS_OLD_RES_VERSION and Versions.currentOldResVersion or version
  print("the resources have version " .. running)
  if version <= running or version == versionFetched then return end
  servers(function(...) Fetch(version, ...) end,
          function() print("version " .. version .. " is left for the next start") end)
end

return upgrade
