-- The dialogs for parting, red packets and rings.

-- With a card, or its price, parts from the partner at once, which also closes this window; otherwise asks the
-- partner first.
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

-- Buys or changes a ring in the window of the couple's rings, which opens if need be.
local function click(kind)
  return function(self)
    local rings = Qm.UIManager.GetWindow 'CoupleChangeRingWindow' or Qm.UIManager.OpenWindow('CoupleChangeRingWindow', { 1 })
    rings:OnRingClick(self.m_Ring, kind)
  end
end
RingItem.OnClickBuy, RingItem.OnClickChange = click(RingClick.Buy), click(RingClick.Use)
