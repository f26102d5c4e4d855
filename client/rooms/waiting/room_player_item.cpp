/*
 * Fills one row of the player list and builds the menu that a tap on it opens. SetInfo stores the
 * player's data and draws name, tags and buttons; Menu later combines the stored data with the
 * room as it is at the tap. The ride entries come from RoomMenu, and a menu with entries goes to
 * PopupMenuWindow with the finger's position. The kick button asks first and sends its request
 * only on yes.
 */
#include "client/rooms/waiting/room_player_item.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/helper.hpp"
#include "client/model/friends/friend_texts.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/rooms/waiting/room_menu.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(RoomPlayerItem, ChildWindow);
CONSTRUCTOR(RoomPlayerItem, Node*);
FIELDS(RoomPlayerItem, _bg, _MountTag, _name, _MountTip, _readyTag, _masterTag, _KickBtn, _tumblerGo,
       _slotIndex, _baseInfo, _guildInfo, _canClick);

using enum Qm::ROOMKIND;

namespace {

constexpr int kAskOnStage = 482, kWhisperLater = 2329;

constexpr auto MakeEntry = &RoomMenu::MakeEntry;
int Self() { return RoleManager::Instance().UID(); }

// The player's duty in the guild decides. Guild number 0 counts as no guild, and a duty without a
// row in the rights table may not invite.
bool MayInviteToGuild() {
  auto guild = RoleManager::Instance().SelfData()->GuildInfo;
  auto& rights = DataManager::Instance()._guildRightDatas;
  if (!guild || guild->guildid == 0) return false;
  const int duty = static_cast<int>(guild->guildduty);
  return rights->ContainsKey(duty) && rights->GetUnit(duty)->Invite;
}

}  // namespace

RoomPlayerItem::RoomPlayerItem(Node* root) : ChildWindow(root) {
  _bg = root->Get<Sprite>();
  _name = GetChildComponent<Label>("LabelName");
  _readyTag = GetChild("IsReady");
  _masterTag = GetChild("Master");
  _KickBtn = GetChild("ButtonKick");
  _tumblerGo = root->Find("tumbler");
  _MountTag = Helper::GetElement<Sprite>(root, "Mount");
  _MountTip = Helper::GetElement<Label>(root, "Mount/Label");
  _masterTag->SetActive(false);
  if (_tumblerGo) _tumblerGo->SetActive(false);
  Listener::Get(root)->onClick.Set({this, &RoomPlayerItem::OnClickItem});
  OnTap("ButtonKick", {this, &RoomPlayerItem::OnClickKick});
}

void RoomPlayerItem::SetInfo(std::shared_ptr<Qm::PacketSlotUserInfo> data, int index, bool canClick) {
  SCRIPTED(RoomPlayerItem, SetInfo, data, index, canClick);
  auto room = Room::CurrentRoom();
  if (!room || !data->baseinfo) return;
  _slotIndex = index;
  _baseInfo = data->baseinfo;
  _guildInfo = data->guildinfo;
  _canClick = canClick;
  const int usersn = _baseInfo->usersn, master = room->RoomInfo->mastersn;
  _name->SetText(_baseInfo->nick);
  _masterTag->SetActive(usersn == master);
  const bool isChallenge = room->RoomInfo->roomkind == ROOMKIND_CHALLENGE;  // the opponent must stay
  // Only the master sees the button, and not on the master's own row.
  _KickBtn->SetActive(usersn != master && Self() == master && !isChallenge);
  _readyTag->SetActive(usersn != master && data->ready);
  _bg->SetSprite(usersn == Self() ? "pic_log_0" : "pic_log_2");
  if (_tumblerGo) _tumblerGo->SetActive(std::ranges::count(room->TumblersUsnLst, usersn) > 0);
  if (_MountTag) ShowMountTag(usersn);
}

// Shows a ride that has passenger seats.
void RoomPlayerItem::ShowMountTag(int usersn) {
  // SetInfo has already made sure of a room; the role itself may be null, for which Seats gives 0.
  Role* role = Room::CurrentRoom()->GetRole(usersn);
  _MountTag->node->SetActive(RoomMenu::Seats(role) > 0);
  if (RoomMenu::Seats(role) < 1) return;
  auto ride = ItemDataManager::Instance().GetItem(role->MountID());
  // Value2 picks the colour: 2, 3 and 4 have their own, and 1 or any other value gets blue.
  _MountTag->SetSprite(ride->Value2 == 2   ? "pic_biaoqian_red"
                       : ride->Value2 == 3 ? "pic_biaoqian_lv"
                       : ride->Value2 == 4 ? "pic_biaoqian_zi"
                                           : "pic_biaoqian_blue");
  if (_MountTip) _MountTip->SetText(ride->Tip);
}

