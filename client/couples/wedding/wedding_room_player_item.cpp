/*
 * Shows one player of a wedding room and offers what the viewer may do with that player. SetInfo
 * binds the row to a player and can do so again for another one. A tap builds the menu afresh from
 * the seats and parts of that moment, and its entries act on the bound `_usersn`. Parts are not
 * changed here: RequestRole asks the server, and WeddingWaitingWindow refreshes the rows on the
 * reply. `_slotIndex` serves the kick request, which goes by slot and not by player.
 */
#include "client/couples/wedding/wedding_room_player_item.hpp"

#include "client/core/helper.hpp"
#include "client/couples/wedding/wedding_waiting_window.hpp"
#include "client/model/friends/friend_texts.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/boxes/popups.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(WeddingRoomPlayerItem, ChildWindow);
CONSTRUCTOR(WeddingRoomPlayerItem, Node*);
FIELDS(WeddingRoomPlayerItem, _name, _redPackets, _icon, _KickBtn, _slotuserinfo, _slotIndex, _usersn,
       _popid);
MAY_BE_NONE(WeddingRoomPlayerItem, GetUserInfoByStaff, 0);

using namespace Qm;
using enum WEDDING_STAFF;

namespace {

constexpr int kCouple = 2;  // the couple has the first slots
constexpr const char* kMenu = "PopupMenuWindow";

int Self() { return RoleManager::Instance().UID(); }
// False when there is no current room, so the entries and the button meant for seated viewers
// vanish with it.
bool IsSeated(int usersn) { return Room::CurrentRoom() && Room::CurrentRoom()->PlayerInSofa(usersn); }

// Whatever is neither speaker nor best man falls through to the bridesmaid's icon, STAFF_NONE
// included, so callers must rule that out first.
const char* IconOf(WEDDING_STAFF staff) {
  return staff == STAFF_MC                                   ? "pic_jiehun_siyi"
         : staff == STAFF_BESTMAN || staff == STAFF_BESTMAN2 ? "pic_jiehun_banlang"
                                                             : "pic_jiehun_banniang";
}

}  // namespace

WeddingRoomPlayerItem::WeddingRoomPlayerItem(Node* root) : ChildWindow(root) {
  _name = GetChildComponent<Label>("LabelName");
  _redPackets = GetChild("ButtonRedPackets");
  _icon = GetChildComponent<Sprite>("SpriteIcon");
  _KickBtn = GetChild("ButtonKick");
  Listener::Get(root)->onClick.Set({this, &WeddingRoomPlayerItem::OnClickItem});
  OnTap("ButtonKick", {this, &WeddingRoomPlayerItem::OnClickKick});
  OnTap("ButtonRedPackets", {this, &WeddingRoomPlayerItem::OnRedPacketsKick});
  _redPackets->SetActive(false);
}

// Delegates to a static search of the current room, so the row needs no pointer to the window that
// shows it.
WeddingRoomPlayerItem::Slot WeddingRoomPlayerItem::GetUserInfoByStaff(WEDDING_STAFF staff) {
  SCRIPTED(WeddingRoomPlayerItem, GetUserInfoByStaff, staff);
  return WeddingWaitingWindow::FindStaffMember(staff);
}

void WeddingRoomPlayerItem::SetInfo(Slot info, int index) {
  SCRIPTED(WeddingRoomPlayerItem, SetInfo, info, index);
  const int usersn = info->baseinfo->usersn;
  // An open menu belongs to the player shown before, and its entries would act on the new
  // `_usersn`. The comparison has to come before that field is overwritten.
  if (usersn != _usersn) CloseMenu();
  _slotuserinfo = info;
  _slotIndex = index;
  _usersn = usersn;
  _name->SetText(info->baseinfo->nick);
  const bool isCouple = index < kCouple, helps = info->staff != STAFF_NONE;
  _icon->node->SetActive(isCouple || helps);
  // The couple's icon wins over a part: slots 0 and 1 get it whatever their staff value is.
  if (isCouple || helps) _icon->SetSprite(isCouple ? "pic_jiehun_xinren" : IconOf(info->staff));
  // Three conditions must hold: the slot is 2 or higher, the player has no part, and the viewer is
  // seated. A helper therefore has to lose the part before the button appears.
  _KickBtn->SetActive(!isCouple && !helps && IsSeated(Self()));
}

