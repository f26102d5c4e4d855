/*
 * Runs the controls around a room: it draws the room's state and turns taps into windows, requests
 * and changes to the avatars. OnInit binds buttons and messages, OnOpen draws everything once, and
 * from then on refresh messages reach UpdateUI through UpdateRoomUI until OnClose sets _isExit.
 * UpdateUI covers name, stick, list and ride buttons. Drawing goes through Here, which needs a
 * current room, whereas callbacks that act on the room later test for it themselves.
 */
#include "client/rooms/waiting/room_window.hpp"

#include "client/core/helper.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/pay/riches.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/stick.hpp"
#include "client/world/windows/mount_window.hpp"
#include "engine/widgets/second_taps.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(RoomWindow, UIWindow);
FIELDS(RoomWindow, effWindow, leftGO, topRightGO, bottomRightGO, btnMenu, doubleredDot, presentTargetSn,
       presentTargetName, _inSofa, _needRepos, _isExit);
METHODS(RoomWindow, getPresentTargetSn, getPresentTargetName, setPresentTargetSn, setPresentTargetName);

using Qm::UIManager;

namespace {

constexpr int kRide = 8057, kAskToGetOff = 8425;
const std::string kPeople = "Container/TopRight/PlayersContainer", kList = kPeople + "/BG/Scroll View";

int Self() { return RoleManager::Instance().UID(); }

bool IsPassenger(Room& room) {
  auto me = room.GetMyPlayer();
  return me && me->driversn != 0;
}

}  // namespace

Room& RoomWindow::Here() {
  if (!Room::CurrentRoom()) throw std::logic_error("the player is in no room");
  return *Room::CurrentRoom();
}

bool RoomWindow::IsMaster() { return Here().RoomInfo->mastersn == Self(); }

// Rooms show only the hearts, to leave space for the song.
void RoomWindow::ShowMoney(bool shown) {
  // OnOpen reduces the bar and OnClose restores it; without the second call it would stay reduced
  // in other windows. If there is no bar, nothing happens.
  if (const auto bar = Riches::Instance()) shown ? bar->RevertPhysicalIcon() : bar->ShowOnlyPhysicalIcon();
}

// Setup

void RoomWindow::OnInit() {
  SCRIPTED(RoomWindow, OnInit);
  BindCornerButtons();
  leftGO = GetChild("Container/Left");
  doubleredDot = GetChild("Container/TopLeft/ButtonItems/RedDot");
  // This item is the model from which FillRows makes the list's rows, so it stays hidden itself.
  GetChild(kList + "/Grid/PlayerItem")->SetActive(false);
  OnTap("Container/TopLeft/Return", {this, &RoomWindow::OnReturn});
  OnTap("Container/TopLeft/ButtonMenu", {this, &RoomWindow::OnMenu});
  OnTap("Container/TopLeft/ButtonItems", {this, &RoomWindow::OnRoomItem});
  OnTap("Container/TopRight/ButtonPlayers", {this, &RoomWindow::OnSwitchRoleList});
  OnTap("Container/BottomRight/Grid/Invite", {this, &RoomWindow::OnInvite});
  OnTap("Container/BottomRight/Grid/Gift", {this, &RoomWindow::OnGift});
  OnTap("Container/BottomRight/Grid/Item", {this, &RoomWindow::OnItem});
  OnTap("Container/BottomRight/Grid/Interact", {this, &RoomWindow::OnInteract});
}

