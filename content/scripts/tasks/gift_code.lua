-- The box in the list of events into which players write gift codes.

GiftCode = {}

local kBox = 'Code/Board/'
local kTipStays = 2  -- seconds

function GiftCode.Begin(window)
  window:On(kBox .. 'Close', function() window.window:GetChild('Code'):SetActive(false) end)
  window:On(kBox .. 'Ok', function() GiftCode.Send(window) end)
  window:Part('InputField', kBox .. 'Words'):AddSubmit(function() GiftCode.Send(window) end)
end

function GiftCode.Open(window)
  window:Part('InputField', kBox .. 'Words'):SetValue ''
  window:Part('Button', kBox .. 'Ok'):SetIsEnabled(true)
  window.window:GetChild('Code'):SetActive(true)
  if not Device.IsPhone() then window:Part('InputField', kBox .. 'Words'):SetFocus(true) end
end

function GiftCode.Send(window)
  local ok, code = window:Part('Button', kBox .. 'Ok'), window:Part('InputField', kBox .. 'Words'):Value()
  if not ok:IsEnabled() then return end  -- the answer is on its way
  if not code:find '%S' then return TopUI.Instance:ShowTip(Text 'code_none', kTipStays, nil) end
  ok:SetIsEnabled(false)
  local isSent = AskServerOnce('CS_PacketCDkeyExchangeReq', { cdkey = code }, function(answer)
    if window.isOpen then ok:SetIsEnabled(true) end
    if not answer or not Helper.CheckServerErrorCode(answer.res) then return end
    if window.isOpen then window.window:GetChild('Code'):SetActive(false) end
    Qm.UIManager.OpenWindow('CommonRewardWindow', { answer.gotcode, answer.gotcnt, Text 'task_yours' })
  end, 'CS_PacketItemUseRes')
  if not isSent then ok:SetIsEnabled(true) end
end
