-- Banners and big horns send messages to the whole town, small horns to the player's server.
-- Banners look as in content/tables/server/banner.table.

require 'Lua.core.global_config'
require 'Lua.items.goods'

local HORN, BANNER = 301, 302

GlobalConfig.Add { HORN_SALE_5 = 5, HORN_SALE_20 = 20, HORN_SALE_100 = 100 }  -- horns in each pack

for _, thing in ipairs {
  { ID = 100004, SubType = HORN, Name = 'Big Horn', Avatar = 'horn_big', Quality = 2, diamonds = 1,
    Tip = 'Your message crosses every screen in town. Send it from the chat.' },
  { ID = 100051, SubType = HORN, Name = 'Small Horn', Avatar = 'horn_small', Quality = 1, gold = 40,
    Tip = 'Everybody on your server can read your message. Choose "Small horn" in the chat.' },
  { ID = 100017, SubType = BANNER, Name = 'Ribbon Banner', Avatar = 'banner_ribbon_tou', Quality = 2, diamonds = 5,
    Tip = 'Your words scroll by for everybody. Send it from the chat.' },
  { ID = 100018, SubType = BANNER, Name = 'Herald Banner', Avatar = 'banner_herald_tou', Quality = 3, diamonds = 10,
    Tip = 'Your words scroll by on blue and gold. Send it from the chat.' },
} do
  thing.Type = Qm.BIGTYPE.BIGTYPE_ITEM
  Goods.Add(thing)
end