std::vector<MenuButton> RoomPlayerItem::Menu() const {
  auto room = Room::CurrentRoom();
  const int usersn = _baseInfo ? _baseInfo->usersn : 0;
  // Number 0 stands for a row not yet filled. A player who has left has no slot, and so no menu.
  if (!room || room->IDSlot(usersn) < 0) return {};
  // The entries below address another player; on the viewer's own row only rides remain, such as
  // getting off.
  if (usersn == Self()) return RoomMenu::Rides(usersn);

  const auto kind = room->RoomInfo->roomkind;
  std::vector<MenuButton> menu;
  // The master hands the room over by slot, found at the tap. In a normal room the other player
  // must also be in the sofa.
  if (room->RoomInfo->mastersn == Self() &&
      (kind == ROOMKIND_KTV || (kind == ROOMKIND_NORMAL && room->PlayerInSofa(usersn))))
    menu.push_back(
        MakeEntry("room_make_host", [=](Room& room) { room.ChangeMasterReq(room.IDSlot(usersn)); }));
  // When _canClick is false, the brief window replaces the full look, and whispering only shows a
  // tip.
  if (_canClick) {
    menu.push_back(MakeEntry(Texts::kLook, [=](Room&) { SocialSystemMgr::Ins().GoLookPlayer(usersn); }));
    menu.push_back(
        MakeEntry(Texts::kWhisper, [=](Room&) { SocialSystemMgr::Ins().PrivateChatPlayer(usersn); }));
  } else {
    menu.push_back(
        MakeEntry(Texts::kLook, [=](Room&) { Qm::UIManager::OpenWindow("PersonalBriefWindow", {usersn}); }));
    menu.push_back(MakeEntry(Texts::kWhisper, [](Room&) { TopUI::Instance().ShowTip(kWhisperLater); }));
  }
  if (!SocialSystemMgr::Ins().IsFriend(usersn))
    menu.push_back(MakeEntry(Texts::kAddFriend, [=](Room&) { SocialSystemMgr::Ins().AddFriend(usersn); }));
  for (auto& ride : RoomMenu::Rides(usersn)) menu.push_back(ride);
  // _guildInfo is from the last SetInfo; null and guild number 0 both mean that the player is free
  // to be invited.
  if (MayInviteToGuild() && (!_guildInfo || _guildInfo->guildid == 0))
    menu.push_back(
        MakeEntry(Texts::kInviteToGuild, [=](Room&) { GuildManager::Instance().inviteUserReq(usersn); }));
  // Only the anchor asks players on stage, and just those whose KTV index is below 0.
  if ((kind == ROOMKIND_ANCHOR || kind == ROOMKIND_ANCHOR_SENIOR) &&
      room->GetKtvIndex(room->IDSlot(usersn)) < 0 && room->anchorInfo && room->anchorInfo->usersn == Self())
    menu.push_back(MakeEntry(kAskOnStage, [=](Room& room) { room.AnchorInviteShow(usersn); }));
  return menu;
}

void RoomPlayerItem::OnClickItem(Node* object) {
  SCRIPTED(RoomPlayerItem, OnClickItem, object);
  Vector2 finger;
  if (!Helper::TryGetClickButtonPosition(object, finger)) return;
  if (auto menu = Menu(); !menu.empty()) Qm::UIManager::OpenWindow("PopupMenuWindow", {finger, menu});
}

// Looks up the slot only after the question, since it may have changed.
void RoomPlayerItem::OnClickKick(Node* object) {
  SCRIPTED(RoomPlayerItem, OnClickKick, object);
  // The answer holds the player's number, not the row, which may show another player by then.
  Box::Ask(_baseInfo->nick, Texts::kAskToSendOut,
           [usersn = _baseInfo->usersn](bool yes) {
             const int slot = Room::CurrentRoom() ? Room::CurrentRoom()->IDSlot(usersn) : -1;
             if (yes && slot >= 0)
               Room::OperateSlotReq(slot, static_cast<int>(Qm::OPERATION::OPERATION_KICK_USER));
           },
           {"send_out"});
}
