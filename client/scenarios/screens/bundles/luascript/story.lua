-- Two windows of widgets and rich texts under the player's fingers. They are opened twice, and once more
-- after a restart.
local scenario, window, tour = require "scenario", require "window", require "tour"
local engine, UI = CS.scenix, CS.Druv.UI
local InlineText = CS.EmojiText.Lurnip.InlineText
local Carry, Heard, Note, Part, Place = window.Carry, window.Heard, window.Note, window.Part, window.Place

local function Buttons()
  local buy = Part("Buy", CS.Common_Util.UICDButton)
  buy.onClick:AddListener(Note "buy")
  scenario.Wait(buy.intervalTime)
  scenario.Tap(Place(buy))
  scenario.Tap(Place(buy))  -- too soon
  scenario.Wait(buy.intervalTime)
  engine.Input.PressTouch(0, {Place(buy)})
  scenario.Wait(0.3)
  scenario.Near(buy.transform.localScale, {1.05, 1.05}, "a pressed button's scale")
  engine.Input.ReleaseTouch(0)
  scenario.Wait(0.3)
  scenario.Near(buy.transform.localScale, {1, 1}, "its scale afterwards")
  Heard {"buy", "buy"}

  local twice = Part("Twice", UI.DoubleClickButton)
  twice.onClick:AddListener(Note "single")
  twice.onDoubleClick:AddListener(Note "double")
  for _, taps in ipairs {1, 2, 1} do
    for _ = 1, taps do scenario.Tap(Place(twice)) end
    scenario.Wait(0.5)
  end
  Heard {"single", "double", "single"}

  local hold, switch = Part("Hold", UI.PressButton), Part("Switch", UI.PreHeatToggle)
  hold.onPress:AddListener(Note "press")
  hold.onExit:AddListener(Note "release")
  switch.onValueWillChanged:AddListener(Note "asks for")
  Carry(hold, switch)
  scenario.Tap(Place(switch))
  scenario.Tap(Place(switch))
  switch.isOn = true
  scenario.Tap(Place(switch))
  Heard {"press", "release", "asks for true", "asks for true", "asks for false"}

  local pages = UI.EventTriggerListener.Get(window.Object "Pages")
  pages.onClick, pages.onSwipeLeft, pages.onSwipeRight = Note "page", Note "left", Note "right"
  local x, y = Place(pages)
  for _, way in ipairs {-200, 50, 51} do scenario.Drag(x, y, x + way, y) end
  Heard {"left", "page", "right"}
end

local function WidthOf(words)
  local ruler = Part("Ruler", engine.UIText)
  ruler.text = words
  return ruler.preferredWidth
end

local function LeftOf(text) return Place(text) - engine.UIRectangle.Of(text).size.x / 2 end

-- Taps the middle of `word`, which stands behind `pictures` of 40 pixels and the words `before`.
local function TapWord(text, pictures, before, word)
  local _, y = Place(text)
  scenario.Tap(LeftOf(text) + 40 * pictures + WidthOf(before .. word) - WidthOf(word) / 2, y)
end