// The popup window is shared, so it is closed only if its current id is the one this row stored.
// Otherwise the menu of another row would disappear.
void WeddingRoomPlayerItem::CloseMenu() {
  if (_popid == 0 || _popid != PopupMenuWindow::getslotid()) return;
  UIManager::CloseWindow(kMenu);
  _popid = 0;
}

void WeddingRoomPlayerItem::OnClose() {
  SCRIPTED(WeddingRoomPlayerItem, OnClose);
  ChildWindow::OnClose();
  // The menu must not outlive the row its entries call.
  CloseMenu();
}

// The menu of a player's row

// Adds the entry that takes back this player's part, or gives one of `parts` if any is free.
void WeddingRoomPlayerItem::AddPart(std::vector<MenuButton>& menu, std::vector<WEDDING_STAFF> parts, int give,
                                    void (WeddingRoomPlayerItem::*giver)(Value)) {
  // The text for taking a part back follows the one for giving it: 2458 gives the speaker's part
  // and 2459 takes it back.
  const int takeBack = give + 1;
  // A holder gets only the entry to take back. If others hold all of `parts`, for example both
  // best men, nothing is added.
  if (std::ranges::count(parts, _slotuserinfo->staff))
    menu.push_back({Helper::GetLanguage(takeBack), {this, &WeddingRoomPlayerItem::OnSetNormal}});
  else if (std::ranges::any_of(parts, [this](auto part) { return !GetUserInfoByStaff(part); }))
    menu.push_back({Helper::GetLanguage(give), {this, giver}});
}

std::vector<MenuButton> WeddingRoomPlayerItem::Menu() {
  constexpr int kSpeaker = 2458, kBestMan = 2460, kBridesmaid = 2462, kLook = 4009;
  std::vector<MenuButton> menu;
  const bool amSeated = IsSeated(Self()), isMe = _usersn == Self();
  // Parts are given by a seated viewer to a player who is not seated, so the couple can't get one.
  if (amSeated && !IsSeated(_usersn)) {
    AddPart(menu, {STAFF_MC}, kSpeaker, &WeddingRoomPlayerItem::OnSetPastor);
    AddPart(menu, {STAFF_BESTMAN, STAFF_BESTMAN2}, kBestMan, &WeddingRoomPlayerItem::OnSetBestMan);
    AddPart(menu, {STAFF_BRIDESMAID, STAFF_BRIDESMAID2}, kBridesmaid, &WeddingRoomPlayerItem::OnSetBestGirl);
  }
  // For one's own row the condition above can't hold, so the menu is empty here and OnClickItem
  // opens nothing.
  if (isMe) return menu;
  menu.push_back({Helper::GetLanguage(kLook), {this, &WeddingRoomPlayerItem::OnLook}});
  // Seated viewers stop here; the entries for friends and whispers are for the others.
  if (amSeated) return menu;
  auto& people = SocialSystemMgr::Ins();
  if (!people.IsFriend(_usersn) && !people.IsBlack(_usersn))
    menu.push_back({Helper::GetLanguage(Texts::kAddFriend), {this, &WeddingRoomPlayerItem::AddFriend}});
  menu.push_back({Helper::GetLanguage(Texts::kWhisper), {this, &WeddingRoomPlayerItem::ToChat}});
  return menu;
}

