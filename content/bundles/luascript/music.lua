-- Music is asked for by its number, loaded like any asset, and fades in.
local Script = CS.Druv.Script

local MARCH = 1

local music = {}

function music.Play()
  Script.SoundEngine.SetVolume(Script.ChannelGroup.BGM, -6)
  Script.MusicController.SetBackgroundMusic(MARCH, true, true, function(seconds)
    print("the band plays for " .. seconds .. " seconds")
  end)
end

return music
