-- The types of the chat log under the names for scripts. Its channels have the same numbers as the chat's.

local log = {}
for _, name in ipairs { 'World', 'Private', 'Guild', 'Room', 'Area' } do log[name] = ChatChannel[name] end
rawset(Qm.ClientChatLog, 'ChatChannel', log)
rawset(Qm.ClientChatLog, 'ChatInfo', Qm.ChatLogLine)
rawset(Qm.ClientChatLog, 'UserSimpleInfo', Qm.ChatLogUser)
