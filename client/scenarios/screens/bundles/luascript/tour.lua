-- The second window: a guide that leaves one button open, views that scroll in others, handles that move
-- what is shown, displays and a chat.
local scenario, window = require "scenario", require "window"
local engine, UI = CS.scenix, CS.Druv.UI
local Heard, Note, Object, Part, Place, Tap =
    window.Heard, window.Note, window.Object, window.Part, window.Place, window.Tap

local function Buttons()
  local alarm, pick, seat = Part("Alarm", UI.ClickButton), Part("Pick", UI.SelectButton), Part("Seat", UI.StateButton)
  alarm.onClick:AddListener(Note "alarm")
  pick.onSelect:AddListener(Note "picked")
  pick.onUnSelect:AddListener(Note "left")
  seat.onClick:AddListener(Note "seat")
  for _, button in ipairs {alarm, pick, pick, seat} do Tap(button) end
  Heard {"alarm", "picked", "left", "seat"}

  local image = Part("Seat", engine.UIImage)
  local function Look() return {image.color.a, image.sprite.name} end
  local looks = {}
  for i, state in ipairs {0, 0, 2, 1} do
    seat:SetState(state)
    looks[i] = Look()
  end
  scenario.Equal(looks, {{0.5, "coin"}, {0.5, "coin"}, {1, "star"}, {1, "coin"}}, "the looks of a seat")

  -- One lies on the other and passes the click on.
  Part("Below", engine.UIButton).onClick:AddListener(Note "below")
  Tap(Object "Cover")
  Heard {"below"}

  local veil = Part("Veil", UI.UIMakeHole)
  veil.sceneObject:SetActive(true)
  veil:SetArrow(Part("Alarm", engine.UIRectangle))
  scenario.Frames(2)
  for _, button in ipairs {seat, alarm, pick} do Tap(button) end
  veil:RemoveArrow()
  scenario.Frames(2)
  Tap(alarm)
  veil.sceneObject:SetActive(false)
  scenario.Frames(2)
  Tap(seat)
  Heard {"alarm", "seat"}
end

local function Scrolling()
  local floors = Part("Hall/Floors", engine.UIRectangle)
  local pictures = Part("Hall/Floors/Gallery/Pictures", engine.UIRectangle)
  local x, y = Place(Object "Hall")
  -- The first of five steps only sets a drag off.
  for _, way in ipairs {{150, 50}, {50, 150}} do scenario.Drag(x, y, x + way[1], y + way[2], 5 * scenario.FRAME) end
  scenario.Equal({floors.anchoredPosition.y, pictures.anchoredPosition.x}, {120, 120}, "the views' places")
  local books = Part("Hall/Floors/Shelf/Books", engine.UIRectangle)
  x, y = Place(Object "Hall/Floors/Shelf")
  scenario.Drag(x, y, x + 150, y, 5 * scenario.FRAME)
  scenario.Drag(x, y, x, y + 100, 5 * scenario.FRAME)
  scenario.Equal({floors.anchoredPosition.y, books.anchoredPosition.x}, {200, 120}, "the places of the floors and books")

  local strip = Part("Strip", UI.CScrollRect)
  strip.onBeginDrag, strip.onEndDrag = Note "turns", Note "turned"
  x, y = Place(strip)
  for _, way in ipairs {-500, 200} do scenario.Drag(x, y, x + way, y, 5 * scenario.FRAME) end
  Heard {"turns", "turned -400 -400 -412", "turns", "turned 160 -240 -206"}
  strip:SetContentAnchoredPosition(-206)
  scenario.Equal(strip.content.anchoredPosition.x, -206, "the strip's place")

  local team, frame, names = Part("Team", UI.ListFold), Object "Team/Frame", Object "Team/Frame/Names"
  team:SetFoldAction(Note "folded")
  for _, state in ipairs {{0, 150, 0}, {1, 0, 270}} do
    Tap(team)
    scenario.Wait(0.6)
    scenario.Near(frame.transform.localScale.y, state[1], "the scale of the list's frame")
    scenario.Near(names.transform.localPosition.y, state[2], "the list's place")
    scenario.Near(Object("Team/Arrow").transform.localEulerAngles.z, state[3], "the arrow's angle")
  end
  Heard {"folded true", "folded false"}
end

