/*
 * Shows the other players of the hall or the friends who are online, in one table switched by two
 * toggles. Opening requests both lists; later pushes add, update or remove single players in
 * _userInfos. Such changes go through UpdateUI, which has Fill build the rows and then sets the
 * scroll position. The tab and position are static, so they outlive the window and a reopened one
 * returns to the same place, unless Forget has reset them. A tap on a row opens a menu and reports
 * the row back to the window.
 */
#include "client/rooms/lobby/hall_players_window.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/helper.hpp"
#include "client/core/local_texture_cache.hpp"
#include "client/model/friends/friend_texts.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/rooms/lobby/hall_window.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "client/ui/left_windows.hpp"
#include "client/ui/ui_manager.hpp"

CLASS(HallPlayerItem, PlayerCell);
FIELDS(HallPlayerItem, _onSelectItem);
CLASS(HallPlayersWindow, UIWindow);
FIELDS(HallPlayersWindow, _togglePlayers, _toggleFriends, _playerItemPfb, _userInfos, _currentPlayerItem,
       _showPlayers, _needRepos, showonline, showfriend, lastonlinepos, lastfriendpos);

using namespace Qm;

namespace {

constexpr int kGoToTheirRoom = 4012;
const std::string kBoard = "Container/BL/BG";

void Forget() {
  HallWindow::playerlistopen = HallPlayersWindow::showonline = HallPlayersWindow::showfriend = false;
  HallPlayersWindow::lastonlinepos = HallPlayersWindow::lastfriendpos = {};
}
// The static members would otherwise carry one player's tab and position over to the next account.
const AccountChangeCleanup kPlace(&Forget);

void CloseAndResetLists() {
  Forget();
  UIManager::CloseWindow("HallPlayersWindow");
}

// A guild id of 0 counts as no guild. The rights of the player's duty are looked up only after
// that test.
bool MayInviteIntoGuild() {
  auto guild = RoleManager::Instance().SelfData()->GuildInfo;
  return guild && guild->guildid &&
         DataManager::Instance()._guildRightDatas->GetUnit(static_cast<int>(guild->guildduty))->Invite;
}

// The entries differ in what they leave behind. Looking at a player closes the window but keeps
// the stored tab and position. Whispering keeps them too, but clears playerlistopen, and going to
// the player's room resets everything.
std::vector<MenuButton> MenuFor(int usersn, bool isFriend, bool hasGuild) {
  std::vector<MenuButton> menu;
  // Each button gets a copy of its action, since the menu is used after this function has
  // returned.
  auto add = [&](std::string text, auto action) { menu.push_back({text, [=](Value) { action(); }}); };
  add(Helper::GetLanguage(Texts::kLook), [=] {
    SocialSystemMgr::Ins().GoLookPlayer(usersn);
    UIManager::CloseWindow("HallPlayersWindow");
  });
  add(Helper::GetLanguage(Texts::kWhisper), [=] {
    SocialSystemMgr::Ins().PrivateChatPlayer(usersn);
    UIManager::CloseWindow("HallPlayersWindow");
    HallWindow::playerlistopen = false;
  });
  if (!isFriend)
    add(Helper::GetLanguage(Texts::kAddFriend), [=] { SocialSystemMgr::Ins().AddFriend(usersn); });
  if (!hasGuild && MayInviteIntoGuild())
    add(Helper::GetLanguage(Texts::kInviteToGuild), [=] { GuildManager::Instance().inviteUserReq(usersn); });
  add(Helper::GetLanguage(kGoToTheirRoom), [=] {
    GameNetHandler::Instance().GoToPlayerRoom({usersn});
    CloseAndResetLists();
  });
  return menu;
}

template <class Record>
TableView::ElementBase::Action Filling(std::vector<std::shared_ptr<Record>> rows) {
  // The table keeps its own copy of the row list, so a slot stays valid while _userInfos gains or
  // loses players. The records are shared, so a change made by Place reaches these rows as well.
  return [rows](TableView::ElementBase* cell) {
    static_cast<HallPlayerItem*>(cell)->SetInfo(rows.at(cell->slot));
  };
}

template <class Record>
TableView::ScrollList::Number Numbers(std::vector<std::shared_ptr<Record>> rows) {
  // Gives a slot the id of its player, which stays the same when the row moves.
  return [rows](int slot) { return rows.at(slot)->usersn; };
}

}  // namespace

void HallPlayerItem::update() {
  SCRIPTED(HallPlayerItem, update);
  PlayerCell::update();
  // Position 1 matches the order in which Fill passes its values to setData: the filling function,
  // then this callback.
  _onSelectItem = extParam.Get<OnSelectPlayerItem>(1);
}

