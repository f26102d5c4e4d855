// The lists and counts, with the requests and answers that change them.
#include "client/model/friends/social_system_mgr.hpp"

#include "client/model/friends/friend_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(SocialSystemMgr, LuaObjectBase);
FIELDS(SocialSystemMgr, isentergame, friendList, nearByList, blackList, recentlyList, searchList, sendPosX,
       sendPosY, posx, posy, gps_info, flash_num, preOpenType, pipelineAddFriendUserSn,
       pipelineGoLookPlayerUserSn, pipelinePrivateChatPlayerUserSn, positionRefresh);
METHODS(SocialSystemMgr, FriendList, BlackList, SearchList, PreOpenType, SetPreOpenType, myFans, SetmyFans,
        myGod, SetmyGod, Posx, Posy, SetPosx, SetPosy);
MAY_BE_NONE(SocialSystemMgr, AddRecentlyUser, data);
MAY_BE_NONE(SocialSystemMgr, FindUserInList, 0);
MAY_BE_NONE(SocialSystemMgr, FindUserInfo, 0);

using namespace Qm;

namespace {

// Ids of texts for Helper::GetLanguage and the question box, not status values.
constexpr int kResting = 4017, kDancing = 4018, kOffline = 4026, kOnline = 4027, kFollowsYou = 6014,
              kAskToBlock = 9178;
constexpr float kTipSeconds = 0.5f;

// Serves each request type whose one field to fill is usersn; a type without that field does not
// compile.
template <class Request>
void SendPlayerRequest(int usersn) {
  AskedOnce::Ask<Request>([&](auto& request) { request.usersn = usersn; });
}

void Raise(MsgAction action) { ClientMsgDispatcher::Instance().Dispatch(MH_SOCIAL, action); }
// A value-initialised ret_error_code is zero, which stands for success.
bool Succeeded(ret_error_code result) { return result == ret_error_code{}; }

}  // namespace

// Registers the handlers for server answers, then uses AppReset to set the starting state. That
// call matters for the position: the fields are declared as 0, a valid coordinate, and become NaN,
// meaning unknown, there. The answer with nearby players is not registered here, because the page
// showing them passes it on.
SocialSystemMgr::SocialSystemMgr() {
  using Self = SocialSystemMgr;
  Listen(MH_RESET, MA_RESET, {this, &Self::AppReset});
  Listen<CS_PacketFriendListRes>({this, &Self::onFriendListRes});
  Listen<CS_PacketBlackListRes>({this, &Self::onBlackFriendListRes});
  Listen<CS_PacketFriendAddRes>({this, &Self::onAddFriendRes});
  Listen<CS_PacketBlackListAddRes>({this, &Self::onAddBlackListRes});
  Listen<CS_PacketBlackListDelRes>({this, &Self::onDelBlackListRes});
  Listen<CS_PacketSearchUserRes>({this, &Self::onSearchUserRes});
  Listen<CS_PacketFriendDelRes>({this, &Self::onDelFriendRes});
  Listen<CS_PacketGetUserStatusRes>({this, &Self::onUserStatusGetRes});
  Listen<CS_PacketUserinfoDetailRes>({this, &Self::onUserInfoRes});
  Listen<CS_PacketFriendAddNoticeRes>({this, &Self::onAddFriendNotice});
  Listen<CS_PacketUserlistRes>({this, &Self::OnUserListRes});
  AppReset({});
}

// Returns to the state before login. Position callbacks are dropped too, so whoever still needs
// them must add them again. With sendPosX and sendPosY at NaN, the next known position is sent
// however near it is to the last one.
void SocialSystemMgr::AppReset(Args pars) {
  SCRIPTED(SocialSystemMgr, AppReset, pars);
  isentergame = false;
  friendList = nearByList = blackList = recentlyList = searchList = {};
  positionRefresh.Clear();
  sendPosX = sendPosY = posx = posy = std::numeric_limits<float>::quiet_NaN();
  gps_info.clear();
  flash_num = preOpenType = 1;
}

// Empties just the three lists filled from the server's friend, nearby and block lists; recent
// contacts, search results and the position stay.
void SocialSystemMgr::Clear() {
  SCRIPTED(SocialSystemMgr, Clear);
  friendList = nearByList = blackList = {};
}

