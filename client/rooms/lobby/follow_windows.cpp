/*
 * Takes the player to a friend, to an anchor's room or after a followed player, changing the
 * channel first where needed. The windows share the crossing: GoToChannel finishes at once or
 * records the channel and asks for it, and the answer leads to OnEnterChannelFinish or OnRefused.
 * The friend window first queries its candidates one by one. QuicklyEnterRoom works without a
 * window, on a node of its own: it waits for the player's status, removes itself and passes the id
 * to GameNetHandler.
 */
#include "client/rooms/lobby/follow_windows.hpp"

#include "client/core/helper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/objects/world.hpp"

CLASS(ChannelCrossingWindow, UIWindow);
CLASS(GoToFriendRoomWindow, ChannelCrossingWindow);
FIELDS(GoToFriendRoomWindow, _usersn, _roleInfo, _haspwd);
CLASS(EnterAnchorRoomWindow, ChannelCrossingWindow);
FIELDS(EnterAnchorRoomWindow, _anchorInfo);
CLASS(QuicklyEnterRoom, LuaBehaviour);
FIELDS(QuicklyEnterRoom, _usersn, _userStatusInfo);

using namespace Qm;
using enum USER_STATUS;

namespace {

constexpr int kIsInNoRoom = 363, kNoRoomAsHost = 473, kIsAway = 4115, kYouAreThere = 4227, kIsDancing = 4300,
              kHereYouAre = 9152, kIsElsewhere = 9170;

// The friend window and QuicklyEnterRoom listen for the same answer message, so each has to
// compare the player id in it with its own.
void RequestPlayerStatus(int usersn) {
  Client::Send<CS_PacketGetUserStatusReq>([&](auto& request) { request.usersn = {usersn}; });
}

void ShowSquare() {  // the chat or the hall may cover it
  UIManager::CloseWindow("ChatWindow");
  UIManager::OpenWindow("CommunityWindow");
  TopUI::Instance().ShowTip(kHereYouAre);
}

// The latest follow; a new one ends it. Finish leaves this reference set, so the test in EnterRoom
// depends on Ref noticing that its object is destroyed.
Ref<QuicklyEnterRoom> latestFollow;

}  // namespace

void ChannelCrossingWindow::OnInit() {
  SCRIPTED(ChannelCrossingWindow, OnInit);
  Listen<CS_PacketChannelenterRes>({this, &ChannelCrossingWindow::EnterChannelRes});
  OnTap("Cancel", {this, &ChannelCrossingWindow::Leave});
}

void ChannelCrossingWindow::OnClose() {
  SCRIPTED(ChannelCrossingWindow, OnClose);
  // An answer that arrives after closing then finds no pending channel and is ignored.
  crossing = 0;
}

void ChannelCrossingWindow::GoToChannel(int channel) {
  // OnEnterChannelFinish may thus run within this call, so whatever it reads, such as _roleInfo or
  // _anchorInfo, must be set beforehand.
  if (channel == RoleManager::Instance().Channel) return OnEnterChannelFinish();
  crossing = channel;
  GameNetHandler::Instance().ChangeChannelReq(channel, false);
}

// GameNetHandler reports a refusal. After a reconnect the server picks a channel and the session returns to
// the old one: then the window asks again.
void ChannelCrossingWindow::EnterChannelRes(const Bytes& ms) {
  SCRIPTED(ChannelCrossingWindow, EnterChannelRes, ms);
  const auto answer = Message::Read<CS_PacketChannelenterRes>(ms);
  const bool isIn = answer->res == ret_error_code::ERROR_NONE;
  // The channel number is compared only on success. With 5 requested, a success for 3 is skipped
  // and 5 stays pending, while a refusal counts whatever number it carries.
  const bool isAnother = GameNetHandler::Instance().isEntering || (isIn && answer->channelno != crossing);
  if (!crossing || isAnother) return;
  // Cleared before the callbacks, since these may start another crossing or close the window.
  crossing = 0;
  isIn ? OnEnterChannelFinish() : OnRefused();
}

void ChannelCrossingWindow::Leave() {
  crossing = 0;
  UIManager::CloseWindow(Name());
}

// A friend's room

