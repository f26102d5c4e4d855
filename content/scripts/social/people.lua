-- The menu of a tapped avatar, on the square and in rooms.

require 'Lua.social.profile'

local kLook, kWhisper, kAddFriend = 1153, 4011, 4010

function PersonTap.Offer(usersn, finger)
  local relations = SocialSystemMgr.Ins
  if RoomRound.HasPeople() then return false end
  local person = RoleManager.Instance:GetRole(usersn)
  if person and person:NameBoard() then person:NameBoard():Introduce() end
  local entries = {}
  local function offer(text, action)
    entries[#entries + 1] = MenuButton { _name = Text(text), _callBack = function() relations[action](relations, usersn) end }
  end
  offer(kLook, 'GoLookPlayer')
  if not relations:IsBlack(usersn) then
    offer(kWhisper, 'PrivateChatPlayer')
    if not relations:IsFriend(usersn) then offer(kAddFriend, 'AddFriend') end
  end
  for _, ride in ipairs(RoomMenu.Rides(usersn)) do entries[#entries + 1] = ride end
  return Qm.UIManager.OpenWindow('PopupMenuWindow', { finger, entries })
end

-- The menu has closed when the answer comes, so a refusal is reported here.
function SocialSystemMgr:onAddFriendRes(stream)
  body(SocialSystemMgr, 'onAddFriendRes')(self, stream)
  local answer = Messages.Read('CS_PacketFriendAddRes', stream)
  if answer.usersn ~= self.pipelineAddFriendUserSn then return end
  self.pipelineAddFriendUserSn = 0
  Helper.CheckServerErrorCode(answer.res)
end
