/*
 * Fills the cells of the mount list, puts a mount on or off with a tap, and edits the player's two
 * refusal settings. SetData turns bag data into an item with picture, frame and badge; onClick
 * changes the player's mount at once and then calls Equip, which tells the server and the rest of
 * the client. MountWindow keeps its cells and slides out before it closes, while MountSetting
 * copies the settings into toggles and sends them back on closing. Cells and settings both work on
 * the player data from RoleManager.
 */
#include "client/world/windows/mount_window.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/helper.hpp"
#include "client/core/path_manager.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/net/client.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/animation/tween_components.hpp"
#include "engine/widgets/second_taps.hpp"

CLASS(MountWindowItemInfo, ChildWindow);
CONSTRUCTOR(MountWindowItemInfo, Node*);
FIELDS(MountWindowItemInfo, bagData, item);
CLASS(MountWindow, UIWindow);
FIELDS(MountWindow, bagDatas);
METHODS(MountWindow, AddItem);
CLASS(MountSetting, UIWindow);

namespace {

constexpr int kRide = 911, kShopMountPage = 70;

void Equip(int ride, bool inUse) {
  Client::Send<Qm::CS_PacketItemEquipReq>([&](auto& request) {
    request.itemcode = ride;
    request.inuse = inUse;
  });
  // Listeners hear of the change at once, without waiting for the server; taking a mount off sends
  // them false and 0.
  ClientMsgDispatcher::Instance().Dispatch(MH_YanHuaZuoJi, MA_YanHuaZuoJi, {inUse, inUse ? ride : 0});
}

}  // namespace

// Cells

MountWindowItemInfo::MountWindowItemInfo(Node* object) : ChildWindow(object) {
  object->Need<Button>()->onClick.Set({this, &MountWindowItemInfo::onClick});
}

void MountWindowItemInfo::SetData(Args pars) {
  SCRIPTED(MountWindowItemInfo, SetData, pars);
  bagData = pars.Get<BagData>(0);
  item = ItemDataManager::Instance().GetItem(bagData.ID);
  GetChildComponent<Label>("Sprite/lab_name")->SetText(item->Name);
  auto icon = GetChildComponent<Image>("tex_icon");
  ItemPicture::Show(icon, item);
  icon->MakePixelPerfect();
  icon->node->SetLocalScale(Vector3(0.9f));
  static const char* const frames[] = {"pic_itemse_green", "pic_itemse_blue", "pic_itemse_pink",
                                       "pic_itemse_jin"};
  // Quality 1 to 4 picks frames[0] to frames[3], so 3 gives the pink one; other values leave the
  // sprite as it was.
  if (item->Quality >= 1 && item->Quality <= 4)
    GetChildComponent<Sprite>("frame")->SetSprite(frames[item->Quality - 1]);

  // Only rides with more than one seat get the badge: a Value of 2 shows the text for two, and 4
  // shows the text for several with the number 4 in it.
  bool hasSeats = item->SubType == kRide && item->Value > 1;
  auto badge = GetChildComponent<Sprite>("HotNew");
  badge->node->SetActive(hasSeats);
  if (hasSeats) {
    badge->SetSprite("pic_biaoqian_texiao");
    GetChildComponent<Label>("HotNew/Label")
        ->SetText(item->Value == 2 ? Helper::GetLanguage(Texts::kForTwo)
                                   : Format(Helper::GetLanguage(Texts::kForSeveral), item->Value));
  }
  const auto self = RoleManager::Instance().SelfData();
  // Ticks the cell whose item is the current mount; without player data the cell is unticked.
  m_Root->Need<Toggle>()->SetValue(self && self->MountID() == item->ID);
}

void MountWindowItemInfo::onClick() {
  SCRIPTED(MountWindowItemInfo, onClick);
  SecondTaps::Ignore();  // a double tap would dismount again
  auto self = RoleManager::Instance().SelfData();
  // Tapping the current mount takes it off, as its id equals MountID and 0 is stored; tapping
  // another item replaces it.
  bool mounts = self->MountID() != item->ID;
  self->SetMountID(mounts ? item->ID : 0);
  m_Root->Need<Toggle>()->SetValue(mounts);
  auto room = Room::CurrentRoom();
  // `me` stays null when dismounting or outside a room, so the gesture is ended only for a player
  // who mounts while one runs.
  if (auto me = mounts && room ? room->GetMyPlayer() : nullptr; me && me->action != 0) {
    me->action = 0;
    Room::SendRoomTakePos(0);  // ends the gesture before riding
  }
  Equip(item->ID, mounts);
}

