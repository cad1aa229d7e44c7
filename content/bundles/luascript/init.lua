-- The first module that runs. From then on the client calls those of these global functions that
-- exist: FixedUpdate(step), Update(delta), LateUpdate(), OnEndOfFrame(), ClickBackBtn(isSecond).
require "restart"
local game = require "game"

function Update(delta) game.Update(delta) end
function ClickBackBtn(isSecond) game.Back(isSecond) end

game.Start()