void HallPlayerItem::SetInfo(std::shared_ptr<UserListInfo> info) {
  SCRIPTED(HallPlayerItem, SetInfo, info);
  ShowPlayer(info);
}
void HallPlayerItem::SetInfo(std::shared_ptr<FriendInfo> info) {
  SCRIPTED(HallPlayerItem, SetInfo, info);
  ShowFriend(info);
}

void HallPlayerItem::OnClickItem(Node* go) {
  SCRIPTED(HallPlayerItem, OnClickItem, go);
  // Without a tap position there is no menu, but the row is still selected below.
  if (Vector2 finger; Helper::TryGetClickButtonPosition(go, finger)) {
    const bool isFriend = _isFriend || SocialSystemMgr::Ins().IsFriend(Usersn());
    // Which record is set depends on how the row was filled, so this asks `_isFriend` and not the
    // wider `isFriend` above, which is also true for a friend met among the hall's players.
    const int guild = _isFriend ? _friendInfo->guildid : _userInfo->guildid;
    UIManager::OpenWindow("PopupMenuWindow", {finger, MenuFor(Usersn(), isFriend, guild != 0)});
  }
  if (_onSelectItem) _onSelectItem(this);
}

void HallPlayersWindow::OnInit() {
  SCRIPTED(HallPlayersWindow, OnInit);
  Listen<CS_PacketUserlistRes>({this, &HallPlayersWindow::OnUserListRes});
  Listen<CS_PacketEnterUserRes>({this, &HallPlayersWindow::UserEnterRes});
  Listen<CS_PacketLeaveUserRes>({this, &HallPlayersWindow::UserLeaveRes});
  Listen<CS_PacketChangeLocationRes>({this, &HallPlayersWindow::UserChangeLocationRes});
  // Friends need no message handler here: Fill reads them from SocialSystemMgr after each such
  // notice.
  Listen(MH_SOCIAL, MA_Refresh, [this](Args) { UpdateUI(); });
}

void HallPlayersWindow::OnDestroy() {
  SCRIPTED(HallPlayersWindow, OnDestroy);
  LocalTextureCache::Instance().CleanAllImage();
}

void HallPlayersWindow::OnOpen(Args pars) {
  SCRIPTED(HallPlayersWindow, OnOpen, pars);
  _togglePlayers = GetChildComponent<Toggle>(kBoard + "/ToggleOhers");
  _toggleFriends = GetChildComponent<Toggle>(kBoard + "/ToggleFriends");
  _playerItemPfb = GetChild(kBoard + "/Scroll View/Grid/PlayerItem");
  OnTap("Container", {this, &HallPlayersWindow::OnClickClose});
  OnTap(kBoard + "/Close", {this, &HallPlayersWindow::OnClickClose});
  // Built before the lists are requested, because UpdateUI does nothing without it.
  tableScrollView = std::make_shared<TableView::TableScrollView<HallPlayerItem>>(
      GetChild(std::string(kBoard) + "/Scroll View/Grid/PlayerItem"));
  AskWhileOpen::Now(Root, [] {
    GameNetHandler::Instance().GetUserListReq();
    SocialSystemMgr::Ins().SendFriendListReq();
  });
  // UpdateUI sets exactly one of the two flags, so both are false only if the window has not shown
  // a list since the last reset.
  restoresPosition = showonline || showfriend;
  if (restoresPosition) {
    _showPlayers = showonline;
    (showonline ? _togglePlayers : _toggleFriends)->SetValue(true);
  }
  // Set after the tab is restored, so on a first opening that does not count as a switch by the
  // player.
  for (auto& tab : {_togglePlayers, _toggleFriends})
    tab->SetChange({this, &HallPlayersWindow::OnSwitchToggle});
}

void HallPlayersWindow::Fill() {
  // Both lists are copies, so taking out the player and the offline friends leaves _userInfos and
  // the manager's list untouched.
  auto players = _userInfos;
  auto friends = SocialSystemMgr::Ins().FriendList();
  std::erase_if(players, [](auto& each) { return each->usersn == RoleManager::Instance().UID(); });
  std::erase_if(friends, [](auto& each) { return each->status == USER_STATUS::USER_STATUS_OFFLINE; });
  const auto rows = _showPlayers ? players.size() : friends.size();
  tableScrollView->KnowEntriesBy(_showPlayers ? Numbers(players) : Numbers(friends));
  tableScrollView->setData(static_cast<int>(rows), {_showPlayers ? Filling(players) : Filling(friends),
                                                    HallPlayerItem::OnSelectPlayerItem(
                                                        this, &HallPlayersWindow::OnSelectPlayerItem)});
  // Among players, the note waits until the server's list has arrived; before that, no rows does
  // not yet mean an empty hall.
  GetChild(kBoard + "/Empty")->SetActive(rows == 0 && (isKnown || !_showPlayers));
}

