-- Fills the small card of a player.

require 'Lua.social.profile'

function PersonalBriefWindow:onUserInfoRes(stream)
  local info = Messages.Read('CS_PacketUserinfoDetailRes', stream)
  local base = info.baseinfo
  if not self:IsOpen() or not base or base.usersn ~= self._sn then return end
  self._info = info
  RoleData.GetHeadIcon(base.usersn, self._headIconTex, base.icon, base.headurl, base.headmd5)
  self._nameLabel.text, self._levelLabel.text = base.nick, Text('page_level', base.level)
  self._cityLabel.text, self._tipLabel.text = Profile.City(base.location), Profile.Motto(base.sign)
  local sign, picture = Profile.StarSign(base.costellation)
  self._birthdayLabel.text, self._constellLabel.text = Profile.Birthday(base.birthday), sign
  self:Part('Sprite', 'mask/Star'):SetSprite(picture)
  local partner = Profile.Partner(base.usersn, base.coupleinfo)
  self._couplenameLabel.text = partner or ''
  self._nocoupleLabel.node:SetActive(not partner)
  self._renqiLabel.text = Profile.Amount('Popularity', base.popularlevel, base.popularexp)
  self._meiliLabel.text = Profile.Amount('Charm', base.charmlevel, base.charmexp)
  self._caifuLabel.text = Profile.Amount('Riches', base.consumelevel, base.consumeexp)
  self:Part('Label', 'mask/other/LabelFansNum').text = tostring(base.myfan_cnt)
  self:setShow(true)
end

-- Restores buttons and count after a refusal. Both answers (follow, unfollow) begin with the same fields.
function PersonalBriefWindow:onFriendRes(stream)
  local answer = Messages.Read('CS_PacketFriendDelRes', stream)
  if not self:IsOpen() or answer.usersn ~= self._sn or Helper.CheckServerErrorCode(answer.res) then return end
  self:setAttentionType()
  self:sendMsg()
end
