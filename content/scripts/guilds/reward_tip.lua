-- Describes a reward of the guild battle above the finger: [its name, its description].

local MIDDLE, MARGIN, ABOVE = 4, 16, 24  -- the anchor, and distances

function GuildBattleItemTip:InitElement()
  self._labItemName = self:Part('Label', 'Tip/Name')
  self._labItemTips = self:Part('Label', 'Tip/Tips')
  self._btnRoot, self.tr = self:Part('Widget', 'Tip'), self:Part('Sprite', 'Tip')
  self:OnTap('Beside', function() self:OnClickOk() end)
end

local function findFinger()
  local page = Qm.UIManager.GetWindow 'GuildBattleEnteredWindow'
  for _, reward in ipairs(page and { 'reward1', 'reward2' } or {}) do
    local isThere, finger = Helper.TryGetClickButtonPosition(page:GetChild('mask/cc/' .. reward), Vector2(0, 0))
    if isThere then return finger end
  end
end

function GuildBattleItemTip:OnOpen(pars)
  body(GuildBattleItemTip, 'OnOpen')(self, pars)
  self:InitElement()
  self._labItemName.text, self._labItemTips.text = pars[1], (pars[2]:gsub('\\n', '\n'))
  local finger, screen, place = findFinger(), self.Root:GetComponent 'Widget', Vector3(0, 0, 0)
  if finger then
    local room = (screen:Width() - self._btnRoot:Width()) / 2 - MARGIN
    local x = math.max(-room, math.min(finger.x - screen:Width() / 2, room))
    place = Vector3(x, finger.y - screen:Height() / 2 + self._btnRoot:Height() / 2 + ABOVE, 0)
  end
  self:setPos { place, MIDDLE }
end
