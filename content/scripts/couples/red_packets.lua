-- Fills the windows of red packets, in which players share diamonds.

require 'Lua.social.profile'

local function packets() return HongBaoMgr.Ins end
local function own() return RoleManager.Instance:UID() end

local function caught(packet)
  for _, share in ipairs(packet.recv) do if share.usersn == own() then return share.mcash end end
end

-- Requests the packets again after a reconnect, since others take their shares meanwhile.
function HongBaoListWindow:OnOpen(pars)
  body(HongBaoListWindow, 'OnOpen')(self, pars)
  AskWhileOpen.Now(self.Root, function() packets():HongBaoInfoReq() end)
end

function HongBaoListWindow:SetElement(cell)
  local slot, row = cell.slot, cell.root:Find 'Row'
  local packet = packets():getHongbaoSortInfo()[slot + 1]
  local mine, isLeft = caught(packet), #packet.recv < packet.cnt
  RoleData.GetHeadIcon(packet.usersn, row:Part('Image', 'Portrait/Icon'), packet.icon, packet.head_url,
    packet.head_md5)
  row:Part('Label', 'LabelName').text, row:Part('Label', 'LabelSum').text = packet.nick, tostring(packet.mcash)
  row:Part('Label', 'LabelShares').text = Text('packet_shares', #packet.recv, packet.cnt)
  row:Part('Label', 'LabelState').text = mine and Text('packet_yours', mine) or Text 'packet_gone'
  row:Find 'LabelState':SetActive(mine ~= nil or not isLeft)
  row:Find 'ButtonGet':SetActive(not mine and isLeft)
  Listener.Get(row:Find 'Back'):SetClick(function(go) self:onItemDetailClick(go, slot) end)
  Listener.Get(row:Find 'Portrait'):SetClick(function() SocialSystemMgr.Ins:GoLookPlayer(packet.usersn) end)
  Listener.Get(row:Find 'ButtonGet'):SetClick(function(go)
    go:SetActive(false)  -- until the list is reloaded: a second tap would be refused
    self:onItemGetClick(go, slot)
  end)
end

function HongBaoListWindow:CalcMineGain()
  local sum = 0
  for _, packet in ipairs(packets():getHongbaoSortInfo()) do sum = sum + (caught(packet) or 0) end
  self._minegainNumLabel.text = tostring(sum)
end

-- The amounts to choose from are in rows of three.
function HongBaoSendWindow:setItemInfo(index, go)
  local slot = tonumber(go:Parent().name) * 3 + index
  local choice = self._RedBags[slot + 1]
  local charm = Helper.GetGlobalConfig('HONGBAO_LEVEL_' .. choice.id)
  go.name = tostring(slot)
  go:Find 'select':SetActive(slot == self._selectslot)
  go:Part('Label', 'LabelSum').text = tostring(choice.value)
  go:Part('Label', 'LabelNeeds').text =
    charm > RoleManager.Instance:SelfData().CharmLevel and Text('packet_needs_charm', charm) or ''
  Listener.Get(go):SetClick(function(chosen) self:onItemClick(chosen) end)
end
