/*
 * Covers both ends of a room invitation. RoomInviteWindow lists channel players or friends,
 * collects the chosen ids in _invitePlayers and sends them together on confirmation. Its rows hold
 * no lasting choice: they report taps to the window, which hands the state back whenever it fills
 * a row. RoomAcceptInviteWindow shows a received invitation with a countdown; accepting first
 * changes the channel and then enters the room, while refusing or running out of time settles the
 * notice.
 */
#include "client/rooms/lobby/invite_windows.hpp"

#include "client/core/helper.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/friends/friend_texts.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/model/session/notice_msg_mgr.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/settings.hpp"
#include "engine/widgets/second_taps.hpp"

CLASS(RoomInvitePlayerItem, PlayerCell);
FIELDS(RoomInvitePlayerItem, _toggle, _isgaming, _OnSelectItem, _OnSelectPlayer);
CLASS(RoomInviteWindow, UIWindow);
FIELDS(RoomInviteWindow, _toggleFriends, _togglePlayers, _invitePlayers, _userInfos, _showPlayers, _needRepos,
       _currentItem);
CLASS(RoomAcceptInviteWindow, ChannelCrossingWindow);
FIELDS(RoomAcceptInviteWindow, _tip, _on, _off, _channelno, _languageid, _roominfo, _leftTime);

using namespace Qm;
using enum USER_STATUS;

namespace {

constexpr int kToSteps = 6002, kToFallingNotes = 6003, kToDrums = 6004, kToSing = 6005, kToWedding = 6009,
              kToYourWedding = 6010, kToAnyMode = 6011;
constexpr float kTimeToAnswer = 30;
constexpr const char* kRefuses = "RefuseInvite";

// The two overloads let the Show template treat both kinds of record alike. Channel players who
// are in a room have been removed by UpdateUI before this is asked.
bool IsDancing(const UserListInfo&) { return false; }
bool IsDancing(const FriendInfo& info) { return info.status == USER_STATUS_GAME; }

// The checks go from special to general: a wedding or a room with random modes also carries a game
// mode, and the switch would announce that instead.
int InvitationText(const PacketRoomInfo& room) {
  using enum ROOMKIND;
  using enum GAMEMODE;
  if (room.roomkind == ROOMKIND_WEDDING || room.roomkind == ROOMKIND_VIP_WEDDING)
    return room.mastersn == LoversTreeMgr::Ins().couplesn() ? kToYourWedding : kToWedding;
  if (room.roomkind == ROOMKIND_NORMAL && room.randmode) return kToAnyMode;
  if (room.roomkind == ROOMKIND_SNS) return Texts::kInvitesToRoom;
  switch (room.gamemode) {
    case SINGLE_GAMEMODE_CLASSIC:
      return kToSteps;
    case SINGLE_GAMEMODE_VOS:
      return kToFallingNotes;
    case SINGLE_GAMEMODE_TAIKO:
      return kToDrums;
    case SINGLE_GAMEMODE_KSONG:
      return kToSing;
    default:
      return Texts::kInvitesToRoom;
  }
}

}  // namespace

// A player's row

void RoomInvitePlayerItem::setObject(Node* go) {
  SCRIPTED(RoomInvitePlayerItem, setObject, go);
  PlayerCell::setObject(go);
  _toggle = GetChildComponent<Toggle>("ToggleChoose");
  _isgaming = GetChildComponent<Label>("InGaming");
  _toggle->AddChange({this, &RoomInvitePlayerItem::OnSelectToggle});
  Listener::Get(go)->onClick.Set({this, &RoomInvitePlayerItem::OnClick});
}

void RoomInvitePlayerItem::update() {
  SCRIPTED(RoomInvitePlayerItem, update);
  PlayerCell::update();
  // The positions follow the list that RoomInviteWindow::Show passes to setData: 0 fills the row,
  // 1 and 2 are these callbacks. Both places must change together.
  _OnSelectItem = extParam.Get<OnSelectItem>(1);
  _OnSelectPlayer = extParam.Get<OnSelectPlayer>(2);
}