// The list

void MountWindow::OnInit() { SCRIPTED(MountWindow, OnInit); }
void MountWindow::OnDestroy() { SCRIPTED(MountWindow, OnDestroy); }
void MountWindow::OnOpen(Args pars) { SCRIPTED(MountWindow, OnOpen, pars); }
void MountWindow::callbackWinTwn(Args pars) { SCRIPTED(MountWindow, callbackWinTwn, pars); }
void MountWindow::callbackClose(Args pars) { SCRIPTED(MountWindow, callbackClose, pars); }

MountWindowItemInfo* MountWindow::AddItem(Node* cell) {
  // The cell lives on the heap, so the returned pointer stays valid when `cells`, which owns it,
  // grows.
  return cells.emplace_back(std::make_unique<MountWindowItemInfo>(cell)).get();
}

void MountWindow::showWin() {
  SCRIPTED(MountWindow, showWin);
  Root->SetActive(true);
  EnableTaps(true);
  TimerManager::Instance().DelTimer({this, &MountWindow::callbackClose});  // the window was closing
  TimerManager::Instance().AddFarmeTimer(1, {this, &MountWindow::callbackWinTwn}, {0});
}
void MountWindow::onBtnCloseClicked() {
  SCRIPTED(MountWindow, onBtnCloseClicked);
  EnableTaps(false);
  if (const auto slide = Root->GetInChildren<TweenPosition>()) slide->PlayReverse();
  // Taps are off and the window slides back during these 0.6 s; showWin cancels this timer if the
  // window is shown again.
  TimerManager::Instance().AddTimer(0.6f, {this, &MountWindow::callbackClose}, {0});
}
void MountWindow::closeWin() {
  SCRIPTED(MountWindow, closeWin);
  // A callback still due from showWin must not reach a closed window.
  TimerManager::Instance().DelTimer({this, &MountWindow::callbackWinTwn});
  Qm::UIManager::CloseWindow(Name(), true);
}
void MountWindow::OnBtnSettingClicked() {
  SCRIPTED(MountWindow, OnBtnSettingClicked);
  Qm::UIManager::OpenWindow("MountSetting", {});
}
void MountWindow::OnBtnGoShopClicked() {
  SCRIPTED(MountWindow, OnBtnGoShopClicked);
  Qm::UIManager::OpenWindow("ShopWindow", {2, kShopMountPage});
}

// Settings

void MountSetting::OnInit() {
  SCRIPTED(MountSetting, OnInit);
  UIWindow::OnInit();
}
void MountSetting::OnDestroy() {
  SCRIPTED(MountSetting, OnDestroy);
  UIWindow::OnDestroy();
}
void MountSetting::OnClose() {
  SCRIPTED(MountSetting, OnClose);
  UIWindow::OnClose();
}
void MountSetting::OnOpen(Args pars) {
  SCRIPTED(MountSetting, OnOpen, pars);
  UIWindow::OnOpen({});
  InitUI();
}
void MountSetting::InitUI() {
  SCRIPTED(MountSetting, InitUI);
  RefuseInvite = GetChildComponent<Toggle>("Mask/Right/RefuseInvite");
  RefuseRequire = GetChildComponent<Toggle>("Mask/Right/RefuseRequest");
  OnTap("Mask/BtnClose", {this, &MountSetting::OnCloseSysSet});
  auto self = RoleManager::Instance().SelfData();
  RefuseInvite->SetValue(self->RefuseMountInvite);
  RefuseRequire->SetValue(self->RefuseMountRequire);
}
void MountSetting::OnCloseSysSet(Node* go) {
  SCRIPTED(MountSetting, OnCloseSysSet, go);
  auto self = RoleManager::Instance().SelfData();
  self->RefuseMountInvite = RefuseInvite->Value();
  self->RefuseMountRequire = RefuseRequire->Value();
  AskedOnce::Ask<Qm::CS_PacketHideInviteSettingReq>([&](auto& request) {
    // This field is the opposite of its toggle, the next one is not: with both toggles ticked, the
    // request carries false and true.
    request.accept_invite_hide = !RefuseInvite->Value();
    request.need_invite_tohide = RefuseRequire->Value();
  });
  Qm::UIManager::CloseWindow(Name(), true);
}
