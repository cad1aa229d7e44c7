-- A small game: heroes march to a fortress, rest there, and set out again. It prints what it does.
-- Each module that it requires shows one thing that the client offers to scripts.
local MainLoop = CS.Druv.Script.MainLoop
local MessageManager = CS.Druv.Base.MessageManager

local basket = require "basket"
local duel = require "duel"
local account = require "account"
local herald = require "herald"
local letter = require "letter"
local map = require "map"
local march = require "march"
local music = require "music"
local player = require "player"
local roster = require "roster"
local season = require "season"
local tables = require "tables"

local game = {}
local onTheWay = 0
local rest = 0

local function SetOut()
  for _, hero in ipairs(tables.heroes) do
    march.Begin(hero)
    onTheWay = onTheWay + 1
  end
end

local function OnArrived()
  onTheWay = onTheWay - 1
  if onTheWay > 0 then return end
  print "everybody has arrived and rests"
  rest = 5
end

local function OnPause(isPaused) print(isPaused and "the game pauses" or "the game goes on") end

function game.Start()
  print "the game starts"
  MessageManager.AddListener("arrived", OnArrived)
  MainLoop.Instance:RegisterApplicationPauseHandler(OnPause)
  -- The client keeps such a handler across a restart, and with it all of this game.
  CS.GameReStart.Instance:RegisterCallback(function() MainLoop.Instance:UnRegisterApplicationPauseHandler(OnPause) end)
  account.LogIn()
  season.Mend()
  music.Play()
  basket.Play()
  letter.Read()
  herald.Ask()
  roster.Open(function() duel.Fight(map.Open) end)  -- each has the whole screen
  tables.Load(SetOut)
  player.Play()
end

function game.Update(delta)
  map.Update()
  if rest <= 0 then return end
  rest = rest - delta
  if rest <= 0 then SetOut() end
end

function game.Back(isSecond)
  print(isSecond and "back again: here the game would end" or "back: once more to leave")
end

return game
