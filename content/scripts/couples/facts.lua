-- Fills the piece UI/couples/facts, at the tree and on the personal page, and adds the page's tab.

require 'Lua.social.page'

local kPale = 0.35
local kGenders = { [Qm.GENDER.GENDER_MALE] = Gender.Boy, [Qm.GENDER.GENDER_FEMALE] = Gender.Girl }

function ShowCouple(node, couple)
  local function part(kind, path) return node:Find(path):GetComponent(kind) end
  for side, of in pairs { gong = 'male', shou = 'female' } do
    local sign = 'SpriteGender' .. side
    RoleData.GetHeadIcon(couple[of .. 'sn'], part('Image', sign .. '/TextureIcon'), couple[of .. 'icon'], couple[of .. 'url'],
      couple[of .. 'md5'])
    Profile.ShowGender(part('Sprite', sign), kGenders[couple[of .. 'gender']])
    part('Label', sign .. '/LabelLevel').text = tostring(couple[of .. 'level'])
    part('Label', 'LabelNick' .. side).text = couple[of .. 'nick']
  end
  local need = DataManager.Instance._coupleLevelExpDatas:GetUnits()[couple.closelevel] or couple.closeexp
  part('Label', 'LabelCoupleLevel').text = Profile.Text('couple_closeness', couple.closelevel)
  part('Label', 'LabelBarProgress').text = Profile.Grouped(couple.closeexp) .. ' / ' .. Profile.Grouped(need)
  part('ProgressBar', 'ProgressBar'):SetValue(need > 0 and couple.closeexp / need or 1)
  part('Label', 'LabelCoupleTime').text = Profile.Text('couple_days', couple.couplesec // 86400 + 1)
  part('Label', 'LabelCoupleBless').text = Profile.Grouped(couple.bless)
  -- Without a ring, a pale one stands there to be chosen.
  local hasRing, icon = couple.ringcode ~= 0, part('Image', 'TextureRingIcon')
  ItemPicture.Show(icon, hasRing and ItemDataManager.Instance:GetItem(couple.ringcode) or LoversTreeMgr.Ins:ringShopList()[1])
  icon:SetAlpha(hasRing and 1 or kPale)
  part('Label', 'LabelRing').text = Helper.GetLanguage(hasRing and 'couple_our_ring' or 'couple_no_ring')
end

PersonalCouple = class()
PersonalTabs.Add { type = 4, icon = 'sign_heart', template = 'UI/couples/CoupleTab', make = function(root)
  local tab = setmetatable({ root = root, ears = Ears() }, PersonalCouple)
  tab.ears:Listen('CS_PacketCoupleInfoRes', function(answer)
    local couple = answer.coupleinfo
    if couple and tab.player and couple.coupleid == tab.player.CoupleID then tab:SetUI(couple) end
  end)
  root:Find 'CoupleData/Facts/ButtonTip':SetActive(false)
  return tab
end }

function PersonalCouple:SetData(player)
  self.player = player
  local isSingle, isOwn = player.CoupleID == 0, Profile.IsOwn(player.ID)
  self.root:Find 'CoupleData':SetActive(false)
  self.root:Find 'NoCouple':SetActive(isSingle)
  if not isSingle then return People.Send('CS_PacketCoupleInfoReq', { coupleid = player.CoupleID }) end
  self.root:Find 'NoCouple/Empty/Label':GetComponent('Label').text =
    isOwn and Helper.GetLanguage(2482) or Profile.Text('couple_is_single', player.Name)
  self.root:Find 'NoCouple/Button/Face/Label':GetComponent('Label').text =
    Helper.GetLanguage(isOwn and 'couple_find' or 'couple_confess')
  Listener.Get(self.root:Find 'NoCouple/Button'):SetClick(function()
    if isOwn then Qm.UIManager.OpenWindow('SocialSystemWindow', {}) else LoversTreeMgr.Ins:SendConfession(player.ID) end
  end)
end

function PersonalCouple:SetUI(couple)
  self.root:Find 'CoupleData':SetActive(true)
  ShowCouple(self.root:Find 'CoupleData/Facts', couple)
  self.root:Find 'CoupleData/LabelCoupleManifesto':GetComponent('Label').text = couple.notice
  local partner = couple.malesn == self.player.ID and { 'shou', couple.femalesn } or { 'gong', couple.malesn }
  Listener.Get(self.root:Find('CoupleData/Facts/SpriteGender' .. partner[1] .. '/Ring')):SetClick(function()
    SocialSystemMgr.Ins:GoLookPlayer(partner[2])
  end)
end

function PersonalCouple:Open() self.root:SetActive(true) end
function PersonalCouple:Close() self.root:SetActive(false) end
function PersonalCouple:Destroy() self.ears:Stop() end
