-- Changes to the player's own record apply on the client at once. The server accepts all fields of a request or none,
-- and gets one request at a time, so that each answer has its request. Refused changes are rolled back. Changes lost with
-- the connection are sent again, also after a new sign-in, unless the field has changed elsewhere since.
--
--   local letters = OwnChanges('CS_PacketAcceptBillReq', function(me) return { acceptconfess = not me.RefuseLover } end, redraw)
--   letters:Make { RefuseLover = true }  -- fields of the player's record
--
-- `shown` runs after each change; `settled(player, field, value, isTaken)` is optional, and runs after an answer.

local kPause = 1  -- seconds between checks for a new sign-in

local Changes = class()

function OwnChanges(request, fieldsOf, shown, settled)
  -- onTheirWay, by player and field: the wanted value, the server's last known one, and all that it may have
  return setmetatable({ request = request, fieldsOf = fieldsOf, shown = shown, settled = settled, onTheirWay = {} }, Changes)
end

function Changes:Make(values)
  local me = RoleManager.Instance:SelfData()
  local isSending, changes = self.onTheirWay[me.ID], self.onTheirWay[me.ID] or {}
  self.onTheirWay[me.ID] = changes
  for field, value in pairs(values) do
    local one = changes[field] or { kept = me[field], known = { [me[field]] = true } }
    changes[field], one.value, one.known[value], me[field] = one, value, true, value
  end
  if isSending then self.shown() else self:Send(me.ID) end
end

function Changes:Send(player)
  local me, changes, asked = RoleManager.Instance:SelfData(), self.onTheirWay[player], {}
  if not me or me.ID ~= player then
    return TimerManager.Instance:AddTimer(kPause, function() self:Send(player) end, {})
  end
  for field, one in pairs(changes) do
    if one.known[me[field]] then me[field], asked[field] = one.value, one.value else changes[field] = nil end
  end
  if next(asked) then
    AskServer(self.request, self.fieldsOf(me), function(answer)
      local now = RoleManager.Instance:SelfData()
      if answer and now and now.ID == player then  -- else another player has signed in
        self:Settle(now, asked, Helper.CheckServerErrorCode(answer.res))
      end
      self:Send(player)
    end)
  else
    self.onTheirWay[player] = nil
  end
  self.shown()
end

function Changes:Settle(me, asked, isTaken)
  local changes = self.onTheirWay[me.ID]
  for field, value in pairs(asked) do
    local one = changes[field]
    if isTaken then one.kept = value end
    if one.value == value then
      me[field], changes[field] = one.kept, nil
      if self.settled then self.settled(me.ID, field, value, isTaken) end
    end
  end
end
