-- Badges on the personal page: their tab, and the strip of those that the player wears.

require 'Lua.social.page'

PersonalTabs.Add { type = PersonalTabs.badges, icon = 'sign_medal', name = 'badges_badges', template = 'UI/badges/BadgesTab',
                   make = PersonalBadge,
  feed = function(tab, data)
    tab:SetData(data)
    tab:GetChild 'Hall':SetActive(tab.isMine)
    tab:OnTap('Hall', function() Qm.UIManager.OpenWindow('BadgeFactoryWindow', {}) end)
  end }

function ShowBadge(image, badge)
  image:SetTexture(Common.ResourceLoader.Load('UI/LD/Badge/' .. badge.pic .. '.png', 'Texture'))
  image:SetMask(Common.ResourceLoader.Load('UI/LD/BadgeAlpha/' .. badge.pic .. '.png', 'Texture'))
end

-- Shows the badges that the player wears. On other players' pages, buttons take the strip's place.
function ShowWornBadges(strip, usersn)
  local worn = Profile.IsOwn(usersn) and RoleManager.Instance:SelfData().BadgeIdLst or {}
  strip:SetActive(#worn > 0)
  for i = 1, Helper.GetGlobalConfig 'BADGES_WORN' do
    local place, badge = strip:Find('Badge' .. i), i <= #worn and BadgeMgr.Ins:GetBadgeInfoById(worn[i])
    place:SetActive(badge and true or false)
    if badge then ShowBadge(place:GetComponent 'Image', badge) end
  end
end
