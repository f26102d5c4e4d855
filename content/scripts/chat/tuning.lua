-- The chat's values. A face counts as one character.

require 'Lua.core.global_config'
require 'Lua.core.word_filter'

GlobalConfig.Tune {
  CHAT_MAX_NUM = 60,
  HORN_MAX_NUM = 40,
  AUTO_HORN_SECONDS = 5,
  CHAT_LOBBY_LEVEL = 1,
  CHAT_BURST = 6,  -- lines in
  CHAT_BURST_SECONDS = 6,
  CHAT_FLOOD = 20,  -- lines too many bring a ban of
  CHAT_FLOOD_BAN = 120,  -- seconds
}

-- Stars take the place of these, also inside longer words.
WordFilter.Add { 'fuck', 'shit', 'bitch', 'asshole', 'bastard', 'wanker', 'whore', 'slut', 'idiot', 'kill yourself' }
