/*
 * Lets the player pick an item and a target in either order and sends the one to the other. A
 * chosen item comes as MA_InteractItem to setSendItem, which passes it to InteractSendWindow; a
 * chosen player comes as MA_PresentSetTarget to setTargetPlayer, which sends an item still waiting
 * in `currentItemCode`. Both handlers share `targetSn`. After a successful action the board is
 * hidden, not closed, so that MA_Show can bring it back through showWin.
 */
#include "client/items/presents/interact_window.hpp"

#include "client/items/presents/send_boxes.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/pieces/prices.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "engine/animation/tween_components.hpp"

using namespace Qm;

CLASS(InteractWindowItemInfo, ItemBoardCell);
CONSTRUCTOR(InteractWindowItemInfo, Node*);
CLASS(InteractWindow, ItemBoard);

namespace {
constexpr int kOwnedText = 2399, kGoneText = 2298;
constexpr int kShownPlayers = 2;  // source for the chooser: visible players
constexpr Vector3 kLowerRest(0, -360, 0);
}  // namespace

// The cell gets the same event pair that InteractWindow listens to for setSendItem; the two must
// stay equal.
InteractWindowItemInfo::InteractWindowItemInfo(Node* root)
    : ItemBoardCell(root, {MH_Interact, MA_InteractItem, kOwnedText}) {}

void InteractWindowItemInfo::SetData(Args pars) {
  SCRIPTED(InteractWindowItemInfo, SetData, pars);
  ItemBoardCell::SetData(pars);
  // An item without a shop entry counts as level 0, which hides the label; level 3 shows "VIP3".
  const int level = shopItem ? shopItem->NeedVipLv : 0;
  auto vip = GetChildComponent<Label>("LabelVip");
  vip->node->SetActive(level > 0);
  vip->SetText(Format("VIP{0}", level));
}

void InteractWindow::OnInit() {
  SCRIPTED(InteractWindow, OnInit);
  ItemBoard::OnInit();
  OnTap("Mask/Board/Information/btn_choose", {this, &InteractWindow::onBtnChoosePlayerClicked});
  OnTap("Mask/Board/btn_alone", {this, &InteractWindow::onBtnAloneClicked});
  Listen(MH_Interact, MA_Show, [this](Args) { showWin(); });  // the room's button shows the board again
  Listen(MH_Interact, MA_InteractItem, {this, &InteractWindow::setSendItem});
  Listen(MH_Present, MA_PresentSetTarget, {this, &InteractWindow::setTargetPlayer});
  Listen(MH_Room, MA_Audience, {this, &InteractWindow::onAudience});
  Listen<CS_PacketItemSendPresentRes>({this, &InteractWindow::onItemSendRes});
  Listen<CS_PacketRoomActionRes>({this, &InteractWindow::onInteractSendRes});
}

void InteractWindow::OnOpen(Args pars) {
  SCRIPTED(InteractWindow, OnOpen, pars);
  showWin();
  ShowFirstList();
}

void InteractWindow::showWin() {
  SCRIPTED(InteractWindow, showWin);
  LoadItems({ShopClassification::SC_Interact});
  callSetItems({});
  openedAt = Time::Real();
  // OnSlideOutEnd may have hidden the window, so it is made active before it slides in.
  Root->SetActive(true);
  SlideIn();
}

void InteractWindow::closeWin() {
  SCRIPTED(InteractWindow, closeWin);
  UIManager::CloseWindow(Name(), true);
}

// Forgets an item chosen but not sent; else a later choice of a target would send it.
void InteractWindow::OnSlideOutEnd() {
  currentItemCode = kNoItem;
  // Puts the board back at the start of its tween while the window goes out of sight, ready for
  // the next showWin.
  GetChildComponent<TweenPosition>("Mask/Board")->Rewind();
  Hide();
}