void WeddingRoomPlayerItem::OnClickItem(Node* object) {
  SCRIPTED(WeddingRoomPlayerItem, OnClickItem, object);
  Vector2 finger;
  if (!Helper::TryGetClickButtonPosition(object, finger)) return;
  auto menu = Menu();
  if (menu.empty()) return;
  UIManager::OpenWindow(kMenu, {finger, menu});
  // Read after opening, so that it is the id of this menu, which CloseMenu compares later.
  _popid = PopupMenuWindow::getslotid();
}

void WeddingRoomPlayerItem::RequestRole(WEDDING_STAFF staff) {
  Client::Send<CS_PacketRoomWeddingStaffReq>([&](auto& request) {
    request.usersn = _usersn;
    request.staff = staff;
  });
}

void WeddingRoomPlayerItem::OnSetPastor(Value param) {
  SCRIPTED(WeddingRoomPlayerItem, OnSetPastor, param);
  RequestRole(STAFF_MC);
}
void WeddingRoomPlayerItem::OnSetNormal(Value param) {
  SCRIPTED(WeddingRoomPlayerItem, OnSetNormal, param);
  RequestRole(STAFF_NONE);
}
void WeddingRoomPlayerItem::OnSetBestMan(Value param) {
  SCRIPTED(WeddingRoomPlayerItem, OnSetBestMan, param);
  // Fills the first place before the second. If STAFF_BESTMAN is held the request is for
  // STAFF_BESTMAN2, and if only the second is held it is for the first.
  RequestRole(GetUserInfoByStaff(STAFF_BESTMAN) ? STAFF_BESTMAN2 : STAFF_BESTMAN);
}
void WeddingRoomPlayerItem::OnSetBestGirl(Value param) {
  SCRIPTED(WeddingRoomPlayerItem, OnSetBestGirl, param);
  // Chooses between the two bridesmaids in the same way.
  RequestRole(GetUserInfoByStaff(STAFF_BRIDESMAID) ? STAFF_BRIDESMAID2 : STAFF_BRIDESMAID);
}
void WeddingRoomPlayerItem::OnLook(Value param) {
  SCRIPTED(WeddingRoomPlayerItem, OnLook, param);
  SocialSystemMgr::Ins().GoLookPlayer(_usersn);
}
void WeddingRoomPlayerItem::AddFriend(Value param) {
  SCRIPTED(WeddingRoomPlayerItem, AddFriend, param);
  SocialSystemMgr::Ins().AddFriend(_usersn);
}
void WeddingRoomPlayerItem::ToChat(Value param) {
  SCRIPTED(WeddingRoomPlayerItem, ToChat, param);
  SocialSystemMgr::Ins().PrivateChatPlayer(_usersn);
}

// Buttons

void WeddingRoomPlayerItem::OnClickKick(Node* object) {
  SCRIPTED(WeddingRoomPlayerItem, OnClickKick, object);
  // The question can stay open while the room changes. The player is therefore remembered by
  // number and the slot looked up after the answer; if the player, the room or the row is gone,
  // nothing is sent.
  Box::Ask(_name->Text(), Texts::kAskToSendOut,
           [row = Ref<WeddingRoomPlayerItem>(this), asked = _usersn](bool yes) {
             const int slot = Room::CurrentRoom() ? Room::CurrentRoom()->IDSlot(asked) : -1;
             if (!yes || !row || slot < 0) return;
             row->_slotIndex = slot;  // the row may show another player
             row->OnKickCallBack(yes);
           },
           {"send_out"});
}

void WeddingRoomPlayerItem::OnKickCallBack(bool yes) {
  SCRIPTED(WeddingRoomPlayerItem, OnKickCallBack, yes);
  if (yes) Room::OperateSlotReq(_slotIndex, static_cast<int>(OPERATION::OPERATION_KICK_USER));
}

void WeddingRoomPlayerItem::OnRedPacketsKick(Node* object) {
  SCRIPTED(WeddingRoomPlayerItem, OnRedPacketsKick, object);
  UIManager::OpenWindow("SendRedPackets", {_usersn});
}