void HallPlayersWindow::UpdateUI() {
  SCRIPTED(HallPlayersWindow, UpdateUI);
  if (!tableScrollView) return;
  // Read before Fill, which sets the table's data anew.
  const auto before = tableScrollView->GetProgress();
  Fill();
  // The row count is tested first, so an empty table does not use up the restore: it waits for the
  // first filling with rows and then happens once. Later updates keep the current position unless
  // `_needRepos` is set.
  if (tableScrollView->totalcellnum && std::exchange(restoresPosition, false))
    tableScrollView->SetProgress(_showPlayers ? lastonlinepos : lastfriendpos);
  else if (!_needRepos)
    tableScrollView->SetProgress(before);
  // Besides serving the next opening, showonline tells OnSelectPlayerItem which of the two
  // positions to store.
  showonline = _showPlayers;
  showfriend = !_showPlayers;
}

void HallPlayersWindow::OnSwitchToggle() { SCRIPTED(HallPlayersWindow, OnSwitchToggle); }

void HallPlayersWindow::OnSelectPlayerItem(HallPlayerItem* item) {
  SCRIPTED(HallPlayersWindow, OnSelectPlayerItem, item);
  // Deselecting comes first, so a second tap on the selected row leaves it selected.
  if (_currentPlayerItem) _currentPlayerItem->SetSelect(false);
  _currentPlayerItem = item;
  item->SetSelect(true);
  (showonline ? lastonlinepos : lastfriendpos) = tableScrollView->GetProgress();
}

void HallPlayersWindow::OnClickClose(Node* go) {
  SCRIPTED(HallPlayersWindow, OnClickClose, go);
  CloseAndResetLists();
}

void HallPlayersWindow::OnUserListRes(const Bytes& ms) {
  SCRIPTED(HallPlayersWindow, OnUserListRes, ms);
  // Must precede UpdateUI, since Fill reads it to decide on the note for an empty list.
  isKnown = true;
  _userInfos = Message::Read<CS_PacketUserlistRes>(ms)->userinfo;
  UpdateUI();
}

void HallPlayersWindow::UserEnterRes(const Bytes& ms) {
  SCRIPTED(HallPlayersWindow, UserEnterRes, ms);
  auto push = Message::Read<CS_PacketEnterUserRes>(ms);
  // Whoever enters is placed in the lobby with room 0. Missing guild data becomes guild 0, which
  // the menu treats as no guild.
  if (push->baseinfo)
    Place(push->baseinfo, push->guildinfo ? push->guildinfo->guildid : 0, LOCATION::LOBBY, 0);
}

void HallPlayersWindow::Place(std::shared_ptr<PacketBaseInfo> base, int guild, LOCATION location,
                              int roomno) {
  SCRIPTED(HallPlayersWindow, Place, base, guild, location, roomno);
  // A player already listed is updated in place, so a repeated push does not add a second row.
  auto known = std::ranges::find(_userInfos, base->usersn, &UserListInfo::usersn);
  auto& player =
      known != _userInfos.end() ? **known : *_userInfos.emplace_back(std::make_shared<UserListInfo>());
  player.usersn = base->usersn;
  player.nick = base->nick;
  player.level = base->level;
  player.icon = base->icon;
  player.head_url = base->headurl;
  player.head_md5 = base->headmd5;
  player.photos = base->photos;
  player.medias = base->medias;
  player.guildid = guild;
  player.location = location;
  player.roomno = roomno;
  UpdateUI();
}

void HallPlayersWindow::UserLeaveRes(const Bytes& ms) {
  SCRIPTED(HallPlayersWindow, UserLeaveRes, ms);
  const int usersn = Message::Read<CS_PacketLeaveUserRes>(ms)->usersn;
  // The number of removed entries serves as the condition: for an unknown player it is 0 and the
  // table is left alone.
  if (std::erase_if(_userInfos, [&](auto& each) { return each->usersn == usersn; })) UpdateUI();
}

void HallPlayersWindow::UserChangeLocationRes(const Bytes& ms) {
  SCRIPTED(HallPlayersWindow, UserChangeLocationRes, ms);
}