std::unique_ptr<ItemBoardCell> InteractWindow::MakeCell(Node* root) {
  return std::make_unique<InteractWindowItemInfo>(root);
}

std::vector<BagData> InteractWindow::OwnedItems() { return BagDataManager::Instance().GetInterativeItems(); }

void InteractWindow::setSendItem(Args pars) {
  SCRIPTED(InteractWindow, setSendItem, pars);
  const Args thing{pars[0], pars[1], targetSn};
  // A send window that is already open takes the new item instead of being opened again.
  if (const auto box = UIManager::GetWindow<InteractSendWindow>())
    box->setPars(thing);
  else
    UIManager::OpenWindow("InteractSendWindow", thing);
}

void InteractWindow::setTargetPlayer(Args pars) {
  SCRIPTED(InteractWindow, setTargetPlayer, pars);
  if (!Root->IsActive()) return;  // the choice is for PresentWindow
  SelectTarget(*pars.Get<std::shared_ptr<PacketSlotUserInfo>>(0));
  if (currentItemCode == kNoItem) return;
  // Only an item from the shop tab has to be paid for. If the player can't pay, the item stays
  // chosen and the next choice of a target tries again.
  if (IsTabOn(kFromShop) && !Prices::CanPay(currentCostType, currentCost, Prices::kInShops)) return;
  // The item is forgotten only when Send returns true; otherwise it waits for another target.
  if (InteractSendWindow::Send(currentItemCode, targetSn, kGoneText, static_cast<int>(currentCost)))
    currentItemCode = kNoItem;
}

void InteractWindow::onAudience(Args pars) {
  SCRIPTED(InteractWindow, onAudience, pars);
  auto watcher = pars.Get<std::shared_ptr<PacketSlotUserInfo>>(0, nullptr);
  // Clears the target when the event is about that very player; an event without a player or base
  // info is ignored.
  if (watcher && watcher->baseinfo && watcher->baseinfo->usersn == targetSn) SetTarget(0, "");
}

void InteractWindow::onBtnChoosePlayerClicked() {
  SCRIPTED(InteractWindow, onBtnChoosePlayerClicked);
  currentItemCode = kNoItem;  // drop an unfinished send: this choice only sets the target
  UIManager::OpenWindow("PresentChoosePlayerWindow", {kShownPlayers});
}

void InteractWindow::onBtnAloneClicked(Node* button) {
  SCRIPTED(InteractWindow, onBtnAloneClicked, button);
  Vector2 finger;
  // Read before OnSlideOutEnd, which hides the board together with this button.
  Helper::TryGetClickButtonPosition(button, finger);
  OnSlideOutEnd();
  OfferGestures(finger);
}

void InteractWindow::OfferGestures(Vector2 finger) { SCRIPTED(InteractWindow, OfferGestures, finger); }

void InteractWindow::onItemSendRes(const Bytes& ms) {
  SCRIPTED(InteractWindow, onItemSendRes, ms);
  // A successful send matters here only while the bag tab is on, as that list shows what the
  // player owns.
  if (Message::Read<CS_PacketItemSendPresentRes>(ms)->res == ret_error_code::ERROR_NONE && IsTabOn(kFromBag))
    ScheduleRefill();
}

void InteractWindow::onInteractSendRes(const Bytes& ms) {
  SCRIPTED(InteractWindow, onInteractSendRes, ms);
  auto answer = Message::Read<CS_PacketRoomActionRes>(ms);
  const bool isRefused = answer->res != ret_error_code::ERROR_NONE;
  // A success counts only if this player is its source, but a refusal is taken without that check.
  if (!isRefused && answer->sourcesn != RoleManager::Instance().UID()) return;  // another player's answer
  // Ends the wait for a refusal too; the board then stays open with its choice unchanged.
  awaited.End();
  if (isRefused) return;
  OnSlideOutEnd();
  GetChild("Mask/LocateGO")->SetLocalPosition(kLowerRest);
}
