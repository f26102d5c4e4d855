-- A baby that has been played with shows what it does with the toy.
function CoupleHouse:OnBabyPlayRes(stream)
  local answer = Messages.Read('CS_PacketBabyPlayRes', stream)
  if answer.res ~= 0 then return end
  self:UpdateBaby()
  local baby, toy = self:GetBaby(answer.babyid), ItemDataManager.Instance:GetItem(answer.itemcode)
  if baby and toy then baby:OnPlay(toy.Halo, answer.addhappy) end
  ClientMsgDispatcher.Instance:Dispatch(MsgHandle.MH_Baby, MsgAction.MA_RefreshBaby, {})
end
