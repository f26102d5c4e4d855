-- The personal page's tab with a player's photos.

require 'Lua.social.page'

PersonalTabs.Add { type = 7, icon = 'sign_camera', name = 'photo_album', template = 'UI/media/PhotosTab',
                   make = function(root) return PersonalPhoto(root, root:GetComponent 'PersonnalWindowDownPhoto') end }
