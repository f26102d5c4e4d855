-- Backdrops for a player's page. Their pictures are in content/art/pictures/boards.

require 'Lua.items.goods'

local kFirst = 180000  -- the board that everybody has
local boards = {
  { 'festival', 'Festival', 1 },
  { 'garden', 'Garden', 2, gold = 2000 },
  { 'harbour', 'Harbour', 2, gold = 2500 },
  { 'spotlight', 'Limelight', 3, diamonds = 40 },
  { 'sweetheart', 'Sweetheart', 4, diamonds = 60 },
}
for i, board in ipairs(boards) do
  Goods.Add { ID = kFirst + i - 1, Type = Qm.BIGTYPE.BIGTYPE_ITEM, SubType = 336, Name = board[2], Avatar = 'board_' .. board[1],
              BagType = BagType.TIME, Quality = board[3], Tip = 'A backdrop for your profile.', gold = board.gold,
              diamonds = board.diamonds }
end

function BoardPicture(code) return 'UI/LD/boards/' .. (boards[code - kFirst + 1] or boards[1])[1] .. '.png' end