local function Handles()
  local handle, plate, turned = Part("Plate/Handle", UI.DragOnScreen), Part("Plate", engine.UIImage), 0
  handle.onBeginDrag:AddListener(Note "view")
  handle.onEndDrag:AddListener(Note "viewed")
  handle.onDrag:AddListener(function(step)
    turned = turned + step.x
    scenario.Check(plate.enabled, "the plate shows while the handle is dragged")
    scenario.Check(handle.transform.localPosition.x <= 108.01, "the handle stays on the plate")
  end)
  local x, y = Place(handle)
  scenario.Drag(x, y, x + 540, y)
  scenario.Near(turned, 0.5, "the turn of the view")
  scenario.Near(handle.transform.localPosition, {0, 0}, "the handle's place")
  scenario.Check(not plate.enabled, "the plate hides")
  Heard {"view", "viewed"}

  local panel = Object "Panel"
  x, y = Place(panel)
  scenario.Drag(x, y, x + 100, y - 50)
  scenario.Near(panel.transform.position, {x + 100, y - 50}, "the panel's place")

  Part("Plan", UI.ClickedOnUI).onMouseClick = Note "plan"
  x, y = Place(Object "Plan")
  scenario.Tap(x + 30, y - 20)
  Heard {"plan (30, -20)"}

  local swipe, way = Part("", UI.SwipeOnScreen), 0
  swipe.onMove:AddListener(function(step) way = way + step.x end)
  swipe.onMoveEnd:AddListener(Note "swiped")
  Part("", UI.ClickedOnScreen).onClick:AddListener(Note "free")
  scenario.Drag(600, 600, 816, 600)
  scenario.Drag(300, 600, 516, 600)  -- too far left
  scenario.Drag(x, y, x + 500, y)
  scenario.Near(way, 2, "the swipe's way")
  Heard {"free (600, 600)", "swiped (0, 0)", "free (300, 600)"}
end

local function Shapes()
  for _, name in ipairs {"Ground", "Hill", "Yard", "Gap/Wall"} do Part(name, CS.PointClick).Onclick = Note(name) end
  local x, y = Place(Object "Hill")
  for _, at in ipairs {{0, 0}, {-90, 90}, {-90, -90}} do scenario.Tap(x + at[1], y + at[2]) end
  Heard {"Hill", "Ground", "Hill"}
  x, y = Place(Object "Yard")
  scenario.Tap(x, y)
  scenario.Tap(x + 80, y)
  Heard {"Yard", "Gap/Wall"}
  local IsOver = CS.Druv.UI.ClickIsOverUI.Instance
  scenario.Check(IsOver:IsPointerOverUIObject {x, y}, "the yard is in the window")
  scenario.Check(not IsOver:IsPointerOverUIObject {600, 600}, "the rest of the screen is free")

  local token, slot = Part("Token", UI.DraggableImage), Part("Slot", UI.DropZone)
  local function IsCopied() return engine.SceneObject.Find "Token_drag_replace" ~= nil end
  token.getUserData = function() return "gold" end
  slot.onAccept = function(data)
    Note "slot"(data, IsCopied())
    return true
  end
  x, y = Place(token)
  window.Carry(token, slot)
  Heard {"slot gold true"}
  scenario.Equal({IsCopied(), Place(token)}, {false, x, y}, "whether a copy is left, and the token's place")
end

