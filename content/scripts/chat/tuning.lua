-- Limits of the chat. An emoticon counts as one character.

require 'Lua.core.global_config'
require 'Lua.core.word_filter'

GlobalConfig.Tune {
  CHAT_MAX_NUM = 60,
  HORN_MAX_NUM = 40,
  AUTO_HORN_SECONDS = 5,
  CHAT_LOBBY_LEVEL = 1,
  CHAT_BURST = 6,  -- lines that a player may send in CHAT_BURST_SECONDS
  CHAT_BURST_SECONDS = 6,
  CHAT_FLOOD = 20,  -- refused lines in CHAT_FLOOD_BAN that bring a ban
  CHAT_FLOOD_BAN = 120,  -- seconds of the ban
}

-- Words that are replaced by stars, also inside longer words.
WordFilter.Add { 'fuck', 'shit', 'bitch', 'asshole', 'bastard', 'wanker', 'whore', 'slut', 'idiot', 'kill yourself' }
