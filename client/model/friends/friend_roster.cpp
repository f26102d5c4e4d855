/*
 * Keeps one list of friends in step with the server. The sending methods only ask; `FriendList`
 * changes later, when the dispatcher calls the handler for the answer, which then notifies the
 * windows. A new friend is not inserted here: a successful answer leads to a request for the list,
 * which replaces the old one whole. Statuses are written into entries already present, so the list
 * has to arrive before them.
 */
#include "client/model/friends/friend_roster.hpp"

#include "client/core/helper.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(FriendRoster, LuaObjectBase);
FIELDS(FriendRoster, FriendList);

using namespace Qm;

namespace {

// The reply type supplies the family and message to listen for, so the handler must read that same
// type.
template <class Reply>
MsgListening Hear(HandleMsgCallback handler) {
  return {Client::Dispatcher(), Reply::kFamily, Reply::kMessage, std::move(handler)};
}

void Changed() { ClientMsgDispatcher::Instance().Dispatch(MH_SOCIAL, MA_Refresh); }

}  // namespace

FriendRoster::FriendRoster() : reset(MH_RESET, MA_RESET, [this](Args) { FriendList.clear(); }) {
  messages.push_back(Hear<CS_PacketFriendListRes>({this, &FriendRoster::OnList}));
  messages.push_back(Hear<CS_PacketFriendAddRes>({this, &FriendRoster::OnAdded}));
  messages.push_back(Hear<CS_PacketGetUserStatusRes>({this, &FriendRoster::OnStatus}));
}

bool FriendRoster::IsFriend(int usersn) {
  SCRIPTED(FriendRoster, IsFriend, usersn);
  return std::ranges::count(FriendList, usersn, &FriendInfo::usersn);
}

void FriendRoster::AddFriend(int usersn) {
  SCRIPTED(FriendRoster, AddFriend, usersn);
  if (!IsFriend(usersn)) Client::Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = usersn; });
}

void FriendRoster::SendFriendListReq() {
  SCRIPTED(FriendRoster, SendFriendListReq);
  Client::Send<CS_PacketFriendListReq>();
}

void FriendRoster::SendRecentlyUserStatusReq() {
  SCRIPTED(FriendRoster, SendRecentlyUserStatusReq);
  if (FriendList.empty()) return;
  Client::Send<CS_PacketGetUserStatusReq>([&](auto& request) {
    for (auto& each : FriendList) request.usersn.push_back(each->usersn);
  });
}

void FriendRoster::OnList(const Bytes& stream) {
  auto answer = Message::Read<CS_PacketFriendListRes>(stream);
  // After a refusal the former list stays and no change is announced.
  if (!Helper::CheckServerErrorCode(answer->res)) return;
  FriendList = answer->info;
  Changed();
}

void FriendRoster::OnAdded(const Bytes& stream) {
  if (!Helper::CheckServerErrorCode(Message::Read<CS_PacketFriendAddRes>(stream)->res)) return;
  TopUI::Instance().ShowTip(Helper::GetLanguage("friend_added"));
  SendFriendListReq();
}

void FriendRoster::OnStatus(const Bytes& stream) {
  auto answer = Message::Read<CS_PacketGetUserStatusRes>(stream);
  // Entries are matched by player number, as an answer may name people who are not friends:
  // opening a private chat requests a status with the same message.
  for (auto& state : answer->info)
    for (auto& each : FriendList)
      if (each->usersn == state->usersn) each->status = state->status;
  Changed();
}
