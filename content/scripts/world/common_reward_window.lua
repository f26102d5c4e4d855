-- What the player has been given: [item codes, their counts, caption].

CommonRewardWindow = class(WindowScript)
Rewards = {}

local kFrames = { 'frame_green', 'frame_blue', 'frame_pink', 'frame_gold' }
local kInRow, kCell = 4, 108

-- Fills the piece `item`.
function Rewards.Draw(cell, code, count)
  local item = ItemDataManager.Instance:GetItem(code)
  cell:GetComponent('Sprite'):SetSprite(kFrames[item.Quality] or kFrames[1])
  cell:Find('Icon'):SetActive(item.Avatar ~= '')
  if item.Avatar ~= '' then ItemPicture.Show(cell:Find('Icon'):GetComponent 'Image', item) end
  cell:Find('Count'):GetComponent('Label').text = tostring(count)
end

function CommonRewardWindow:OnInit()
  self.grid = self.window:GetChild 'Board/Things/View/Grid'
  self.things = Choices.New(self.window:GetChild 'Board/Thing', self.grid,
    function(cell, thing) Rewards.Draw(cell, thing.code, thing.count) end,
    function() return false end,
    function(thing)
      local item = ItemDataManager.Instance:GetItem(thing.code)
      Qm.UIManager.OpenWindow('ItemTipCenter', { item.Name, item.Tip, false })
    end)
  self:On('Board/Ok', function() Qm.UIManager.CloseWindow('CommonRewardWindow', true) end)
end

function CommonRewardWindow:OnOpen(pars)
  local things = {}
  for i, code in ipairs(pars[1]) do things[i] = { code = code, count = pars[2][i] or 1 } end
  self:Part('Label', 'Board/Ribbon/Title').text = pars[3] or ''
  self.things:Show(things)
  -- A single row stands in the middle.
  local across = math.min(#things, kInRow)
  self.grid:SetLocalPosition(Vector3(-(across - 1) * kCell / 2, #things > kInRow and kCell / 2 or 0, 0))
end
