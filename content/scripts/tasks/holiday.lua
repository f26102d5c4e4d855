-- The festival's present. The server tells when the next one is ready.

require 'Lua.tasks.tasks'

Holiday = {}

local kHour = 3600

GlobalConfig.Tune {
  HOLIDAY_EXERCISE_OPEN = 1,       -- 0 while there is no festival
  HOLIDAY_GIFT_ID = 27107,
  HOLIDAY_GIFT_CD = 4 * kHour,     -- seconds from one present to the next
}

local readyAt  -- server time at which the present is ready; nil until the server tells it

function Holiday.IsOn() return GlobalConfig.values.HOLIDAY_EXERCISE_OPEN ~= 0 end

function Holiday.Ask()
  if not Holiday.IsOn() then return end
  AskServer('CS_PacketHolidayRewardInfoReq', {}, function(answer)
    if answer then readyAt = Client.Instance:ServerTime() + answer.sec end
  end)
end

local function secondsLeft() return readyAt and math.max(readyAt - Client.Instance:ServerTime(), 0) end

function Holiday.IsReady() return secondsLeft() == 0 end

function Holiday.About()
  local left = secondsLeft()
  if not left then return '' end
  if left == 0 then return Text 'holiday_ready' end
  return Text('holiday_next', ('%d:%02d:%02d'):format(left // kHour, left // 60 % 60, left % 60))
end

function Holiday.Take()
  if not readyAt then return end  -- a second tap
  if not Holiday.IsReady() then return TopUI.Instance:ShowTip(Holiday.About(), 0.5, nil) end
  readyAt = nil
  local isSent = AskServerOnce('CS_PacketHolidayRewardGetReq', {}, function(answer)
    Holiday.Ask()  -- asks for the next time, even without an answer
    if answer and Helper.CheckServerErrorCode(answer.res) then
      Qm.UIManager.OpenWindow('CommonRewardWindow', { answer.gotcode, answer.gotcnt, Text 'task_yours' })
    end
  end, 'CS_PacketItemUseRes')
  if not isSent then Holiday.Ask() end
end
