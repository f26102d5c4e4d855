-- Sends presents, and tells the player of those that arrive.

local kEverybody = 1                   -- a list in the window that chooses a player
local kGrandPresent = 605              -- sub-type of presents that fill the screen
local kSeconds, kGrandSeconds = 3, 4.5

function PresentSendWindow:OnOpen(pars)
  self.globalCfg = Helper.GetGlobalConfig 'WEALTHEXP_EXCHANGE1'
  self:OnTap('Mask/Board/Information/btn_send', function() self:onBtnSendClicked() end)
  self:setPars(pars)
end

function PresentSendWindow:onBtnSendClicked()
  local board = Qm.UIManager.GetWindow 'PresentWindow'
  if not board then return end
  self:Announce()
  if self.targetSn == 0 then
    return Qm.UIManager.OpenWindow('PresentChoosePlayerWindow', { kEverybody, true, self.currentNum })
  end
  local slot = Qm.PacketSlotUserInfo { baseinfo = Qm.PacketBaseInfo { usersn = self.targetSn, nick = board:TargetName() } }
  Raise(MsgHandle.MH_Present, MsgAction.MA_PresentSetTarget, slot, true, self.currentNum)
end

local words = ''  -- giver and receiver of the room's latest present

local function tellOf(present, giver)
  local name = ItemCell.ThingOf(present.itemcode).Name
  TopUI.Instance:ShowTip(Text('present_came', giver, present.itemcnt, name), kSeconds, nil)
end

-- Tells of a present whose giver is not in the room: only the log of presents has the giver's name.
local function tellOfOneFromAfar(present)
  AskServer('CS_PacketItemPresentLogReq', {}, function(answer)
    for _, entry in ipairs(answer and answer.presentlog or {}) do
      if entry.usersn == present.sourcesn then return tellOf(present, entry.nick) end
    end
  end)
end

-- Tells the player of presents. In a room, its window shows them, with the giver's name if the giver is there. During
-- a dance, outside rooms, and if the giver is elsewhere, a line of text tells of them.
function HearOfPresents()
  Ears():Listen('CS_PacketItemSendPresentRes', function(present)
    local room, isNotice = Room.CurrentRoom(), present.res == Qm.ret_error_code.ERROR_SEND_PRESENT_NOTICE
    local giver = room and room:GetRoleData(present.sourcesn)
    if room then words = giver and Text('present_from', giver.nick, present.targetnick) or '' end
    if not isNotice or room and present.targetsn ~= RoleManager.Instance:UID() then return end
    if not giver then return tellOfOneFromAfar(present) end
    local isDance = room.phase ~= 'waiting' and not RoomKinds.Of(room).voice
    if isDance then tellOf(present, giver.nick) end
  end)
end

-- Shows a present's effect. Its window closes with a room's window, and may have to open again.
function ItemDataManager:showNormalPresentEff(code, count, window)
  local present = self:GetItem(code)
  if present.EffectItem == 0 then return end
  if not window or not window:IsOpen() then
    Qm.UIManager.OpenWindow('EffectWindow', {})
    window = Qm.UIManager.GetWindow 'EffectWindow'
  end
  window:addEffect(EffectWindow.EffThing { effId = present.EffectItem, count = count, noticeStr = words,
                                           destroySec = present.SubType == kGrandPresent and kGrandSeconds or kSeconds })
end
