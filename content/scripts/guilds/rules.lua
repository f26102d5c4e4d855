-- Prices and limits of guilds, for the server too. Levels, duties, gifts and badges stand in tables.
GlobalConfig.Add {
  CREATE_GUILD = 50,  -- diamonds
  GUILD_EXPAND_COST = 100, GUILD_EXPAND_GROW = 50, FAMILY_EXPAND_NUM = 5,  -- price; its rise per time; new members
}
GlobalConfig.Tune {
  CREATE_GUILD_LEVEL = 1, JOIN_GUILD_LEVEL = 1, GUILD_MAX_APP_CNT = 5,
  GUILD_SIGN_POINTS = 10, GUILD_GIFTS_A_DAY = 5,
}
