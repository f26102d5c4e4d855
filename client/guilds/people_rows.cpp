/*
 * Filters the people a guild can invite, pairs invitation answers with the players they belong to,
 * and backs the row where an applicant is accepted or refused. Both filters take the lowest level
 * from the global config. Sent invitations wait in a queue: Send appends a player and Take removes
 * the front one, so answers must be passed to Take in the order they arrive.
 */
#include "client/guilds/people_rows.hpp"

#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "engine/widgets/list_rows.hpp"

CLASS(InvitationUserInfo, ChildWindow);
CONSTRUCTOR(InvitationUserInfo, Node*);
FIELDS(InvitationUserInfo, Data);
MAY_BE_NONE(InvitationUserInfo, Data);

using namespace Qm;

std::vector<std::shared_ptr<FriendInfo>> GuildPeople::InvitableFriends() {
  auto friends = SocialSystemMgr::Ins().FriendList();
  std::erase_if(friends, [lowest = Helper::GetGlobalConfig("JOIN_GUILD_LEVEL")](auto& each) {
    return each->guildid || each->status == USER_STATUS::USER_STATUS_OFFLINE || each->level < lowest;
  });
  return friends;
}

std::vector<std::shared_ptr<UserListInfo>> GuildPeople::InvitablePlayers(const Bytes& userList) {
  auto players = Message::Read<CS_PacketUserlistRes>(userList)->userinfo;
  std::erase_if(players, [lowest = Helper::GetGlobalConfig("JOIN_GUILD_LEVEL")](auto& each) {
    // Unlike the friends filter, this one does not look at the online status. A player exactly at
    // the lowest level stays.
    return each->guildid || each->level < lowest;
  });
  return players;
}

GuildPeople::Invitations::Invitations() {
  // An entry whose answer never comes would shift the pairing: with 5 and 9 waiting and the answer
  // for 5 lost, the answer for 9 would be credited to 5.
  Listen(MH_Reconnect, MA_Refresh, [this](Args news) {
    if (news.Get<bool>(1, false)) asked.clear();  // answers are lost
  });
}

void GuildPeople::Invitations::Send(int usersn) {
  if (std::ranges::count(asked, usersn)) return;  // tapped twice
  asked.push_back(usersn);
  GuildManager::Instance().inviteUserReq(usersn);
}

GuildPeople::Invitations::Answered GuildPeople::Invitations::Take(const Bytes& answer) {
  const auto result = Message::Read<CS_PacketGuildInviteRes>(answer)->res;
  // Ignores invitations to the own player.
  if (result == ret_error_code::ERROR_GUILD_INVITE_NOTICE || asked.empty()) return {};
  const int usersn = asked.front();
  asked.pop_front();
  const bool isInvited = Helper::CheckServerErrorCode(result);
  // The condition covers both tests before the `?`. Other errors give 0, so the player stays
  // listed, though the queue entry is already gone and a new Send is possible.
  return {isInvited || result == ret_error_code::ERROR_GUILD_INVITE_NOTAVIABLE ? usersn : 0, isInvited};
}

InvitationUserInfo::InvitationUserInfo(Node* root) : ChildWindow(root) {
  OnTap("Buttons/btn_agree", {this, &InvitationUserInfo::onBtnAgreeClicked});
  OnTap("Buttons/btn_refuse", {this, &InvitationUserInfo::onBtnRefuseClicked});
}

void InvitationUserInfo::SetData(std::shared_ptr<Qm::GuildMemberInfo> data) {
  SCRIPTED(InvitationUserInfo, SetData, data);
  Data = data;
  ListRows::Name(&*m_Root, std::to_string(data->usersn));
  PlayerRow::Show(GetChild("Content"), data->usersn, data->nick, data->level, data->icon, data->url,
                  data->urlmd5);
}

void InvitationUserInfo::onBtnAgreeClicked() {
  SCRIPTED(InvitationUserInfo, onBtnAgreeClicked);
  AnswerInvitation(true);
}

void InvitationUserInfo::onBtnRefuseClicked() {
  SCRIPTED(InvitationUserInfo, onBtnRefuseClicked);
  AnswerInvitation(false);
}

void InvitationUserInfo::AnswerInvitation(bool agrees) {
  const bool isSent = AskedOnce::Ask<CS_PacketGuildAcpReq>([&](auto& request) {
    request.targetsn = Data->usersn;
    request.acp = agrees;
  });
  // If Ask returns false nothing was sent, and the row is left as it was.
  if (isSent) ListRows::Rest(&*m_Root);
}
