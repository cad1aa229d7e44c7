-- The web servers that `pack` was told of. Each has all files: when one fails, the next one is asked.
local Manager = CS.Druv.Base.AssetBundleManager

local isOver = false
CS.GameReStart.Instance:RegisterCallback(function() isOver = true end)

-- Calls ask("https://cdn.example/", askNext, prefer). What begins there either succeeds or calls `askNext`.
-- When all servers have failed, `giveUp` is called. After `prefer` the client's own downloads begin there, too.
return function(ask, giveUp)
  local urls = Manager.resource_urls
  local at, left = Manager.DNS_IND, #urls
  local function AskNext()
    if isOver then return end
    if left == 0 then return giveUp() end
    local place = at % #urls
    at, left = at + 1, left - 1
    local server = urls[place + 1]:gsub("resource/%$file_ver/$", "")
    ask(server, AskNext, function() Manager.DNS_IND = place end)
  end
  AskNext()
end
