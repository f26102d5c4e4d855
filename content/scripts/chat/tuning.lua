-- The chat's values. A face counts as one character.

GlobalConfig.Add {
  CHAT_MAX_NUM = 60,
  HORN_MAX_NUM = 40,
  AUTO_HORN_SECONDS = 5,
}
