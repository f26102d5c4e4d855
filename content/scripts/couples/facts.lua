-- Fills the piece UI/couples/tree/facts, and adds the tab about the partner to the personal page.

require 'Lua.social.page'

local kPale = 0.35
local kGenders = { [Qm.GENDER.GENDER_MALE] = Gender.Boy, [Qm.GENDER.GENDER_FEMALE] = Gender.Girl }

function ShowCouple(node, couple)
  for side, of in pairs { gong = 'male', shou = 'female' } do
    local sign = 'SpriteGender' .. side
    RoleData.GetHeadIcon(couple[of .. 'sn'], node:Part('Image', sign .. '/TextureIcon'), couple[of .. 'icon'], couple[of .. 'url'],
      couple[of .. 'md5'])
    Profile.ShowGender(node:Part('Sprite', sign), kGenders[couple[of .. 'gender']])
    node:Part('Label', sign .. '/LabelLevel').text = tostring(couple[of .. 'level'])
    node:Part('Label', 'LabelNick' .. side).text = couple[of .. 'nick']
  end
  local need = DataManager.Instance._coupleLevelExpDatas:GetUnits()[couple.closelevel] or couple.closeexp
  node:Part('Label', 'LabelCoupleLevel').text = Text('couple_closeness', couple.closelevel)
  node:Part('Label', 'LabelBarProgress').text = Profile.Grouped(couple.closeexp) .. ' / ' .. Profile.Grouped(need)
  node:Part('ProgressBar', 'ProgressBar'):SetValue(need > 0 and couple.closeexp / need or 1)
  node:Part('Label', 'LabelCoupleTime').text = Text('couple_days', couple.couplesec // 86400 + 1)
  node:Part('Label', 'LabelCoupleBless').text = Profile.Grouped(couple.bless)
  -- A couple without a ring sees the shop's first one, pale, as an offer.
  local hasRing, icon = couple.ringcode ~= 0, node:Part('Image', 'TextureRingIcon')
  ItemPicture.Show(icon, hasRing and ItemCell.ThingOf(couple.ringcode) or LoversTreeMgr.Ins:ringShopList()[1])
  icon:SetAlpha(hasRing and 1 or kPale)
  node:Part('Label', 'LabelRing').text = Text(hasRing and 'couple_our_ring' or 'couple_no_ring')
end

-- Closes the couple's picture, and shows the page's player again, who may be another by now.
function PersonalCouple:ShowPlayer()
  local windows = Qm.UIManager
  if not windows.GetWindow 'CoupleBoardWindow' then return end
  windows.CloseWindow('CoupleBoardWindow', true)
  local page, menu = windows.GetWindow 'PersonalWindow', windows.GetWindow 'SocialSystemMenu'
  if page and menu and page.m_Data then Profile.ShowFigure(menu.m_PersonalInfo, page.m_Data) end
end

PersonalTabs.Add { type = 4, icon = 'sign_heart', name = 'page_partner', template = 'UI/couples/CoupleTab', make = PersonalCouple }