void RoomWindow::BindCornerButtons() {
  topRightGO = GetChild("Container/TopRight");
  bottomRightGO = GetChild("Container/BottomRight");
  btnMenu = GetChild("Container/TopLeft/ButtonMenu");
  SecondTaps::RestAfterWindows(GetChild("Container/TopLeft/Return"));
  OnTap("Container/TopLeft/BG", {this, &RoomWindow::OnRoomSet});
  OnTap("Container/TopRight/ButtonMount", {this, &RoomWindow::onBtnMountClicked});
  OnTap("Container/TopRight/ButtonFly", {this, &RoomWindow::onBtnFlyClicked});
  Listen(MH_Room, MA_Refresh, {this, &RoomWindow::UpdateRoomUI});
  Listen<Qm::CS_PacketItemSendPresentRes>({this, &RoomWindow::onItemSendRes});
  Listen<Qm::CS_PacketRoomActionRes>({this, &RoomWindow::onInteractSendRes});
  Listen<Qm::CS_PacketRedPointRes>([this](const Bytes&) { ShowTaskDot(); });
}

// Needs a current room, since UpdateUI throws without one.
void RoomWindow::OnOpen(Args pars) {
  SCRIPTED(RoomWindow, OnOpen, pars);
  ChatManager::Instance().SetCurrentChannel({ChatChannel::Room});
  TopUI& overlay = TopUI::Instance();
  overlay.Show({TopName::Chat2, TopName::MusicBox, TopName::Riches});
  overlay.HideHorseLamp();
  ShowMoney(false);
  // Called directly, since UpdateRoomUI draws nothing while _isExit is still true.
  UpdateUI();
  effWindow = UIManager::GetWindow("EffectWindow");
  ClientMsgDispatcher::Instance().Dispatch(MH_Sing, MA_SetBgSurround, {false});
  _isExit = false;
  CheckPropRedState();
  ShowTaskDot();
}

void RoomWindow::OnClose() {
  SCRIPTED(RoomWindow, OnClose);
  _isExit = true;
  TopUI::Instance().Hide({TopName::Chat2});
  ShowMoney(true);
  // A window that called only BindCornerButtons has no leftGO, and so no stick to stop here.
  if (!leftGO) return;
  // The closed stick will not report the finger's release.
  if (Role* me = GetChildComponent<Stick>("Container/Left/Controller")->mRole.get(); me && me->isMoving)
    me->EndMoving();
}

// These windows serve the room and would otherwise stay open after it.
void RoomWindow::OnDestroy() {
  SCRIPTED(RoomWindow, OnDestroy);
  for (const char* window : {"EffectWindow", "PresentWindow", "InteractWindow", "MountWindow"})
    UIManager::CloseWindow(window);
}

// Drawing the room

void RoomWindow::UpdateRoomUI(Args pars) {
  SCRIPTED(RoomWindow, UpdateRoomUI, pars);
  // A refresh can arrive after the player has left, when Here would throw.
  if (!_isExit && Room::CurrentRoom()) UpdateUI();
}

// The number is padded to three digits, so room 7 shows as 007, while longer numbers stay whole.
// The colour ends before the name.
std::string RoomWindow::NumberAndName(const Room& room) {
  const Held info = room.RoomInfo;
  return Format("[ffbf2f]{0:000}[-]\n{1}", info->roomno, info->roomname);
}

void RoomWindow::UpdateUI() {
  SCRIPTED(RoomWindow, UpdateUI);
  Room& room = Here();
  GetChildComponent<Label>("Container/TopLeft/LabelRoomName")->SetText(NumberAndName(room));
  // Decides both whether the invite button shows and whether the stick has a role to move.
  _inSofa = room.PlayerInSofa(Self());
  GetChild("Container/BottomRight/Grid/Invite")->SetActive(_inSofa);
  GetChildComponent<Grid>("Container/BottomRight/Grid")->Reposition();
  // Without a role the stick moves nobody; OnClose reads the same field to stop a walk.
  GetChildComponent<Stick>("Container/Left/Controller")->mRole = _inSofa ? room.GetRole(Self()) : nullptr;
  // A hidden list is not filled; OnSwitchRoleList does that when it shows the list.
  if (GetChild(kPeople)->IsActive()) UpdateMemberList();
  UpdateRideButtons();
}

