-- The rows of the claw machine's ranking and rewards, and its tab of the personal page.

require 'Lua.social.page'

local kForEver = -1

PersonalTabs.Add { type = 9, icon = 'sign_toy', name = 'claw_prizes', template = 'UI/claw/ToysTab', make = PersonalWawa }

function WaWaJiRankWindow:OnRefreshItem(row, line) Profile.ShowStanding(row, line, tostring(line.wawapoint)) end

function WaWaExchangeWindow:FillItemInfo(row, reward)
  local isTaken, isEarned = false, self.Process >= reward.wcash
  for _, mark in ipairs(self.GotLst) do isTaken = isTaken or mark == reward.wcash end
  local isBoy = RoleManager.Instance:SelfData().Gender == Gender.Boy
  local code, reached = isBoy and reward.malerewardid or reward.femalerewardid, math.min(self.Process, reward.wcash)
  local thing = ItemCell.ThingOf(code)
  self:FillRewardItemInfo(code, thing.BagType == BagType.TIME and kForEver or 1, row:Find 'Thing')
  row:Part('Label', 'Name').text = thing.Name
  row:Part('Label', 'Progress').text = Text('claw_progress', reached, reward.wcash)
  row:Part('ProgressBar', 'Bar'):SetValue(reached / reward.wcash)
  row:Find 'Take':SetActive(isEarned and not isTaken)
  row:Find 'Taken':SetActive(isTaken)
  Listener.Get(row:Find 'Take'):SetClick(function(button) self:OnGetRewardExchange(button) end)
end