void SocialSystemMgr::reDispatchMsg(std::shared_ptr<Message> message) {
  SCRIPTED(SocialSystemMgr, reDispatchMsg, message);
}

// Queries

SocialSystemMgr::List SocialSystemMgr::WithoutBlocked(List list) {
  // The list is a copy, so the stored one keeps its blocked players and they reappear after
  // unblocking without a new request. The entries themselves are shared: a change to one shows in
  // the stored list too.
  for (auto& blocked : blackList) DelUserInfoInList(list, blocked->usersn);
  return list;
}

SocialSystemMgr::List SocialSystemMgr::NearByList() {
  SCRIPTED(SocialSystemMgr, NearByList);
  return WithoutBlocked(nearByList);
}

SocialSystemMgr::List SocialSystemMgr::RecentlyList() {
  SCRIPTED(SocialSystemMgr, RecentlyList);
  return WithoutBlocked(recentlyList);
}

bool SocialSystemMgr::IsFriend(int usersn) {
  SCRIPTED(SocialSystemMgr, IsFriend, usersn);
  return FindUserInList(friendList, usersn) != nullptr;
}

bool SocialSystemMgr::IsBlack(int usersn) {
  SCRIPTED(SocialSystemMgr, IsBlack, usersn);
  return FindUserInList(blackList, usersn) != nullptr;
}

// Compares through the pointers, so a list must not hold a null entry; the handlers below check
// info before they add it. Returns null when no entry matches.
SocialSystemMgr::Entry SocialSystemMgr::FindUserInList(const List& list, int usersn) {
  SCRIPTED(SocialSystemMgr, FindUserInList, list, usersn);
  auto found = std::ranges::find(list, usersn, &FriendInfo::usersn);
  return found == list.end() ? nullptr : *found;
}

// Changes the caller's list and removes the first match only. The result tells whether there was
// one; a missing player is no error.
bool SocialSystemMgr::DelUserInfoInList(List& list, int usersn) {
  SCRIPTED(SocialSystemMgr, DelUserInfoInList, list, usersn);
  auto found = std::ranges::find(list, usersn, &FriendInfo::usersn);
  if (found == list.end()) return false;
  list.erase(found);
  return true;
}

// The same player can have a separate entry object in several lists, so updates must reach each of
// them. The result holds at most five entries, in the order of the lists here.
SocialSystemMgr::List SocialSystemMgr::FindInAllLists(int usersn) {
  List entries;
  for (auto* list : {&friendList, &nearByList, &blackList, &recentlyList, &searchList})
    if (auto entry = FindUserInList(*list, usersn)) entries.push_back(entry);
  return entries;
}

SocialSystemMgr::Entry SocialSystemMgr::FindUserInfo(int usersn) {
  SCRIPTED(SocialSystemMgr, FindUserInfo, usersn);
  auto entries = FindInAllLists(usersn);
  // The first entry comes from the earliest list in FindInAllLists, so a followed player's friend
  // entry wins over a nearby or recent one.
  return entries.empty() ? nullptr : entries[0];
}

std::string SocialSystemMgr::getStateDscByType(USER_STATUS status) {
  SCRIPTED(SocialSystemMgr, getStateDscByType, status);
  switch (status) {
    case USER_STATUS::USER_STATUS_REST:
      return Helper::GetLanguage(kResting);
    case USER_STATUS::USER_STATUS_GAME:
      return Helper::GetLanguage(kDancing);
    case USER_STATUS::USER_STATUS_OFFLINE:
      return Helper::GetLanguage(kOffline);
    case USER_STATUS::USER_STATUS_ONLINE:
      return Helper::GetLanguage(kOnline);
    // An unlisted status gives an empty text, not an error.
    default:
      return {};
  }
}

// The count lives in the player's own role data, not here. Before that data exists it reads as 0,
// and SetmyFans drops the new value; myGod and SetmyGod work alike.
int SocialSystemMgr::myFans() const {
  auto self = RoleManager::Instance().SelfData();
  return self ? self->mFansNum : 0;
}

void SocialSystemMgr::SetmyFans(int count) {
  if (auto self = RoleManager::Instance().SelfData()) self->mFansNum = count;
}