void RoomWindow::UpdateRideButtons() {
  Room& room = Here();
  GetChild("Container/TopRight/ButtonFly")->SetActive(room.RoleHasWing(Self()));
  GetChild("Container/TopRight/ButtonFly/spr_not_fly")->SetActive(!room.IsPlayerFly(Self()));
  GetChildComponent<Label>("Container/TopRight/ButtonMount/Label_zi")
      ->SetText(IsPassenger(room) ? Helper::GetLanguage(Texts::kGetOff) : Helper::GetLanguage(kRide));
}

void RoomWindow::UpdateMemberList() {
  SCRIPTED(RoomWindow, UpdateMemberList);
  Room& room = Here();
  // Rows follow the slots, so a player's row stays the same when other slots empty. The master's
  // player_0_00 sorts ahead of the player_1 names, and two digits keep slot 2 (player_1_02) ahead
  // of slot 10.
  FillRows(GetChild(kList + "/Grid/PlayerItem"), _MemberList, room.Players,
           [&](RoomPlayerItem& cell, auto& player, int slot) {
             // An empty slot, or one that a subclass leaves out through Lists, hides its row. The
             // test comes first because an empty slot may have no player data to read.
             if (room.SlotID(slot) == 0 || !Lists(slot)) return cell.m_Root->SetActive(false);
             // The list sorts by name.
             cell.m_Root->name = player->ismaster ? "player_0_00" : Format("player_1_{0:00}", slot);
             cell.SetInfo(player, slot, true);
           });
  // Scrolls back once for each request, since reading the flag also clears it; other refreshes
  // keep the reader's place.
  if (std::exchange(_needRepos, false)) GetChildComponent<ScrollView>(kList)->ResetPosition();
}

// Rewards become due, and expire at midnight, while the window is open.
void RoomWindow::ShowTaskDot() {
  GetChild("Container/TopLeft/ButtonMenu/RedDot")->SetActive(RedDotManager::Instance().HasTaskReward());
}

// Shows a red dot if the player owns props but uses none.
void RoomWindow::CheckPropRedState() {
  SCRIPTED(RoomWindow, CheckPropRedState);
  if (!Root) return;  // called by a window that outlived the room
  bool ownsOne = false, usesOne = false;
  for (auto& prop : ItemDataManager::Instance().GetPropItems()) {
    // Props with a count of 0 do not matter, even if marked as used.
    if (BagDataManager::Instance().GetBagItem(prop->ID).Number < 1) continue;
    ownsOne = true;
    usesOne |= RoleManager::Instance().SelfData()->GetItemUsedStates(prop->ID);
  }
  // With two props owned and one in use there is no dot; with both unused there is.
  doubleredDot->SetActive(ownsOne && !usesOne);
}

// Buttons

void RoomWindow::OnReturn() {
  SCRIPTED(RoomWindow, OnReturn);
  LeaveCallBack(true);
}

void RoomWindow::LeaveCallBack(bool leave) {
  SCRIPTED(RoomWindow, LeaveCallBack, leave);
  if (leave) Room::LeaveRoomReq();
}

void RoomWindow::OnMenu() {
  SCRIPTED(RoomWindow, OnMenu);
  UIManager::OpenWindow("HallMenuWindow");
}

void RoomWindow::OnRoomItem() {
  SCRIPTED(RoomWindow, OnRoomItem);
  UIManager::OpenWindow("UsePropWindow", {MethodCallback1(this, &RoomWindow::CheckPropRedState)});
}

void RoomWindow::OnRoomSet() {
  SCRIPTED(RoomWindow, OnRoomSet);
  if (IsMaster()) UIManager::OpenWindow("ModifyRoomName");
}

void RoomWindow::OnSwitchRoleList() {
  SCRIPTED(RoomWindow, OnSwitchRoleList);
  auto people = GetChild(kPeople);
  people->SetActive(!people->IsActive());
  SecondTaps::Ignore();
  if (people->IsActive()) UpdateMemberList();
}

