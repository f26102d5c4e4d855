-- The rungs of the ladder, and their badges.

GlobalConfig.Tune {
  LADDER_SEASON_DAYS = 28,
  LADDER_STAGE = 201,
  BASE_SCORE_BATTEL = 2000, SCORE_RATIO_BATTEL = 20000, -- the bar shows up to about twice the rival's score
}

local function rungs() return DataManager.Instance._ladderLevellistDatas end

function LadderMgr:GetLadderLevelInfoByExp(points)
  local reached
  for _, rung in pairs(rungs():GetUnits()) do
    if rung.needpoint1 <= math.max(points, 0) and (not reached or rung.level > reached.level) then reached = rung end
  end
  return reached
end

function GameBadgeCell:SetExp(points)
  local rung = LadderMgr.Instance:GetLadderLevelInfoByExp(points)
  if rung then self:SetData(rung.level) end
end

function GameBadgeCell:SetData(level, stars)
  self._lv, self._star = level, stars or -1
  self:setIcon(false)
end

function GameBadgeCell:setIcon(force)
  if not force and self._lv == self._curlv and self._star == self._curstar then return end
  if not rungs():ContainsKey(self._lv) then return end
  self._curlv, self._curstar = self._lv, self._star
  local rung = rungs():GetUnit(self._lv)
  self._icon:SetTexture(Common.ResourceLoader.Load('UI/LD/Badge/' .. rung.battebage .. '.png', 'Texture'))
  self._icon:SetMask(Common.ResourceLoader.Load('UI/LD/BadgeAlpha/' .. rung.battebage .. '.png', 'Texture'))
  for star, light in ipairs(self._lights) do light:SetActive(star <= (self._star < 0 and rung.star or self._star)) end
end

-- Tells that the player has climbed. Opened with [the rung before, the rung now].
DanceGame1v1Upgrade = class(WindowScript)

function DanceGame1v1Upgrade:OnInit()
  self:On('Ok', function() Qm.UIManager.CloseWindow('DanceGame1v1Upgrade', true) end)
end

function DanceGame1v1Upgrade:OnOpen(pars)
  local before, now = rungs():GetUnit(pars[1]), rungs():GetUnit(pars[2])
  self:Part('GameBadgeCell', 'Badge'):SetData(now.level)
  self:Part('Label', 'Rungs').text = Text('ladder_rung_up', before.name, now.name)
  for _, reward in ipairs(LadderRewards.All()) do
    if reward.rank == 0 and reward.needpoint == now.needpoint1 then
      local thing = LadderRewards.Item(reward).Name
      self:Part('Label', 'Reward').text = Text('ladder_rung_reward', thing)
    end
  end
end
