-- What members give to their guild, and what they get for it.

local function sorted(rows, key, fits)
  local list = {}
  for _, row in pairs(rows) do
    if not fits or fits(row) then list[#list + 1] = row end
  end
  table.sort(list, function(left, right) return left[key] < right[key] end)
  return list
end

GuildContributionWindowNew = class(WindowScript)

function GuildContributionWindowNew:OnInit()
  self:On('Mask/Board/Background/btn_close', function()
    Qm.UIManager.CloseWindow('GuildContributionWindowNew', true)
  end)
  self:Listen('CS_PacketGuildContributeRes', function(answer)
    if not Helper.CheckServerErrorCode(answer.res) then return end
    TopUI.Instance:ShowTip(Helper.GetLanguage 'guild_thanks', 0.5, nil)
    GuildManager.Instance:MyInfoReq()
  end)
  self:Listen('CS_PacketGuildMyInfoRes', function() self:ShowTimes() end)
end

function GuildContributionWindowNew:OnOpen()
  self:ShowTimes()
  for i, row in ipairs(sorted(DataManager.Instance._contributeReturnDatas:GetUnits(), 'id')) do
    local path = 'Mask/Board/Gift' .. i
    self:Part('Sprite', path .. '/Icon').sprite = row.moneytype == Qm.MONEYTYPE.GCASH and 'coin' or 'gem'
    self:Part('Label', path .. '/Price').text = tostring(row.cash)
    self:Part('Label', path .. '/Worth').text = (Helper.GetLanguage 'guild_worth':gsub('{0}', row.playercontribute))
    self:On(path .. '/Give', function() People.Send('CS_PacketGuildContributeReq', { contributeid = row.id }) end)
  end
end

function GuildContributionWindowNew:ShowTimes()
  local left = Helper.GetGlobalConfig 'GUILD_GIFTS_A_DAY' - GuildManager.Instance.contributeCnt
  self:Part('Label', 'Mask/Board/Left').text = (Helper.GetLanguage 'guild_gifts_left':gsub('{0}', math.max(left, 0)))
end
