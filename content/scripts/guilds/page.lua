-- Adds the guild's tab to the personal page.
require 'Lua.social.page'

PersonalTabs.Add { type = 5, icon = 'sign_flag', name = 'guild_title', template = 'UI/guilds/GuildTab', make = PersonalFamily,
                   redraw = function(tab) tab:RefreshUI() end }