local function Displays()
  local news, line = Part("News/Line", UI.TextScroll), Part("News/Line", engine.UIRectangle)
  news:InitRunText()
  scenario.Wait(news.waitTime + 1)
  scenario.Near(line.anchoredPosition.x, -news.scrollSpeed, "the way of the news", 4)
  news:StopRunText()
  scenario.Equal(line.anchoredPosition.x, 0, "the place of the news")

  local tale = Part("Wanderer/Tale", engine.UIRectangle)
  tale.sceneObject:SetActive(true)
  scenario.Wait(1.8)  -- it rests for 0.8 of them
  scenario.Near(tale.anchoredPosition.x, 100 - UI.FlowText.c_moveSpeed, "the way of the tale", 3)

  local notice = Part("Notice", engine.UIText)
  for _, text in ipairs {{"Rain", "^Rain$"}, {"Rain, and in the evening a storm", "^Rain, .+…$"}} do
    notice.text = text[1]
    scenario.Frames(2)
    scenario.Check(notice.text:find(text[2]), "the notice is cut when it is too long")
    scenario.Near(engine.UIRectangle.Of(notice).size.x, notice.preferredWidth, "the notice's width")
    scenario.Check(notice.preferredWidth <= 300, "the notice isn't too wide")
  end

  local album = scenario.Load "ui/album"
  scenario.Equal(album:GetSpriteCount(), 2, "the album's pictures, each once")
  scenario.Equal(album:GetSpriteByName "coin", album:GetSpriteByIndex(1), "the coin's picture")
  scenario.Equal(album:GetSpriteByName "shield", nil, "a missing picture")

  local medal = Part("Chest/Medal", UI.SpriteSwitcher)
  local function Look() return Part("Chest/Medal", engine.UIImage).sprite.name end
  local looks = {Look()}
  for _, index in ipairs {1, 2, -1} do
    medal:Switch(index)
    looks[#looks + 1] = Look()
  end
  scenario.Equal(looks, {"coin", "star", "star", "star"}, "the medal's looks")
  local pose = Part("Chest/Medal", UI.ImageSelectAnimation)
  pose:Select()
  scenario.Wait(0.2)
  scenario.Near(medal.transform.localPosition, {0, 20}, "the place of the chosen medal")
  scenario.Near(medal.transform.localScale, {2, 2}, "its scale")

  Part("Ring", CS.CircleLayoutGroup):RefreshPosition()
  for name, place in pairs {North = {0, -100}, East = {100, 0}, South = {0, 100}} do
    scenario.Near(Object("Ring/" .. name).transform.localPosition, place, "the place of " .. name)
  end
end

local function Chat()
  Part("Sign", CS.TMPLinkHandler).onLinkClick:AddListener(Note "sign")
  local x, y = Place(Object "Sign")
  for _, at in ipairs {-250, 0} do scenario.Tap(x + at, y) end
  Heard {"sign castle"}

  local Keyboard = CS.MobileInputMgr
  local chat, field = Part("Chat", CS.ChatTMP), Part("Chat/Box", engine.UIInputField)
  local box = Part("Chat/Box", engine.UIRectangle)
  local function Box() return {box.offsetMin.y, box.size.y} end
  local function OnKeyboard(isShown, height)
    Note "keyboard"(isShown, height)
    chat:OnKeyboardAction(isShown, height)
  end
  Keyboard.Init()
  Keyboard.AddOnKeyboardAction(OnKeyboard)
  field.onValueChanged:AddListener(function(text) chat:OnMessageInputChanged(text) end)
  Tap(field)
  Heard {"keyboard true 900"}
  scenario.Equal(Box(), {900, 144}, "the box above the keyboard")
  field:Type(("a"):rep(70))
  scenario.Equal(Box(), {900, 192}, "the box of three lines")
  Part("Chat/Box", CS.EmojiInputTMP):SetText("[&ej_5]", false)
  scenario.Equal(field.text, [[<sprite name="tmp_bq3_5" anim=5,8,6>]], "the emoji in the field")
  Keyboard.SetText "Well done \u{1F44D}"
  Keyboard.InsertEmoji "smile"
  local message = Keyboard.GetTMPFormattedText()
  scenario.Equal(message, [[Well done <sprite name="1f44d"><sprite name="smile">]], "the message")
  chat:AddChatItem(CS.EmojiConverter.TMPToTextEmoji(message))
  Keyboard.HideKeyboard()
  chat:Send()
  Heard {"keyboard false 0"}
  scenario.Equal(Box(), {0, 144}, "the box at the bottom")
  scenario.Frames(2)
  local words = Object("Chat/List").transform:GetChild(0):Find "Words"
  scenario.Equal(words.sceneObject:GetComponent(engine.UILabel).text, message, "the bubble's text")
  Keyboard.RemoveOnKeyboardAction(OnKeyboard)
end

-- The game's own canvas, which the keyboard's height is told in.
local function Canvas()
  local canvas = engine.SceneObject.Find "/UIRoot/CanvasWithMesh"
  if canvas then return canvas end
  canvas = engine.SceneObject.Create "CanvasWithMesh"
  canvas.transform:SetParent(engine.SceneObject.Create("UIRoot").transform)
  for _, class in ipairs {engine.UICanvas, UI.GRaycaster, engine.UIEventSystem} do canvas:AddComponent(class) end
  return canvas
end

return function()
  window.Make("ui/tour", Canvas().transform)
  window.Open()
  for _, part in ipairs {Buttons, Scrolling, Handles, Shapes, Displays, Chat} do part() end
  window.Close()
  scenario.Frames()
  Heard {"viewed"}  -- a handle that is disabled counts as left
end
