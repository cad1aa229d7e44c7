-- A text that doesn't ship with the client: it is downloaded when it is first asked for, and kept.
local AssetLoader = CS.Druv.Base.AssetLoader

local BUNDLE = "art/late/story.txt"

local letter = {}

function letter.Read()
  AssetLoader.LoadAssetAsync(BUNDLE, "", function(asset)
    print("a letter comes: " .. (asset and asset.text or "it is lost"))
    AssetLoader.UnloadAssetBundle(BUNDLE, false)
  end)
end

return letter