void RoomInvitePlayerItem::SetInfo(std::shared_ptr<UserListInfo> userinfo, bool select, bool isgaming) {
  SCRIPTED(RoomInvitePlayerItem, SetInfo, userinfo, select, isgaming);
  ShowPlayer(userinfo);
  ShowChoice(select, isgaming);
}

void RoomInvitePlayerItem::SetInfo(std::shared_ptr<FriendInfo> friendInfo, bool select, bool isgaming) {
  SCRIPTED(RoomInvitePlayerItem, SetInfo, friendInfo, select, isgaming);
  ShowFriend(friendInfo);
  ShowChoice(select, isgaming);
}

void RoomInvitePlayerItem::ShowChoice(bool select, bool isgaming) {
  // Filling a row is not a choice by the player, so it must not reach OnSelectToggle and through
  // it the window's list.
  _toggle->SetSilently(select);
  _toggle->node->SetActive(!isgaming);
  _isgaming->node->SetActive(isgaming);
}

void RoomInvitePlayerItem::OnClick(Node* go) {
  SCRIPTED(RoomInvitePlayerItem, OnClick, go);
  SecondTaps::Ignore();  // a double tap must not undo the choice
  // A tap anywhere on the row counts as one on the toggle. The value changes silently and is then
  // reported by hand, so the window hears of it once.
  _toggle->SetSilently(!_toggle->Value());
  OnSelectToggle();
}

void RoomInvitePlayerItem::OnSelectToggle() {
  SCRIPTED(RoomInvitePlayerItem, OnSelectToggle);
  if (_OnSelectPlayer) _OnSelectPlayer(Usersn(), _toggle->Value());
}

// Inviting

void RoomInviteWindow::OnInit() {
  SCRIPTED(RoomInviteWindow, OnInit);
  Listen<CS_PacketUserlistRes>({this, &RoomInviteWindow::OnUserListRes});
  Listen<CS_PacketGetUserStatusRes>({this, &RoomInviteWindow::onUserStatusGetRes});
}

void RoomInviteWindow::OnOpen(Args pars) {
  SCRIPTED(RoomInviteWindow, OnOpen, pars);
  // Choices from an earlier opening must not be sent along with the new ones.
  _invitePlayers.clear();
  _toggleFriends = GetChildComponent<Toggle>("ToggleFriends");
  _togglePlayers = GetChildComponent<Toggle>("TogglePlayers");
  for (auto& tab : {_toggleFriends, _togglePlayers})
    tab->SetChange({this, &RoomInviteWindow::OnSwitchToggle});
  OnTap("Ensure", {this, &RoomInviteWindow::OnClickOK});
  OnTap("Cancel", {this, &RoomInviteWindow::OnClickCancel});
  tableScrollView = std::make_shared<TableView::TableScrollView<RoomInvitePlayerItem>>(
      GetChild("Board/Scroll View/Grid/PlayerItem"));
  AskWhileOpen::Now(Root, [] {
    GameNetHandler::Instance().GetUserListReq();
    SocialSystemMgr::Ins().SendRecentlyUserStatusReq();
  });
}

// Leaves out the player and whoever already has a slot in the current room; IDSlot is negative for
// those without one. Outside a room, the first test alone decides.
bool RoomInviteWindow::PlayerIsValible(int sn) {
  SCRIPTED(RoomInviteWindow, PlayerIsValible, sn);
  return sn != RoleManager::Instance().UID() &&
         !(Room::CurrentRoom() && Room::CurrentRoom()->IDSlot(sn) >= 0);
}

template <class Record>
void RoomInviteWindow::Show(std::vector<std::shared_ptr<Record>> rows) {
  std::erase_if(rows, [&](auto& each) { return !PlayerIsValible(each->usersn); });
  // Captures the rows by value, because cells are filled after this method has returned, when the
  // caller's vector is gone.
  const auto show = [this, rows](TableView::ElementBase* cell) {
    auto& row = rows.at(cell->slot);
    // Looked up by id at every fill, so a choice survives scrolling, a new list and a change of
    // tab.
    const bool chosen = std::ranges::count(_invitePlayers, row->usersn);
    static_cast<RoomInvitePlayerItem*>(cell)->SetInfo(row, chosen, IsDancing(*row));
  };
  TableView::ElementBase::Action fill{this, show};
  // Slots shift as players come and go, so an entry is identified by its usersn instead.
  tableScrollView->KnowEntriesBy([rows](int slot) { return rows.at(slot)->usersn; });
  tableScrollView->setData(
      static_cast<int>(rows.size()),
      {fill, RoomInvitePlayerItem::OnSelectItem(this, &RoomInviteWindow::OnSelectPlayerItem),
       RoomInvitePlayerItem::OnSelectPlayer(this, &RoomInviteWindow::OnChoosePlayer)});
  // An empty channel list means nothing until the server has answered. The friends are already
  // held by SocialSystemMgr, so their tab need not wait.
  GetChild("Board/Empty")->SetActive(rows.empty() && (isKnown || !_showPlayers));
}

