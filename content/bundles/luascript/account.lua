-- The publisher's SDK: the player logs in as a guest, and the game reports it.
local Utility = CS.Druv.Script.Utility

local account = {}

function account.LogIn()
  local sdk = CS.Kelvo.KelvoSDK.Instance
  sdk:Login(function(errorCode, errMsg, token, userID)
    if errorCode ~= 0 then return print("no login: " .. errMsg) end
    print(("guest %s logs in on a %s"):format(userID, Utility.GetDeviceModel()))
    sdk:TrackEvent("login", ('{"region": %d}'):format(Utility.GetRegion()))
  end, "guestLogin")
end

return account
