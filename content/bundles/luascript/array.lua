-- Makes a table that the client's jobs can work on where it lies: its room is there from the start.
local NewTable = require "table.new"

return function(size, value)
  local array = NewTable(size, 0)
  for i = 1, size do array[i] = value end
  return array
end
