-- The lottery window: the prizes on its board, the avatar beside it, and the draw.

require 'Lua.core.global_config'
require 'Lua.draws.prizes'

GlobalConfig.Add {
  LOTTERY_COST1 = 20, LOTTERY_COST5 = 90,  -- diamonds for one draw, for five
  LOTTERY_POINT = 2, LOTTERY_POINT5 = 10,  -- points that a paid draw brings, to spend in the lucky shop
}
GlobalConfig.Tune { LOTTERY_FREE_WAIT = 300 }  -- seconds from one free draw to the next

local kButtons = 'Mask/LuckyItemContainer/Button/'

-- Moves the avatar's preview, made for half a screen, into the strip beside the board, and hides its stand.
local function placeModel()
  local board = Qm.UIManager.GetWindow 'DragRoleBoardWindow'
  board:GetChild 'Mask/TopLeftPos':SetLocalPosition(Vector3(-480, 268, 0))
  board:GetChild 'Mask/BottomRightPos':SetLocalPosition(Vector3(-220, -112, 0))
  board:GetChild 'Mask/DragPanel':SetLocalPosition(Vector3(-350, 60, 0))
  board:Part('Widget', 'Mask/DragPanel'):SetSize(220, 300)
  board:Part('Sprite', 'Mask/DragPanel/lotteryTaiZi'):SetSprite ''
end

function LotteryWindow:TryOnSuit()
  placeModel()
  for _, code in ipairs(self.TryOnSuitIdLst) do
    RoleManager.Instance:Extra():ChangePart(ItemDataManager.Instance:GetItem(code).Site, code)
  end
end

function LotteryWindow:UpdateLeft()
  local clothes = {}
  for i, area in ipairs(self.BoxCliderGos) do
    local cell, code = area:Parent(), self.ShowIds[i]
    if code then
      local item, count = ItemCell.ThingOf(code), self.ShowNums[i]
      area.name = tostring(code)
      ItemPicture.Show(cell:Part('Image', 'Icon'), item)
      cell:Part('Label', 'Count').text =
        item.BagType == BagType.TIME and Text('time_days', count) or count > 1 and tostring(count) or ''
      if Wardrobe.Find(code) then clothes[#clothes + 1] = code end
    end
  end
  for button, points in pairs { BtnOne = self.iOneFen, BtnFive = self.iFiveFen } do
    self:Part('Label', kButtons .. button .. '/Label_fen').text = Text('lottery_brings', points)
  end
  self:UpdateRight()
  if #self.TryOnSuitIdLst == 0 and Qm.UIManager.GetWindow 'DragRoleBoardWindow' then
    self.TryOnSuitIdLst = clothes
    self:TryOnSuit()
    self.LotteryPath:StartRoutine(self:ShowFly())
  end
end

local function finish(self)
  Raise(MsgHandle.MH_LotteryEffect, MsgAction.MA_lotteryEffect)
  self:RequestLotteryInfo()
end

function LotteryWindow:OnLotteryRes(bytes)
  local answer = Messages.Read('CS_PacketLotteryRes', bytes)
  if not Helper.CheckServerErrorCode(answer.res) then return finish(self) end
  local cellOf, cells, prizes = {}, {}, Prizes.Of(answer)
  for cell, code in ipairs(self.ShowIds) do cellOf[code] = cell end
  for _, code in ipairs(answer.lotteryid) do cells[#cells + 1] = cellOf[code] end
  self.RewardIds, self.RewardNums, self.LotteryJackPot = answer.lotteryid, answer.lotterycnt, cells
  if #cells == 0 then  -- the board does not show these prizes: the server's have changed
    prizes:Tell()
    return finish(self)
  end
  self.IsLotterying, self.untold = true, prizes
  self.LotteryEffectGo:SetActive(not self.IsFive)
  self.LotteryPath:StartRoutine(self:LuckyGo())
  self.LotteryPath:StartRoutine(function()
    while not Qm.UIManager.GetWindow 'CommonRewardWindow' do wait(0.1) end
    self.untold = nil
    prizes:TellTheRest()
    finish(self)
  end)
end

function LotteryWindow:OnClose()
  body(LotteryWindow, 'OnClose')(self)
  if self.untold then self.untold:Tell() end
  self.untold = nil
end
