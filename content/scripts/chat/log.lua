-- What the chat's log is made of, by the names that scripts know; its channels have the numbers of the chat's.

local log = {}
for _, name in ipairs { 'World', 'Private', 'Guild', 'Room', 'Area' } do log[name] = ChatChannel[name] end
rawset(Qm.ClientChatLog, 'ChatChannel', log)
rawset(Qm.ClientChatLog, 'ChatInfo', Qm.ChatLogLine)
rawset(Qm.ClientChatLog, 'UserSimpleInfo', Qm.ChatLogUser)
