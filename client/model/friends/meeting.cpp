// Viewing a player's profile, private chats, following into rooms, and recent contacts.
#include "client/core/upstairs.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/add_temp_msg_handle.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/ui/ui_manager.hpp"

using namespace Qm;

namespace {

// Makes a contact from a full player record. Photos and medias are not filled in, unlike in the
// overload below.
SocialSystemMgr::Entry ToFriendEntry(const RoleData& data) {
  auto entry = std::make_shared<FriendInfo>();
  const int gender = static_cast<int>(data.Gender);
  entry->usersn = data.ID;
  entry->name = data.Name;
  entry->level = data.Level;
  // The two gender types differ, so the number is checked before the cast. A value outside the
  // range, such as -1, becomes male.
  entry->gender = gender >= 0 && gender <= static_cast<int>(GENDER::GENDER_BOTH) ? static_cast<GENDER>(gender)
                                                                                 : GENDER::GENDER_MALE;
  entry->headicon = data.HeadIcon;
  entry->headiconurl = data.HeadIconUrl;
  entry->md5 = data.HeadIconMd5;
  entry->viplevel = data.VIPLevel;
  return entry;
}

SocialSystemMgr::Entry ToFriendEntry(const PacketBaseInfo& base) {
  auto entry = std::make_shared<FriendInfo>();
  entry->usersn = base.usersn;
  entry->name = base.nick;
  entry->level = base.level;
  entry->gender = base.gender;
  entry->headicon = base.icon;
  entry->headiconurl = base.headurl;
  entry->md5 = base.headmd5;
  entry->viplevel = base.vip;
  entry->medias = base.medias;
  entry->photos = base.photos;
  return entry;
}

void OpenChatWith(int usersn) {
  if (UIManager::GetWindow("ChatWindow")) UIManager::CloseWindow("ChatWindow");  // open ones ignore `usersn`
  UIManager::OpenWindow("ChatWindow", {ChatChannel::Private, usersn});
}

// Shows the player on the personal page if that is already open, else returns false.
bool ShowOnOpenPage(const std::shared_ptr<RoleData>& data) {
  if (!Upstairs::ShowPlayerOnOpenPage(data)) return false;
  ClientMsgDispatcher::Instance().Dispatch(MH_SOCIAL, MA_ShowInfo, {true});
  return true;
}

// A starting round closes the chat, so a chat requested before must not open: it would cover the notes.
void OpenChatWhenFound(int usersn, bool inRound) {
  auto request = Message::New<CS_PacketGetUserStatusReq>();
  request->usersn = {usersn};
  // The captures are copies, since the answer arrives after this function has returned.
  AddTempMsgHandle::AddMsg(request, [=](Value stream) {
    // `inRound` tells whether the chat was requested during a round. If it was, the chat may open
    // in one; if it was requested outside and a round has begun since, it is dropped.
    if (stream.IsNone() || (Room::IsGaming() && !inRound)) return;
    auto answer = Message::Read<CS_PacketGetUserStatusRes>(stream.To<Bytes>());
    // A refusal or an empty answer ends the attempt without asking again.
    if (answer->res != ret_error_code{} || answer->info.empty()) return;
    // `FriendRoster` sends the same kind of request for all friends, so the answer must be
    // searched for this player. One that names the player will do, whoever asked for it.
    if (std::ranges::count(answer->info, usersn, &UserStatusInfo::usersn)) return OpenChatWith(usersn);
    OpenChatWhenFound(usersn, inRound);  // the answer was to another request
  });
}

}  // namespace

// The player's own page is shown at once from the local record. For others the profile is
// requested and the number kept, until `onUserInfoRes` meets it. Only the latest is awaited: after
// asking for 7 and then 8, the answer about 7 opens nothing.
void SocialSystemMgr::GoLookPlayer(int usersn) {
  SCRIPTED(SocialSystemMgr, GoLookPlayer, usersn);
  auto& roles = RoleManager::Instance();
  if (usersn == roles.UID()) {
    // Stops waiting for another player, whose late answer would otherwise replace the player's own
    // page.
    pipelineGoLookPlayerUserSn = 0;
    if (!ShowOnOpenPage(roles.SelfData())) UIManager::OpenWindow("PersonalWindow");
    return;
  }
  Client::Send<CS_PacketUserinfoDetailReq>([&](auto& request) { request.targetsn = usersn; });
  pipelineGoLookPlayerUserSn = usersn;
}