void RoomInviteWindow::UpdateUI() {
  SCRIPTED(RoomInviteWindow, UpdateUI);
  // The listeners are registered in OnInit, so a reply can arrive before OnOpen has created the
  // list.
  if (!tableScrollView) return;
  // Read before Show replaces the data and put back at the end, so an update from the server does
  // not move the list under the player's finger.
  const auto before = tableScrollView->GetProgress();
  if (_showPlayers) {
    auto players = _userInfos;
    std::erase_if(players, [](auto& each) { return each->location == LOCATION::ROOM; });
    Show(players);
  } else {
    auto& all = SocialSystemMgr::Ins().FriendList();
    std::ranges::stable_sort(all, {}, [](auto& each) {
      // False sorts before true: free friends come first, then dancing ones, then those offline,
      // and by usersn within a group. Free 30, dancing 10 and offline 20 end up as 30, 10, 20.
      return std::tuple(each->status == USER_STATUS_OFFLINE, IsDancing(*each), each->usersn);
    });
    // The sort works on the manager's own list, but the removal needs a copy, or the offline
    // friends would vanish from the manager as well.
    auto friends = all;
    std::erase_if(friends, [](auto& each) {
      return each->status == USER_STATUS_OFFLINE || each->status == USER_STATUS_INROOM;
    });
    Show(friends);
  }
  if (!std::exchange(_needRepos, false)) tableScrollView->SetProgress(before);
}

void RoomInviteWindow::OnUserListRes(const Bytes& ms) {
  SCRIPTED(RoomInviteWindow, OnUserListRes, ms);
  isKnown = true;
  _userInfos = Message::Read<CS_PacketUserlistRes>(ms)->userinfo;
  UpdateUI();
}

void RoomInviteWindow::onUserStatusGetRes(const Bytes& ms) {
  SCRIPTED(RoomInviteWindow, onUserStatusGetRes, ms);
  UpdateUI();
}

void RoomInviteWindow::OnSwitchToggle() {
  SCRIPTED(RoomInviteWindow, OnSwitchToggle);
  // Both tabs call this on a change, so it waits for the tab not shown to be on. Going from
  // players to friends, the friends toggle flips _showPlayers; the call from the players toggle
  // then finds that one off and returns.
  if (!(_showPlayers ? _toggleFriends : _togglePlayers)->Value()) return;
  _showPlayers = !_showPlayers;
  _needRepos = true;
  UpdateUI();
}

void RoomInviteWindow::OnChoosePlayer(int id, bool select) {
  SCRIPTED(RoomInviteWindow, OnChoosePlayer, id, select);
  if (!select)
    std::erase(_invitePlayers, id);
  else if (!std::ranges::count(_invitePlayers, id))
    _invitePlayers.push_back(id);
}

void RoomInviteWindow::OnSelectPlayerItem(RoomInvitePlayerItem* item) {
  SCRIPTED(RoomInviteWindow, OnSelectPlayerItem, item);
}

void RoomInviteWindow::OnClickOK(Node* go) {
  SCRIPTED(RoomInviteWindow, OnClickOK, go);
  if (!_invitePlayers.empty()) {
    // The exchange hands over the ids and empties the list in one step.
    GameNetHandler::Instance().InviteReq(std::exchange(_invitePlayers, {}));
    TopUI::Instance().ShowTip(Texts::kInvitationsAreOnTheirWay);
  }
  UIManager::CloseWindow(Name());
}

