-- The window while an anchor sings: the bar of the score, and the audience's votes.

local kWaitToVote = 355
local votes = { ButtonLike = { request = 'CS_PacketRoomPraiseReq', sound = 2017 },
                ButtonDislike = { request = 'CS_PacketRoomNegativeReq', sound = 2016 } }

function AnchorSingWindow:OnUpdateScores(score)
  local value = Helper.GetGlobalConfig
  local full = value 'SING_PERFECT2' * self._controller:LyricNum() * value 'SING_RANK_S' // 10000
  self:Part('ProgressBar', 'Container/LifeBg/LifeBar'):SetValue(full > 0 and score / full or 0)
end

-- Binds the buttons that vote on the song. Likes make the anchor more popular; the results tell their number.
function AnchorSingWindow:BindVotes()
  for button, vote in pairs(votes) do
    self:OnTap('Container/LifeBg/' .. button, function()
      if self.cdTime >= 1 then return Hint(kWaitToVote) end
      AskServer(vote.request)
      SoundController.Instance:PlaySoundEffect(vote.sound)
      self.cdTime = Helper.GetGlobalConfig 'COMMENT_CD'
      self:Part('Label', 'Container/LifeBg/CountDown1'):StartRoutine(self:CountDown())
    end)
  end
end