// The square requests many profiles: they create no records unless one is awaited.
void SocialSystemMgr::onUserInfoRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMgr, onUserInfoRes, stream);
  if (!pipelineGoLookPlayerUserSn && !pipelinePrivateChatPlayerUserSn) return;
  auto data = std::make_shared<RoleData>();
  data->UpdateUserInfoDetail(Message::Read<CS_PacketUserinfoDetailRes>(stream));
  // 0 also means that nobody is awaited. With a profile awaited but no chat, a record numbered 0
  // would match the chat's 0 and open one.
  if (data->ID == 0) return;
  if (data->ID == pipelineGoLookPlayerUserSn) {
    // Cleared even if a round keeps the page from opening, so that a later answer about this
    // player does not open it unasked.
    pipelineGoLookPlayerUserSn = 0;
    // A round may have begun while the answer was on its way.
    if (!Room::IsGaming() && !ShowOnOpenPage(data)) UIManager::OpenWindow("PersonalWindow", {data});
  }
  // Not an alternative to the branch above: the same player may be awaited for both, and one
  // answer then serves both.
  if (data->ID == pipelinePrivateChatPlayerUserSn) {
    pipelinePrivateChatPlayerUserSn = 0;
    ChatManager::Instance().Introduce(*ToFriendEntry(*data));
    OpenChatWith(data->ID);
  }
}

// Works in two steps: the profile introduces the player to the chat manager, then a status request
// decides whether the window opens. `inRound` is taken now, not when an answer arrives, because it
// must describe the moment of the request.
void SocialSystemMgr::PrivateChatPlayer(int usersn) {
  SCRIPTED(SocialSystemMgr, PrivateChatPlayer, usersn);
  AddTempMsgHandle::AddUserInfoMsg(usersn, [usersn, inRound = Room::IsGaming()](Value stream) {
    if (stream.IsNone()) return;
    auto answer = Message::Read<CS_PacketUserinfoDetailRes>(stream.To<Bytes>());
    if (!answer->baseinfo) return;
    ChatManager::Instance().Introduce(*ToFriendEntry(*answer->baseinfo));
    OpenChatWhenFound(usersn, inRound);
  });
}

void SocialSystemMgr::FollowHim(int usersn) {
  SCRIPTED(SocialSystemMgr, FollowHim, usersn);
  Upstairs::FollowIntoRoom(usersn);
}

void SocialSystemMgr::AddRecentlyUser(std::shared_ptr<RoleData> data) {
  SCRIPTED(SocialSystemMgr, AddRecentlyUser, data);
  if (data) Remember(ToFriendEntry(*data));
}

void SocialSystemMgr::AddRecentlyUser(std::shared_ptr<PacketBaseInfo> data) {
  SCRIPTED(SocialSystemMgr, AddRecentlyUser, data);
  if (data) Remember(ToFriendEntry(*data));
}

// Puts the contact at the front of the recent list, newest first. The player's own record is
// ignored.
void SocialSystemMgr::Remember(Entry contact) {
  if (contact->usersn == RoleManager::Instance().UID()) return;
  contact->status = USER_STATUS::USER_STATUS_GAME;
  // Removing the former entry first moves a player met again to the front instead of listing them
  // twice.
  DelUserInfoInList(recentlyList, contact->usersn);
  // Neither conversion above fills in the position, so it is taken over from a known entry if
  // there is one.
  if (auto known = FindUserInfo(contact->usersn)) contact->xpos = known->xpos, contact->ypos = known->ypos;
  recentlyList.insert(recentlyList.begin(), std::move(contact));
  // Cuts from the end, where the oldest contacts are.
  if (recentlyList.size() > kMostRecent) recentlyList.resize(kMostRecent);
}
