-- A window that lists a thousand recruits with nine rows. It scrolls to the end and taps a row.
local AssetLoader = CS.Druv.Base.AssetLoader
local Input = CS.scenix.Input
local UIUtil = CS.Common_Util.UIUtil

local pictures = require "pictures"

local BADGES = {{0.9, 0.35, 0.3, 1}, {0.35, 0.75, 0.45, 1}, {0.35, 0.6, 0.95, 1}}

local roster = {}
local Close

local function Render(row, n, recruit)
  UIUtil.SetText(row, recruit.name, "Name")
  UIUtil.GetComponent(row, CS.scenix.UIImage, "Badge").color = BADGES[n % #BADGES + 1]
  local onClick = row.sceneObject:GetComponent(CS.scenix.UIButton).onClick
  onClick:RemoveAllListeners()
  onClick:AddListener(function()
    print(recruit.name .. " is chosen")
    Close()
  end)

  if n < 1000 then return end
  pictures.Take("list", function()
    local middle = row.transform.position
    Input.PressTouch(0, {middle.x, middle.y})
    Input.ReleaseTouch(0)
  end)
end

function roster.Open(onClosed)
  AssetLoader.LoadAssetAsync("ui/roster", "", function(template)
    local window = UIUtil.AddChild(nil, template)
    function Close()
      CS.scenix.Object.Destroy(window)
      onClosed()
    end
    local list = UIUtil.GetComponent(window, CS.UI.PanelkitExtend.ScrollRectTable, "Window/List")
    local recruits = {}
    for n = 1, 1000 do recruits[n] = {name = "recruit " .. n} end
    list.onItemRender = Render
    list.data = recruits
    list.onItemRenderComplete = function()
      list.onItemRenderComplete = nil
      list:ScrollTo(993)
    end
  end)
end

return roster
