-- GetGameEnumName returns the name of an enumeration's member.

local enumerations = { PacketID = 'PacketID', PacketID2 = 'PacketID2', UPDATE_CONFIG = 'UPDATE_CONFIG' }

function GetGameEnumName(name, value)
  local members = Qm and Qm[enumerations[name] or name] or _G[name]
  for member, number in pairs(members or {}) do
    if number == value then return member end
  end
  return tostring(value)
end