local function Texts()
  local chat, faces = Part("Chat", InlineText), Part("Faces", CS.EmojiText.Lurnip.SpriteGraphic)
  chat.OnHrefClick:AddListener(Note "chat")
  scenario.Equal(#faces.MeshInfo.Vertices, 4, "the corners of the faces")
  TapWord(chat, 1, "", "[Castle]")
  TapWord(chat, 1, "[Castle] ", "calls")
  chat.text = "[1&smile][1&smile]at [-8&Gate] [2&unknown]"
  scenario.Frames(2)
  scenario.Equal(#faces.MeshInfo.Vertices, 8, "the corners of the faces")
  TapWord(chat, 2, "at ", "[Gate]")
  Heard {"chat :go 7", "chat  8"}

  local news = "<size=36>War</size> at "
  chat.text = news .. "[-8&North Gate] [1&smile][-9&Go]"
  for _, x in ipairs {0, 80} do
    engine.UIRectangle.Of(chat).anchoredPosition = {x, 700}
    scenario.Frames()
    local face = faces.transform:TransformPoint(faces.MeshInfo.Vertices[1])
    scenario.Near(face.x, LeftOf(chat) + WidthOf(news .. "[North Gate] "), "the place of the face", 5)
    TapWord(chat, 0, news, "[North Gate]")
    TapWord(chat, 1, news .. "[North Gate] ", "[Go]")
  end
  Heard {"chat  8", "chat  9", "chat  8", "chat  9"}

  for name, class in pairs {Offer = UI.LinkImageText, Letter = UI.LinkImageTextEx} do
    local text = Part(name, class)
    text.onHrefClick:AddListener(Note "link")
    scenario.Equal(text.transform.childCount, 1, "the number of pictures in a text")
    TapWord(text, 1, "", "Shop")
    TapWord(text, 1, "Shop ", "or")
    TapWord(text, 1, "Shop or ", "Mail")
    text.text = CS.Druv.Script.HtmlToRtf.Instance:to_richtext [[<font color="#ff0000">New</font>]] .. "<a href=news>s</a>"
    scenario.Frames(2)
    TapWord(text, 0, "", "New")
    TapWord(text, 0, "New", "s")
    Heard {"link shop", "link mail", "link news"}
  end
end

local function List()
  local list, heroes = Part("Heroes/List", CS.UI.PanelkitExtend.ScrollRectTable), {}
  for n = 1, 100 do heroes[n] = {name = "hero" .. n} end
  list.onItemRender = function(row, _, hero)
    local text = row.sceneObject:GetComponent(UI.LinkImageText)
    if not row.data then text.onHrefClick:AddListener(Note "row") end
    row.data = hero
    text.text = ("<a href=%s>%s</a>"):format(hero.name, hero.name)
  end
  list.data = heroes
  list:Refresh(0, -1)
  local left, top = Place(Part("Heroes", engine.UIScrollView))
  local function TapRows()
    scenario.Wait(0.5)
    for row = 1, 4 do scenario.Tap(left + 30, top + 50 - 100 * row) end
  end
  TapRows()
  Heard {"row hero1", "row hero2", "row hero3", "row hero4"}

  -- Three rows on; the first step of each drag only sets it off.
  for _ = 1, 2 do scenario.Drag(left + 30, top - 380, left + 30, top - 380 + 375, 5 * scenario.FRAME) end
  TapRows()
  Heard {"row hero7", "row hero8", "row hero9", "row hero10"}

  while list.recordCount > 2 do list:RemoveDataAt(0) end
  list:Refresh(0, -1)
  scenario.Wait(1)  -- it springs back to the top
  TapRows()
  Heard {"row hero99", "row hero100"}
end

local function Cards()
  local sword, shield = Part("Left/Sword", UI.Draggable), Part("Right/Shield", UI.Draggable)
  local chest = Part("Chest", UI.DropZone)
  local function Slots() return {sword.transform.parent.name, shield.transform.parent.name} end
  local weapon = {}
  sword.getUserData = function() return weapon end
  shield.onAccept = function(data) return data == weapon end
  chest.onAccept = shield.onAccept
  Carry(shield, sword)
  Carry(shield, chest)
  scenario.Equal(Slots(), {"Left", "Right"}, "the cards' slots after refused drops")
  Carry(sword, shield)
  scenario.Equal(Slots(), {"Right", "Left"}, "the cards' slots after a swap")

  scenario.EachFrame(function()
    if UI.Draggable.curDraggable ~= shield then return end
    shield.sceneObject:SetActive(false)
    return true
  end)
  Carry(shield, chest)
  Carry(sword, chest)
  scenario.Equal(Slots(), {"Chest", "Left"}, "the cards' slots after one was hidden on its way")
end

local function Stick()
  local stick, last = Part("Stick", UI.Joystick), nil
  stick.onWalk:AddListener(function(way) last = {"walk", way.x, way.y} end)
  stick.onRun:AddListener(function(way) last = {"run", way.x, way.y} end)
  stick.onEndMove:AddListener(function() Note "stop"(unpack(last)) end)
  local x, y = Place(stick)
  scenario.Drag(x, y, x + 300, y)
  scenario.Drag(x, y, x, y + 300, 0.3, 1)
  Heard {"stop walk 1 0"}
  scenario.Equal(last, {"run", 0, 1}, "the move of a locked stick")
  scenario.Tap(x, y)
  Heard {"stop run 0 1"}
end

local function Play()
  -- Texts keep what the template says, whatever the scripts would make of a text that is set.
  InlineText.textInlineSetHandle, UI.LinkImageText.textLinkImageSetHandle = Note "hook", Note "hook"
  window.Make "ui/window"
  InlineText.textInlineSetHandle, UI.LinkImageText.textLinkImageSetHandle = nil, nil
  window.Open()
  for _, part in ipairs {Buttons, Texts, List, Cards, Stick} do part() end

  -- It is closed under a finger.
  local x, y = Place(Part("Chest/Sword", UI.Draggable))
  engine.Input.PressTouch(0, {x, y})
  scenario.Frames()
  engine.Input.MoveTouch(0, {x, y + 100})
  scenario.Until(function() return UI.Draggable.curDraggable end)
end

return function()
  for _, Close in ipairs {window.Close, scenario.Restart, window.Close} do
    tour()
    Play()
    Close()
    scenario.Frames()
    engine.Input.ReleaseTouch(0)
    scenario.Frames(2)
    Heard {}
  end
end
