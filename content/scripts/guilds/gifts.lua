-- Members' gifts to their guild, and their rewards.

local function sorted(rows, key, fits)
  local list = {}
  for _, row in pairs(rows) do
    if not fits or fits(row) then list[#list + 1] = row end
  end
  table.sort(list, function(left, right) return left[key] < right[key] end)
  return list
end

local kGold, kDiamonds = 0, 1
local kPlaces = 4  -- rows for gifts in the window
local giving = AwaitedAnswer('CS_PacketGuildContributeRes', function(answer)
  if not Helper.CheckServerErrorCode(answer.res) then return end
  Hint 'guild_thanks'
  GuildManager.Instance:MyInfoReq()
end)

-- Disables `button` until a second after the answer: a second tap would give again. Without an answer, the next tap asks
-- the server what became of the gift.
local function rest(button)
  local kPatience, kPause = 8, 1
  local latest = Time.Real() + kPatience
  button:SetIsEnabled(false)
  button:StartRoutine(function()
    while giving:IsOnItsWay() and Time.Real() < latest do wait() end
    wait(kPause)
    button:SetIsEnabled(true)
  end)
end

GuildContributionWindowNew = class(WindowScript)

function GuildContributionWindowNew:OnInit()
  self:On('Mask/Board/Background/btn_close', function()
    Qm.UIManager.CloseWindow('GuildContributionWindowNew', true)
  end)
  self:On('Mask/Board/Log', function() Qm.UIManager.OpenWindow('GuildContributionLogWindow', {}) end)
  self:Listen('CS_PacketGuildMyInfoRes', function() self:ShowTimes() end)
end

function GuildContributionInfo:setup(playerValue, guildValue, tokenType, tokenValue)
  self.playerValue, self.guildValue, self.tokenType, self.tokenValue = playerValue, guildValue, tokenType, tokenValue
  local function write(path, text) self:Part('Label', path).text = text end
  write('lab_player_value', Text('guild_worth', self:getPlayerValue()))
  write('lab_guild_value', Text('guild_worth_all', self:getGuildValue()))
  write('token/lab_token_value', tostring(tokenValue))
  self:GetChild 'token/spr_gold':SetActive(tokenType == kGold)
  self:GetChild 'token/spr_diamond':SetActive(tokenType == kDiamonds)
end

function GuildContributionWindowNew:OnOpen()
  self:ShowTimes()
  self.gifts = {}
  local rows = sorted(DataManager.Instance._contributeReturnDatas:GetUnits(), 'id')
  for place = 1, kPlaces do self.window:GetChild('Mask/Board/Gift' .. place):SetActive(place <= #rows) end
  for i, row in ipairs(rows) do
    local path = 'Mask/Board/Gift' .. i
    local gift = GuildContributionInfo(self.window:GetChild(path))
    gift:setup(row.playercontribute, row.guildexp, row.moneytype == Qm.MONEYTYPE.GCASH and kGold or kDiamonds, row.cash)
    self.gifts[i] = gift
    local button = self:Part('Button', path .. '/Give')
    button:SetIsEnabled(true)  -- the routine that enables it again ends with the window
    self:On(path .. '/Give', function()
      if gift:OnClick() and giving:Ask('CS_PacketGuildContributeReq', { contributeid = row.id }) then rest(button) end
    end)
  end
end

function GuildContributionWindowNew:ShowTimes()
  local left = Helper.GetGlobalConfig 'GUILD_GIFTS_A_DAY' - GuildManager.Instance.contributeCnt
  self:Part('Label', 'Mask/Board/Left').text = Text('guild_gifts_left', math.max(left, 0))
end