int SocialSystemMgr::myGod() const {
  auto self = RoleManager::Instance().SelfData();
  return self ? self->mGodNum : 0;
}

void SocialSystemMgr::SetmyGod(int count) {
  if (auto self = RoleManager::Instance().SelfData()) self->mGodNum = count;
}

// Requests

void SocialSystemMgr::SendFriendListReq() {
  SCRIPTED(SocialSystemMgr, SendFriendListReq);
  Client::Send<CS_PacketFriendListReq>();
}

void SocialSystemMgr::SendBlackFriendListReq() {
  SCRIPTED(SocialSystemMgr, SendBlackFriendListReq);
  Client::Send<CS_PacketBlackListReq>();
}

// Sends the unblock request first and goes on without waiting for its answer. For a player already
// followed, that is all it does.
void SocialSystemMgr::AddFriend(int usersn) {
  SCRIPTED(SocialSystemMgr, AddFriend, usersn);
  if (IsBlack(usersn)) SendDelBlackListtReq(usersn);
  if (IsFriend(usersn)) return;
  // Marks this follow as started here, so that onAddFriendRes shows its tip. It is set before
  // sending, to be in place when the answer comes.
  pipelineAddFriendUserSn = usersn;
  SendAddFriendtReq(usersn);
}

void SocialSystemMgr::SendAddFriendtReq(int usersn) {
  SCRIPTED(SocialSystemMgr, SendAddFriendtReq, usersn);
  SendPlayerRequest<CS_PacketFriendAddReq>(usersn);
}

void SocialSystemMgr::SendDelFriendtReq(int usersn) {
  SCRIPTED(SocialSystemMgr, SendDelFriendtReq, usersn);
  SendPlayerRequest<CS_PacketFriendDelReq>(usersn);
}

void SocialSystemMgr::SendAddBlackListtReq(int usersn) {
  SCRIPTED(SocialSystemMgr, SendAddBlackListtReq, usersn);
  // The request leaves from the box's callback, not from this call. The lambda copies usersn
  // because it runs after this method has returned.
  Box::Ask("page_block", kAskToBlock, [usersn] { SendPlayerRequest<CS_PacketBlackListAddReq>(usersn); },
           {"page_block"});
}

void SocialSystemMgr::SendDelBlackListtReq(int usersn) {
  SCRIPTED(SocialSystemMgr, SendDelBlackListtReq, usersn);
  SendPlayerRequest<CS_PacketBlackListDelReq>(usersn);
}

void SocialSystemMgr::SendSearchUserReq(int usersn) {
  SCRIPTED(SocialSystemMgr, SendSearchUserReq, usersn);
  SendPlayerRequest<CS_PacketSearchUserReq>(usersn);
}

void SocialSystemMgr::SendRecentlyUserStatusReq() {
  SCRIPTED(SocialSystemMgr, SendRecentlyUserStatusReq);
  // With no contacts there is nothing to ask about, so no empty request is sent.
  if (recentlyList.empty() && friendList.empty()) return;
  Client::Send<CS_PacketGetUserStatusReq>([&](auto& request) {
    for (auto* list : {&recentlyList, &friendList})
      for (auto& each : *list) request.usersn.push_back(each->usersn);
  });
}

// Answers

void SocialSystemMgr::ParsePacketFriendList(List list) {
  SCRIPTED(SocialSystemMgr, ParsePacketFriendList, list);
  friendList = std::move(list);
}

void SocialSystemMgr::ParsePacketBlackList(List list) {
  SCRIPTED(SocialSystemMgr, ParsePacketBlackList, list);
  blackList = std::move(list);
}

// Stores the list and both counts before raising the messages, so that listeners read the new
// state.
void SocialSystemMgr::onFriendListRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMgr, onFriendListRes, stream);
  auto answer = Message::Read<CS_PacketFriendListRes>(stream);
  ParsePacketFriendList(answer->info);
  SetmyFans(answer->myfan_cnt);
  SetmyGod(answer->ifan_cnt);
  Raise(MA_Refresh);
  Raise(MA_Fans);
}

