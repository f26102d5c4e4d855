-- The page of the player's guild: its summary, the daily sign-in, and which members are online.

local kPage = 'Mask/Bottom/MyGuildActive/Right/'

function GuildWindow:showMyGuildInfo()
  local manager = GuildManager.Instance
  local guild, needs = manager.SelfGuildInfoDetail, manager:getTargetExp()
  local function write(path, text) self:Part('Label', kPage .. path).text = text end
  write('Info/lab_my_guild_name', guild.name)
  write('Info/lab_my_guild_id', Text('guild_no', guild.guildid))
  write('Info/lab_my_Guild_Level', 'Lv.' .. guild.level)
  write('Info/lab_my_guild_member_count', guild.curuser .. '/' .. guild.maxuser)
  write('Info/guild_info/guild_info_label', guild.notice)
  write('Info/my_guild_exp/lab_my_guild_exp', Amounts.Short(guild.exp) .. '/' .. Amounts.Short(needs))
  self:Part('ProgressBar', kPage .. 'Info/my_guild_exp'):SetValue(guild.exp / math.max(needs, 1))
  GuildEmblem.Show(self:Part('Image', kPage .. 'icon'), guild.icon)
  local rights = GuildManager.RightsOf(manager.Duty)
  local function lead(path, window, isShown)
    self:GetChild(kPage .. path):SetActive(isShown)
    self:OnTap(kPage .. path, function() Qm.UIManager.OpenWindow(window, {}) end)
  end
  lead('icon/btn_gifts', 'GuildGiftReviewWindow', true)
  self:GetChild(kPage .. 'Info/btn_more_room'):SetActive(rights.Enlarge and manager:MayGrow())
  self:OnTap(kPage .. 'Info/btn_more_room', function()
    if manager:OffersRoom() then Qm.UIManager.OpenWindow('GuildExpansionWindow', {}) end
  end)
  lead('Info/guild_info/btn_notice', 'ModifyGuildWindow', rights.notice)
  lead('buttons/btn_battle', 'DanceGameArenaStageWindow', true)
  for button, may in pairs { btn_setting = rights.FamSetting, btn_examine_application = rights.JoinPermission,
                             btn_invite = rights.Invite } do
    self:Part('Button', kPage .. 'buttons/' .. button):SetDisabledLook(not may)  -- a tap says why
  end
  write('buttons/btn_checkin/Face/Label', Text(manager.IsSignedToday and 'guild_signed' or 'guild_sign'))
  self:Part('Button', kPage .. 'buttons/btn_checkin'):SetIsEnabled(not manager.IsSignedToday)
end

-- Shows the daily gift, which is already in the bag.
function GuildWindow:onGuildSignRes(stream)
  local answer = Messages.Read('CS_PacketGuildSignRes', stream)
  if not Helper.CheckServerErrorCode(answer.res) then return end
  Qm.UIManager.OpenWindow('CommonRewardWindow', { answer.itemcode, answer.itemcnt, Text 'guild_gift' })
  self:sendGuildMyInfoRequest()
end

function GuildMemberInfo:setActiveGO(isThere)
  self:GetChild 'Content/StateOn':SetActive(isThere)
  self:GetChild 'Content/StateOff':SetActive(not isThere)
end
