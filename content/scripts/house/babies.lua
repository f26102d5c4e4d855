-- The signs over babies at home: whether they are on a task, and how they feel.

local kLoves, kLaughs, kCries = 1, 2, 3
local kLow, kBetweenTears = 30, 12  -- food or joy, of 100, below which a baby cries; seconds

local function feel(baby, face)
  local board = baby and baby.mNameBoard
  if board and board.node:IsActive() then board:OnExpression(face) end
end

local function askForCare(baby)
  if baby.asksForCare then return end
  baby.asksForCare = baby:StartRoutine(function()
    while true do
      wait(kBetweenTears)
      if math.min(baby.babyData.feed, baby.babyData.happy) < kLow then feel(baby, kCries) end
    end
  end)
end

function ShowBabiesOnTask()
  local house = CoupleHouse.CurrentHouse
  for _, info in ipairs(house and BabyManager.Instance:MyBabyInfo() or {}) do
    local baby = house:GetBaby(info.id)
    if baby then baby:ShowInTask(IsBabyOnTask(info.id)) end
  end
end

function CoupleHouse:UpdateBaby()
  body(CoupleHouse, 'UpdateBaby')(self)
  ShowBabiesOnTask()
  for _, info in ipairs(BabyManager.Instance:MyBabyInfo()) do
    local baby = self:GetBaby(info.id)
    if baby then askForCare(baby) end
  end
end

function CoupleHouse:OnBabyFeedRes(stream)
  body(CoupleHouse, 'OnBabyFeedRes')(self, stream)
  local answer = Messages.Read('CS_PacketBabyFeedRes', stream)
  if answer.res == 0 then feel(self:GetBaby(answer.babyid), kLaughs) end
end

-- Shows how the baby plays with the toy.
function CoupleHouse:OnBabyPlayRes(stream)
  local answer = Messages.Read('CS_PacketBabyPlayRes', stream)
  if answer.res ~= 0 then return end
  self:UpdateBaby()
  local baby, toy = self:GetBaby(answer.babyid), ItemDataManager.Instance:GetItem(answer.itemcode)
  if baby and toy then baby:OnPlay(toy.Halo, answer.addhappy) end
  feel(baby, kLoves)
  Raise(MsgHandle.MH_Baby, MsgAction.MA_RefreshBaby)
end
