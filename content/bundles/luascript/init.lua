-- The first module that runs. The client calls the global functions below each frame.
local game = require "game"

function Update(delta) game.Update(delta) end
function FixedUpdate(step) end
function LateUpdate() end
function OnEndOfFrame() end
function ClickBackBtn(isSecond) game.Back(isSecond) end

game.Start()