void SocialSystemMgr::onBlackFriendListRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMgr, onBlackFriendListRes, stream);
  ParsePacketBlackList(Message::Read<CS_PacketBlackListRes>(stream)->info);
  Raise(MA_Refresh);
}

void SocialSystemMgr::onAddFriendRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMgr, onAddFriendRes, stream);
  auto answer = Message::Read<CS_PacketFriendAddRes>(stream);
  // Needs the entry as well as the success code, as a null entry would break the searches in
  // friendList.
  if (Succeeded(answer->res) && answer->info) {
    // Keeps a player from appearing twice when the list already has the entry, for instance from a
    // friend list that arrived earlier.
    if (!IsFriend(answer->usersn)) friendList.push_back(answer->info);
    // Only the follow marked by AddFriend gets the tip. Clearing the mark keeps a repeated answer
    // from showing it again.
    if (pipelineAddFriendUserSn == answer->info->usersn) {
      TopUI::Instance().ShowTip(Texts::kYouFollow, kTipSeconds);
      pipelineAddFriendUserSn = 0;
    }
    SetmyGod(myGod() + 1);
    Raise(MA_Fans);
  }
  // Raised after a refusal too, so that windows can redraw from the unchanged list.
  Raise(MA_Refresh);
}

void SocialSystemMgr::onDelFriendRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMgr, onDelFriendRes, stream);
  auto answer = Message::Read<CS_PacketFriendDelRes>(stream);
  if (Succeeded(answer->res)) {
    DelUserInfoInList(friendList, answer->usersn);
    // The lower limit keeps a count that is not loaded yet from turning negative: 0 - 1 gives 0.
    SetmyGod(std::max(0, myGod() - 1));
    Raise(MA_Fans);
  }
  Raise(MA_Refresh);
}

void SocialSystemMgr::onAddBlackListRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMgr, onAddBlackListRes, stream);
  auto answer = Message::Read<CS_PacketBlackListAddRes>(stream);
  if (Succeeded(answer->res) && answer->info) {
    // Blocking ends following, so the player moves from one list to the other; the entry added is
    // the one from the answer.
    DelUserInfoInList(friendList, answer->usersn);
    blackList.push_back(answer->info);
  }
  Raise(MA_Refresh);
}

void SocialSystemMgr::onDelBlackListRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMgr, onDelBlackListRes, stream);
  auto answer = Message::Read<CS_PacketBlackListDelRes>(stream);
  if (Succeeded(answer->res)) DelUserInfoInList(blackList, answer->usersn);
  Raise(MA_Refresh);
}

void SocialSystemMgr::onSearchUserRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMgr, onSearchUserRes, stream);
  auto answer = Message::Read<CS_PacketSearchUserRes>(stream);
  // Cleared before the result is checked, so a failed search leaves an empty list instead of the
  // former hit. Afterwards the list holds one player at most.
  searchList.clear();
  if (Succeeded(answer->res) && answer->info) searchList.push_back(answer->info);
}

void SocialSystemMgr::onUserStatusGetRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMgr, onUserStatusGetRes, stream);
  auto answer = Message::Read<CS_PacketGetUserStatusRes>(stream);
  if (!Succeeded(answer->res)) return;
  // Writes through the shared entries, so each list that holds the player shows the new state and
  // room. States of players in no list are ignored.
  for (auto& state : answer->info)
    for (auto& entry : FindInAllLists(state->usersn))
      entry->status = state->status, entry->roomid = state->roomno;
}

void SocialSystemMgr::OnUserListRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMgr, OnUserListRes, stream);
  auto answer = Message::Read<CS_PacketUserlistRes>(stream);
  // Takes over just the level, and only for players already in a list; others are not added.
  for (auto& player : answer->userinfo)
    for (auto& entry : FindInAllLists(player->usersn)) entry->level = player->level;
}

void SocialSystemMgr::onAddFriendNotice(const Bytes& stream) {
  SCRIPTED(SocialSystemMgr, onAddFriendNotice, stream);
  auto notice = Message::Read<CS_PacketFriendAddNoticeRes>(stream);
  TopUI::Instance().ShowTip(Format(Helper::GetLanguage(kFollowsYou), notice->nick), kTipSeconds);
}