void GoToFriendRoomWindow::OnInit() {
  SCRIPTED(GoToFriendRoomWindow, OnInit);
  ChannelCrossingWindow::OnInit();
  Listen<CS_PacketGetUserStatusRes>({this, &GoToFriendRoomWindow::GetUserStatusRes});
  Listen<CS_PacketRoomEnterRes>({this, &GoToFriendRoomWindow::EnterRoomRes});
}

void GoToFriendRoomWindow::OnOpen(Args pars) {
  SCRIPTED(GoToFriendRoomWindow, OnOpen, pars);
  // The flag is optional: a missing value or one of another type counts as false.
  _haspwd = pars.size() > 1 && pars[1].Is<bool>() && pars.Get<bool>(1);
  // RequestNextStatus takes the front element, so an empty list must not get that far.
  if (pars.Get<std::vector<int>>(0).empty()) return Leave();
  // The search uses up _usersn, so the request keeps its own copy of the ids. Each run starts over
  // with the first player.
  AskWhileOpen::Now(Root, {this, [this, wanted = pars.Get<std::vector<int>>(0)] {
                             _usersn = wanted;
                             isOneFriend = wanted.size() == 1;
                             entering = false;
                             RequestNextStatus();
                           }});
}

void GoToFriendRoomWindow::RequestNextStatus() {
  asked = _usersn.front();
  _usersn.erase(_usersn.begin());
  RequestPlayerStatus(asked);
}

void GoToFriendRoomWindow::GetUserStatusRes(const Bytes& ms) {
  SCRIPTED(GoToFriendRoomWindow, GetUserStatusRes, ms);
  auto answer = Message::Read<CS_PacketGetUserStatusRes>(ms);
  auto found = answer->info.empty() ? nullptr : answer->info.front();
  // An empty answer names nobody and is taken as the awaited one.
  if (!asked || (found && found->usersn != asked)) return;  // another request's answer
  asked = 0;
  // An error ends the whole search, even if candidates are left.
  if (!Helper::CheckServerErrorCode(answer->res)) return Leave();
  const bool isAway = !found || found->status == USER_STATUS_OFFLINE;
  // Passes over players who are away or in no room while others remain. For 7, 8 and 9, with 7
  // offline and 8 in no room, it goes on to 9, and only the last one's state can end in a tip.
  if (!_usersn.empty() && (isAway || !found->roomno)) return RequestNextStatus();
  // `isOneFriend` was stored at opening, because _usersn is empty by now for the last of several
  // players, too.
  const bool isOnAnotherSquare = isOneFriend && !isAway && !found->roomno && found->channelno &&
                                 found->channelno != RoleManager::Instance().Channel;
  if (isOnAnotherSquare) {
    _roleInfo = found;
    return Follow();
  }
  if (isAway || !found->roomno || (_usersn.empty() && found->status == USER_STATUS_GAME)) {
    // `isAway` has to be tested first: `found` may be null then, and the other cases dereference
    // it.
    TopUI::Instance().ShowTip(isAway              ? kIsAway
                              : found->roomno     ? kIsDancing
                              : !found->channelno ? kIsElsewhere
                                                  : kIsInNoRoom);
    return Leave();
  }
  _roleInfo = found;
  Follow();
}

void GoToFriendRoomWindow::Follow() {
  const int channel = _roleInfo->channelno;
  // The long way below is needed only to change channel from inside a room. It does not record the
  // channel in `crossing`, so EnterChannelRes does not act on its answer.
  if (channel == RoleManager::Instance().Channel || !Room::CurrentRoom()) return GoToChannel(channel);
  // The scene change closes this window. By its end the channel's answer has arrived, too.
  GameNetHandler::Instance().ChangeChannelReq(channel, false);
  // The callback holds copies and not `this`, because the window is closed by then. GoToPlayerRoom
  // gets just the player's id, not the room number seen earlier.
  Room::LeaveRoomReq([channel, to = _roleInfo, locked = _haspwd] {
    Room::LeaveRoomeSceneFinish();
    const bool isThere = RoleManager::Instance().Channel == channel;  // else disconnected meanwhile
    if (isThere && !to->roomno) return ShowSquare();
    GameNetHandler::Instance().GoToPlayerRoom(locked, {to->usersn});
  });
  Leave();
}

