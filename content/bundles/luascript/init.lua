-- The first module that runs. When it has, the client calls those of these global functions that exist:
-- FixedUpdate(step), Update(delta), LateUpdate(), OnEndOfFrame(), ClickBackBtn(isSecond).
require "restart"
require "upgrade".Check()  -- before the game, so that one that doesn't start still fetches its mend
local game = require "game"

function Update(delta) game.Update(delta) end
function ClickBackBtn(isSecond) game.Back(isSecond) end

game.Start()
