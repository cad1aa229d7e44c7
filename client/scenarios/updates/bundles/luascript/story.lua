-- Goes through the steps of the setting "steps": "runs 1, upgrades, runs 2".
local scenario = require "scenario"
local Base, Script = CS.Druv.Base, CS.Druv.Script
local Versions = Base.OldResVersionManager

-- What each version has. The third takes the changes of the note and the tale back.
local TEXTS = {
  ["art/note.txt"] = {"shipped", "changed", "shipped"},
  ["art/late/tale.txt"] = {"old", "new", "old"},
  ["art/late/season.txt"] = {false, "only in 2", false},
}

local steps = {}

-- Scripts and all bundles are of this version; without a number, of the one that the client names.
function steps.runs(version)
  version = version or Versions.currentOldResVersion
  scenario.Equal(require("edition").version, version, "the scripts' version")
  if Versions.IS_OLD_RES_VERSION then scenario.Equal(Versions.currentOldResVersion, version, "the version") end
  for bundle, texts in pairs(TEXTS) do
    local isListed = Base.AssetBundleManager.IsInRemote(bundle)
    scenario.Equal(isListed and scenario.Load(bundle).text, texts[version], bundle .. " of version " .. version)
  end
  print("version " .. version .. " runs")
end

-- Gives the lines that are printed meanwhile.
local function Record(action)
  local printed, usual = {}, print
  function print(text)
    printed[#printed + 1] = text
    usual(text)
  end
  action(printed)
  print = usual
  return printed
end

-- The sample's mini-game, in which the apple is worth the version's number.
local function PlayTheMiniGame(expected)
  local Find = CS.scenix.SceneObject.Find
  local printed = Record(function()
    require("basket").Play()
    scenario.Await(function() return Find "Apple" or not Find "MiniGame" end)
    scenario.Until(function() return not Find "MiniGame" end)
  end)
  scenario.Equal(printed, expected, "what the mini-game prints")
end

function steps.plays(version)
  PlayTheMiniGame {"Apple falls into the basket: " .. version .. " points", "the mini-game is closed"}
end

function steps.finds_no_mini_game() PlayTheMiniGame {"the mini-game can't be had"} end

-- As the sample does it. Gives the line that it prints.
local function AskForTheGameServer()
  return Record(function(lines)
    require("herald").Ask()
    scenario.Await(function() return lines[1] end)
  end)[1]
end

-- Nobody listens at the address that it gets.
function steps.learns_the_game_server()
  scenario.ExpectError "can't connect to 127.0.0.1:1"
  scenario.ExpectError "SOCKET_ERROR_CONNECT_FAIL"
  scenario.Check(AskForTheGameServer():find "^no game server: reason", "the address is known")
end

function steps.finds_no_game_server()
  scenario.Equal(AskForTheGameServer(), "the herald finds no game server", "the line")
end

function steps.restarts() scenario.Restart() end

-- As the sample does it.
function steps.upgrades() scenario.Restart(require("upgrade").Check) end

-- While the files of a newer version come. The old game's upgrade doesn't go on in the next one.
function steps.restarts_amid_an_upgrade()
  Record(function(printed)
    require("upgrade").Check()
    scenario.Await(function() return (printed[#printed] or ""):find " needs " end)
  end)
  scenario.Restart()
  local starts = scenario.starts
  for _ = 1, 20 do
    scenario.Call(function(done)
      Script.HttpUtils.Instance:Get(scenario.Setting "server" .. "/update.json", 60, done)
    end)
  end
  scenario.Equal(scenario.starts, starts, "the number of starts")
end

function steps.catches_up()
  if Versions.currentOldResVersion < Versions.remoteFilesUrlVer then steps.upgrades() end
end

-- An upgrade would begin with a request for the list, inside the call.
function steps.declines()
  local asked = false
  hotfix(CS.Druv.Res.SplitServerConfigMgr, "RequestRemoteFiles", function() asked = true end)
  require("upgrade").Check()
  hotfix(CS.Druv.Res.SplitServerConfigMgr, "RequestRemoteFiles", nil)
  scenario.Check(not asked, "the game leaves it at that")
end

function steps.awaits_release(version)
  repeat
    local _, _, _, _, _, text = scenario.Call(function(done)
      Script.HttpUtils.Instance:Get(scenario.Setting "server" .. "/update.json", 60, done)
    end)
  until text:find("/resource/" .. version .. "/", 1, true)
end

function steps.has_launcher(version)
  local launcher = CS.Launch.LaunchMgr.Ins.LaunchUpdate
  scenario.Equal(launcher.persistentLaunchVersion, version, "the launch version")
end

function steps.has_newest_launcher(version)
  steps.has_launcher(version)
  scenario.Check(CS.Launch.LaunchUpdateBase.useNewVision, "the server's code is loaded")
end

function steps.chooses_packs() CS.scenix.Preferences.SetInt("sw_vfs_loader", 1) end

local function Source()
  if Script.LuaManager.Instance:IsCoreScriptLoadFromVFS() then return "byte code" end
  return require("edition").source
end

function steps.from_bundle() scenario.Equal(Source(), "bundle", "the scripts' source") end
function steps.from_pack() scenario.Equal(Source(), "pack", "the scripts' source") end
function steps.from_byte_code() scenario.Equal(Source(), "byte code", "the scripts' source") end

function steps.compiles()
  local manager = Script.LuaManager
  manager.Instance:AddRKLoader(scenario.Load "exec_pb_0.asset")
  scenario.Await(function()
    return manager.HasByteCodeCache "luascript.zip" and manager.HasByteCodeCache "exec_pb_0.asset"
  end)
end

function steps.stays()
  print "the game stays"
  scenario.Await(function() return false end)
end

return function()
  for name, number in scenario.Setting("steps"):gmatch "([%a_]+) ?(%d*)" do
    print("step: " .. name .. " " .. number)
    steps[name](tonumber(number))
  end
end