void RoomWindow::onBtnMountClicked() {
  SCRIPTED(RoomWindow, onBtnMountClicked);
  if (IsPassenger(Here())) {
    // The question can outlast the stay in the room, so the answer looks the room up again.
    Box::Ask(kRide, kAskToGetOff, [] {
      if (Room::CurrentRoom()) Room::CurrentRoom()->PassengerOff();
    });
  } else if (const auto rides = UIManager::GetWindow<MountWindow>(); rides && rides->IsOpen()) {
    // An open window is shown again rather than opened twice.
    rides->showWin();
  } else {
    UIManager::OpenWindow("MountWindow");
  }
}

void RoomWindow::onBtnFlyClicked() {
  SCRIPTED(RoomWindow, onBtnFlyClicked);
  SecondTaps::Ignore();
  // Read before SwitchFly changes it. The old state also decides the new mark: whoever flew now
  // walks, so the mark for not flying shows.
  const bool flew = Here().IsPlayerFly(Self());
  const auto state = flew ? Qm::FLY_STATE::STATE_WALK : Qm::FLY_STATE::STATE_FLY;
  // The avatar changes at once, and the server is told afterwards without waiting for an answer.
  Here().SwitchFly(Self(), state);
  GetChild("Container/TopRight/ButtonFly/spr_not_fly")->SetActive(flew);
  Room::SendRoomFlyState(state);
}

void RoomWindow::OnInvite() {
  SCRIPTED(RoomWindow, OnInvite);
  if (IsMaster())
    UIManager::OpenWindow("RoomInviteWindow");
  else
    TopUI::Instance().ShowTip(Texts::kOnlyHostInvites);
}

void RoomWindow::OnGift() {
  SCRIPTED(RoomWindow, OnGift);
  UIManager::OpenWindow("PresentWindow");
}

void RoomWindow::OnItem() {
  SCRIPTED(RoomWindow, OnItem);
  UIManager::OpenWindow("BagWindow");
}

void RoomWindow::OnInteract(Node* button) {
  SCRIPTED(RoomWindow, OnInteract, button);
  // An existing window, perhaps hidden, is told to show; a second one is not opened.
  if (UIManager::GetWindow("InteractWindow"))
    ClientMsgDispatcher::Instance().Dispatch(MH_Interact, MA_Show);
  else
    UIManager::OpenWindow("InteractWindow");
}

// Presents and gestures

void RoomWindow::onItemSendRes(const Bytes& stream) {
  SCRIPTED(RoomWindow, onItemSendRes, stream);
  auto present = Message::Read<Qm::CS_PacketItemSendPresentRes>(stream);
  if (present->res == Qm::ret_error_code::ERROR_SEND_PRESENT_NOTICE)
    ItemDataManager::Instance().showNormalPresentEff(present->itemcode, present->itemcnt, effWindow.get());
}

void RoomWindow::onInteractSendRes(const Bytes& stream) {
  SCRIPTED(RoomWindow, onInteractSendRes, stream);
  constexpr float kValuePerSecond = 10000;
  auto action = Message::Read<Qm::CS_PacketRoomActionRes>(stream);
  auto room = Room::CurrentRoom();
  if (!Helper::CheckServerErrorCode(action->res) || !room) return;
  room->playInteractAnim(action->itemcode, action->sourcesn, action->targetsn);
  const std::array<Ref<Role>, 2> pair{room->GetRole(action->sourcesn), room->GetRole(action->targetsn)};
  // A Value of 25000 gives 2.5 seconds, the time until both players' positions are restored.
  const float seconds =
      static_cast<float>(ItemDataManager::Instance().GetItem(action->itemcode)->Value) / kValuePerSecond;
  TimerManager::Instance().AddTimer(seconds, [pair](Args) {  // even if this window is closed
    // Either player may have left by then, or the viewer may have, so roles and room are tested
    // when the timer fires.
    for (auto& role : pair)
      if (role && Room::CurrentRoom()) Room::CurrentRoom()->RecoverRolePos(role.get());
  });
}