void GoToFriendRoomWindow::OnEnterChannelFinish() {
  SCRIPTED(GoToFriendRoomWindow, OnEnterChannelFinish);
  if (!_roleInfo->roomno) {
    ShowSquare();
  } else if (_haspwd) {
    GameNetHandler::EnterRoomReq(_roleInfo->roomno, "", false, static_cast<int>(_roleInfo->roomkind),
                                 _roleInfo->roommusicid);
  } else if (Room::CurrentRoom() && Room::CurrentRoom()->RoomInfo->roomno == _roleInfo->roomno) {
    Box::Tell(kYouAreThere);
  } else {
    // This branch keeps the window open until EnterRoomRes, so it returns before Leave.
    entering = true;
    return GameNetHandler::EnterRoomReq(_roleInfo->roomno, "", static_cast<int>(_roleInfo->roomkind),
                                        _roleInfo->roommusicid);
  }
  Leave();
}

void GoToFriendRoomWindow::EnterRoomRes(const Bytes& ms) {
  SCRIPTED(GoToFriendRoomWindow, EnterRoomRes, ms);
  // Closes on success and refusal alike. Answers to room requests that this window did not wait
  // for leave it open.
  if (std::exchange(entering, false)) Leave();
}

// An anchor's room

void EnterAnchorRoomWindow::OnOpen(Args pars) {
  SCRIPTED(EnterAnchorRoomWindow, OnOpen, pars);
  // A missing or different argument becomes null and ends in the tip below, so GoToChannel runs
  // only with an anchor that OnEnterChannelFinish can dereference.
  _anchorInfo = pars.size() && pars[0].Is<std::shared_ptr<AnchorInfo>>()
                    ? pars.Get<std::shared_ptr<AnchorInfo>>(0)
                    : nullptr;
  if (_anchorInfo) return AskWhileOpen::Now(Root, {this, [this] { GoToChannel(_anchorInfo->channelno); }});
  TopUI::Instance().ShowTip(kNoRoomAsHost);
  Leave();
}

void EnterAnchorRoomWindow::OnEnterChannelFinish() {
  SCRIPTED(EnterAnchorRoomWindow, OnEnterChannelFinish);
  GameNetHandler::EnterRoomReq(_anchorInfo->roomno, "");
  Leave();
}

// Following a player without a window

void QuicklyEnterRoom::EnterRoom(int usersn) {
  SCRIPTED_STATIC(QuicklyEnterRoom, EnterRoom, usersn);
  if (latestFollow) latestFollow->Finish();
  latestFollow = (new Node("QuicklyEnterRoom"))->Add<QuicklyEnterRoom>();
  latestFollow->_usersn = usersn;
  RequestPlayerStatus(usersn);
}

void QuicklyEnterRoom::Wake() {
  SCRIPTED(QuicklyEnterRoom, Wake);
  World::KeepAcrossScenes(node);
  Listen<CS_PacketGetUserStatusRes>({this, &QuicklyEnterRoom::onUserStatusRes});
  Listen(MH_Reconnect, MA_Refresh, [this](Args news) {
    if (news.Get<bool>(1, false)) RequestPlayerStatus(_usersn);  // the answer was lost: ask again
  });
  Listen(MH_RESET, MA_RESET, [this](Args) { Finish(); });  // another user may sign in
}

void QuicklyEnterRoom::onUserStatusRes(const Bytes& ms) {
  SCRIPTED(QuicklyEnterRoom, onUserStatusRes, ms);
  auto answer = Message::Read<CS_PacketGetUserStatusRes>(ms);
  if (answer->res != ret_error_code::ERROR_NONE) return Finish();
  auto found = std::ranges::find(answer->info, _usersn, &UserStatusInfo::usersn);
  // A successful answer without this player belongs to another request, so the wait goes on.
  if (found == answer->info.end()) return;
  _userStatusInfo = *found;
  // Ends the listening before the next step, so later status answers are no longer handled here.
  Finish();
  GameNetHandler::Instance().GoToPlayerRoom({_usersn});
}

void QuicklyEnterRoom::Finish() {
  // Done by hand so that no message reaches this object between now and the destruction of its
  // node.
  StopListening();
  ::Destroy(node);
}
