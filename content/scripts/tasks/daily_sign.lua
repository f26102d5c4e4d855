-- The daily sign-in: a sheet of rewards, and one button.

require 'Lua.tasks.tasks'

DailySign = class(AskingWindow)

local function sheet()
  local me, rows, days = RoleManager.Instance:SelfData(), DataManager.Instance._signInfoDatas, {}
  for day = 1, rows:Count() do
    local row = rows[day]
    days[day] = { day = day, item = me.Gender == Gender.Boy and row.male_rewardid or row.female_rewardid,
                  count = row.cnt > 0 and me.VIPLevel >= row.viplevel and row.cnt * row.ratio or row.cnt, row = row }
  end
  return days
end

function DailySign:OnInit()
  self.button = self:Part('Button', 'Board/Sign')
  self.cells = Choices.New(self.window:GetChild 'Board/Day', self.window:GetChild 'Board/Days',
    function(cell, day)
      Tasks.ShowThing(cell, day.item, day.count)
      cell:Find 'Taken':SetActive(day.day <= self.signed)
    end,
    function(day) return day.day == self.today end,
    function(day) ItemCell.ShowTip(day.item) end)
  self:On('Board/Close', function() Qm.UIManager.CloseWindow('DailySign', true) end)
  self.button:SetClick(function()
    self.button:SetIsEnabled(false)
    AskServerOnce('CS_PacketSignGetReq', {})
  end)
  self:Listen('CS_PacketSignInfoRes', function(answer) self:Show(answer) end)
  self:Listen('CS_PacketSignGetRes', function(answer)
    self:Ask()
    local day = self.cells.entries[self.today]
    if Helper.CheckServerErrorCode(answer.res) and day then Tasks.Celebrate(day.item, day.count) end
    TaskManager.Instance:RequestQuestInfoList()
  end)
end

function DailySign:OnOpen()
  self.button:SetIsEnabled(false)
  self:KeepAsking()
end

function DailySign:Ask() AskServer('CS_PacketSignInfoReq', {}) end

function DailySign:Show(answer)
  self.signed, self.today = answer.signday, answer.signday + (answer.signed_today and 0 or 1)
  self.cells:Show(sheet())
  self.button:SetIsEnabled(not answer.signed_today)
  local day = not answer.signed_today and self.cells.entries[self.today]
  self:Part('Label', 'Board/Today').text = Text(answer.signed_today and 'sign_done' or 'sign_day', self.today)
  self:Part('Label', 'Board/Vip').text = day and day.row.ratio > 1 and Text('sign_vip', day.row.viplevel) or ''
end
