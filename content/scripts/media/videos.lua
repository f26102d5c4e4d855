-- The personal page's tab with a player's recordings.

require 'Lua.social.page'

PersonalTabs.Add { type = 8, icon = 'sign_video', name = 'video_title', template = 'UI/media/VideosTab', make = PersonalVideo }
