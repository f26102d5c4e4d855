-- The prizes of a draw. They are shown even if the player has left the window before the lights stopped.

Prizes = class()

local kBagIsFull = 2070

-- Call it as soon as the answer comes: later, a pet just won would count as one owned before.
function Prizes.Of(answer)
  local pets = {}
  for i, code in ipairs(answer.lotteryid) do
    local isPet = ItemDataManager.Instance:GetItem(code).Type == Qm.BIGTYPE.BIGTYPE_AVPET
    if isPet and PetManager.Instance:petExist(code) then
      pets[#pets + 1] = BagData { ID = code, Number = answer.lotterycnt[i] }
    end
  end
  return setmetatable({ answer = answer, secondPets = pets }, Prizes)
end

function Prizes:Tell()
  if #self.answer.lotteryid == 0 then return end
  local news = { self.answer.lotteryid, self.answer.lotterycnt, Text 'lottery_won' }
  Winnings.Tell('CommonRewardWindow', news, function() self:TellTheRest() end)
end

function Prizes:TellTheRest()
  PetManager.Instance:openPetResolve(self.secondPets)
  if self.answer.bagfull then TopUI.Instance:ShowTip(Text(kBagIsFull), 2, nil) end
end

-- Shows the prizes if the draw's window has closed meanwhile.
Ears():Listen('CS_PacketLotteryRes', function(answer)
  local reels = Qm.UIManager.GetWindow 'LuckyDrawWindow'
  if Qm.UIManager.GetWindow 'LotteryWindow' or reels and reels.m_bIsTurning then return end
  if answer.res == 0 then Prizes.Of(answer):Tell() end
end)
