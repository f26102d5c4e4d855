-- Knows whether a reward for spending at the claw machine can be taken.

ClawRewards = {}

local waits = false

function ClawRewards.Wait() return waits end
function ClawRewards.Ask() AskServer 'CS_PacketWawaRewardInfoReq' end

local function judge(standing)
  local taken = {}
  for _, mark in ipairs(standing.getid) do taken[mark] = true end
  waits = false
  for _, reward in pairs(DataManager.Instance._wawaExchange:GetUnits()) do
    waits = waits or standing.dcashconsumed >= reward.wcash and not taken[reward.wcash]
  end
end

function ClawRewards.Begin()
  local ears = Ears()
  ears:Listen('CS_PacketWawaRewardInfoRes', judge)
  for _, change in ipairs { 'CS_PacketClawToyGrabRes', 'CS_PacketWawaRewardGetRes' } do ears:Listen(change, ClawRewards.Ask) end
end
