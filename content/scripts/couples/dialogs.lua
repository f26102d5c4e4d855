-- What the dialogs around couples leave to the scripts.

-- With a card, or its price, the player leaves at once, and this letter's window goes with the couple; otherwise the
-- partner is asked.
function SeparateLetter:OnOKClick()
  if self.isforce then
    AskServerOnce('CS_PacketCoupleBreakReq', { title = '', content = Helper.ValidateText(self._input:Value(), false) })
  else
    AskServer('CS_PacketCoupleSeprateReq', {})
    self:OnCloseClick()
  end
end

function RecvRedPacketsTip:setCurGain()
  if self._cur or #self._gains == 0 then return end
  self._cur, self._gains = self._gains[1], { table.unpack(self._gains, 2) }
  self._name.text, self._gain.text = Text('couple_red_packet_from', self._cur.name), tostring(self._cur.gain)
end

-- Rings that are shown elsewhere lead to the couple's rings.
local function click(kind)
  return function(self)
    local rings = Qm.UIManager.GetWindow 'CoupleChangeRingWindow' or Qm.UIManager.OpenWindow('CoupleChangeRingWindow', { 1 })
    rings:OnRingClick(self.m_Ring, kind)
  end
end
RingItem.OnClickBuy, RingItem.OnClickChange = click(RingClick.Buy), click(RingClick.Use)
