-- Fills the piece UI/couples/facts, at the tree and on the personal page, and adds the page's tab.

require 'Lua.social.page'

local kGenders = { [Qm.GENDER.GENDER_MALE] = Gender.Boy, [Qm.GENDER.GENDER_FEMALE] = Gender.Girl }

local function showPartner(node, couple, of)
  local function part(kind, path) return node:Find(path):GetComponent(kind) end
  RoleData.GetHeadIcon(couple[of .. 'sn'], part('Image', 'Icon'), couple[of .. 'icon'], couple[of .. 'url'], couple[of .. 'md5'])
  part('Label', 'Name').text, part('Label', 'Level').text = couple[of .. 'nick'], tostring(couple[of .. 'level'])
  Profile.ShowGender(part('Sprite', 'Gender'), kGenders[couple[of .. 'gender']])
end

function ShowCouple(node, couple)
  local function part(kind, path) return node:Find(path):GetComponent(kind) end
  showPartner(node:Find 'One', couple, 'male')
  showPartner(node:Find 'Other', couple, 'female')
  local need = DataManager.Instance._coupleLevelExpDatas:GetUnits()[couple.closelevel] or couple.closeexp
  part('Label', 'Closeness').text = Profile.Text('couple_closeness', couple.closelevel)
  part('Label', 'Points').text = Profile.Grouped(couple.closeexp) .. ' / ' .. Profile.Grouped(need)
  part('ProgressBar', 'Bar'):SetValue(need > 0 and couple.closeexp / need or 1)
  part('Label', 'Days/Value').text = Profile.Text('couple_days', couple.couplesec // 86400 + 1)
  part('Label', 'Blessings/Value').text = Profile.Grouped(couple.bless)
  local hasRing = couple.ringcode ~= 0
  node:Find 'Ring/Icon':SetActive(hasRing)
  if hasRing then ItemPicture.Show(part('Image', 'Ring/Icon'), ItemDataManager.Instance:GetItem(couple.ringcode)) end
  part('Label', 'Ring/Label').text = Helper.GetLanguage(hasRing and 'couple_our_ring' or 'couple_no_ring')
end

PersonalCouple = class()
PersonalTabs.Add { type = 4, icon = 'sign_heart', template = 'UI/couples/CoupleTab', make = function(root)
  local tab = setmetatable({ root = root, ears = Ears() }, PersonalCouple)
  tab.ears:Listen('CS_PacketCoupleInfoRes', function(answer)
    local couple = answer.coupleinfo
    if couple and tab.player and couple.coupleid == tab.player.CoupleID then tab:SetUI(couple) end
  end)
  root:Find 'CoupleData/Facts/Tip':SetActive(false)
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
  local partner = couple.malesn == self.player.ID and { 'Other', couple.femalesn } or { 'One', couple.malesn }
  Listener.Get(self.root:Find('CoupleData/Facts/' .. partner[1] .. '/Ring')):SetClick(function()
    SocialSystemMgr.Ins:GoLookPlayer(partner[2])
  end)
end

function PersonalCouple:Open() self.root:SetActive(true) end
function PersonalCouple:Close() self.root:SetActive(false) end
function PersonalCouple:Destroy() self.ears:Stop() end
