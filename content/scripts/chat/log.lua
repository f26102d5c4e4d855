-- The chat's log has channels of its own, with the numbers of the chat's.

local log = {}
for _, name in ipairs { 'World', 'Private', 'Guild', 'Room', 'Area' } do log[name] = ChatChannel[name] end
rawset(Qm.ClientChatLog, 'ChatChannel', log)
