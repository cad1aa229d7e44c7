-- A web request of the scripts' own: asks the content server for its list of files.
local herald = {}

function herald.Ask()
  local url = CS.AssetsUpdator.UpdateConfig["files_url"]
  CS.Druv.Script.HttpUtils.Instance:Get(url, 5, function(_, _, _, failure, status, text)
    print("the herald returns: " .. (failure or ("status " .. status .. ", " .. #text .. " bytes")))
  end)
end

return herald