void RoomInviteWindow::OnClickCancel(Node* go) {
  SCRIPTED(RoomInviteWindow, OnClickCancel, go);
  UIManager::CloseWindow(Name());
}

// Being invited

void RoomAcceptInviteWindow::OnOpen(Args pars) {
  SCRIPTED(RoomAcceptInviteWindow, OnOpen, pars);
  using Info = std::shared_ptr<PacketRoomInfo>;
  _channelno = pars.Get<int>(0);
  // The second argument may hold another type or an empty pointer. Both end in null, and the
  // window leaves before anything reads the room.
  _roominfo = pars[1].Is<Info>() ? pars.Get<Info>(1) : nullptr;
  if (!_roominfo) return Leave();
  _tip = GetChildComponent<Label>("LabelTip");
  _on = GetChild("On");
  _off = GetChild("Off");
  _off->SetActive(false);
  OnTap("Ensure", {this, &RoomAcceptInviteWindow::OnClickOK});
  OnTap("Cancel", {this, &RoomAcceptInviteWindow::OnClickCancel});
  OnTap("Switch", {this, &RoomAcceptInviteWindow::OnClickSwitch});
  _languageid = InvitationText(*_roominfo);
  _leftTime = kTimeToAnswer;
  // The deadline is kept on the real clock, and _leftTime is worked out from it, so slow or
  // skipped frames do not lengthen the countdown.
  waitsUntil = Time::Real() + kTimeToAnswer;
  ShowTime();
  StartUpdate();
}

void RoomAcceptInviteWindow::ShowTime() {
  // The cast drops the fraction: 12.9 seconds left are shown as 12.
  _tip->SetText(Format(Helper::GetLanguage(_languageid), _roominfo->masternick, static_cast<int>(_leftTime)));
}

bool RoomAcceptInviteWindow::OnUpdate(float seconds) {
  SCRIPTED(RoomAcceptInviteWindow, OnUpdate, seconds);
  _leftTime = static_cast<float>(waitsUntil - Time::Real());
  if (_leftTime > 0)
    ShowTime();
  else
    TimerManager::Instance().AddFarmeTimer(1, {this, &RoomAcceptInviteWindow::WaitClose});
  return _leftTime <= 0;
}

// The common end for a refusal and for silence. Accepting does not pass here, since it reports
// Accepted instead of Answered.
void RoomAcceptInviteWindow::Settle() {
  NoticeMsgMgr::Ins().Answered(NoticeClassName::CS_PacketInviteRes);
  Leave();
}

void RoomAcceptInviteWindow::WaitClose(Args pars) {
  SCRIPTED(RoomAcceptInviteWindow, WaitClose, pars);
  Settle();
}

void RoomAcceptInviteWindow::OnClickOK(Node* go) {
  SCRIPTED(RoomAcceptInviteWindow, OnClickOK, go);
  // Only starts the change of channel. The room is entered in OnEnterChannelFinish, because its
  // number belongs to the inviter's channel.
  GoToChannel(_channelno);
}

void RoomAcceptInviteWindow::OnEnterChannelFinish() {
  SCRIPTED(RoomAcceptInviteWindow, OnEnterChannelFinish);
  GameNetHandler::EnterRoomReq(_roominfo->roomno, _roominfo->passwdstr, static_cast<int>(_roominfo->roomkind),
                               _roominfo->musicid);
  NoticeMsgMgr::Ins().Accepted(NoticeClassName::CS_PacketInviteRes);
  Leave();
}

void RoomAcceptInviteWindow::OnClickCancel(Node* go) {
  SCRIPTED(RoomAcceptInviteWindow, OnClickCancel, go);
  Settle();
}

void RoomAcceptInviteWindow::OnClickSwitch(Node* go) {
  SCRIPTED(RoomAcceptInviteWindow, OnClickSwitch, go);
  // Holds the setting before the tap, so the nodes and the stored value all take the opposite
  // state: from 0, On is hidden, Off appears and 1 is saved.
  const bool refused = Settings::GetInt(kRefuses) == 1;
  _on->SetActive(refused);
  _off->SetActive(!refused);
  Settings::SetInt(kRefuses, !refused);
}
