/*
 * Lets the player choose a present and a receiver, and sends the request to the server. A tapped
 * cell opens the send box, which works with the board's current receiver. The player chooser
 * answers with MA_PresentSetTarget, and setTargetPlayer then either just changes the receiver or
 * also sends the item stored by the base class. A sent present is tracked in the payment, in
 * sentAt and in the room's waitPresentRes; onItemSendRes clears all three when the final answer
 * comes. In a room, the receiver is handed to the room windows on closing and read back on the
 * next opening.
 */
#include "client/items/presents/present_window.hpp"

#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/answers.hpp"
#include "client/pieces/prices.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/rooms/waiting/room_window.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/base/sort.hpp"

using namespace Qm;

CLASS(PresentWindowItemInfo, ItemBoardCell);
CONSTRUCTOR(PresentWindowItemInfo, Node*);
FIELDS(PresentWindowItemInfo, sourceType);
CLASS(PresentWindow, ItemBoard);
FIELDS(PresentWindow, sourceType);

namespace {

constexpr int kInRoom = 1, kForOne = 2;
constexpr int kRoomPresent = 602, kGrandPresent = 605;
constexpr int kOwnedText = 9086, kGoneText = 9134, kSourceText = 4015;
double sentAt = 0;  // when the unanswered present was sent, or 0; survives closing

// Windows that store the last chosen receiver.
std::vector<RoomWindow*> RoomWindows() {
  // The cast leaves out names whose window isn't open or isn't a RoomWindow, so callers get no
  // null pointers.
  std::vector<RoomWindow*> found;
  for (const char* name :
       {"DanceWaitingWindow", "SocialRoomWindow", "WeddingWaitingWindow", "SingWattingWindow"})
    if (auto* window = dynamic_cast<RoomWindow*>(UIManager::GetWindow(name).get())) found.push_back(window);
  return found;
}

}  // namespace

PresentWindowItemInfo::PresentWindowItemInfo(Node* root)
    : ItemBoardCell(root, {MH_Present, MA_PresentItem, kOwnedText}) {}

void PresentWindowItemInfo::SetData(Args pars) {
  SCRIPTED(PresentWindowItemInfo, SetData, pars);
  ItemBoardCell::SetData(pars);
  sourceType = pars.Get<int>(2);
  GetChild("spr_room")->SetActive(item->SubType == kRoomPresent);
  GetChild("spr_bapin")->SetActive(item->SubType == kGrandPresent);
}

void PresentWindow::OnInit() {
  SCRIPTED(PresentWindow, OnInit);
  ItemBoard::OnInit();
  OnTap("Mask/Board/Information/btn_choose", {this, &PresentWindow::onBtnChoosePlayerClicked});
  Listen(MH_Present, MA_PresentItem, {this, &PresentWindow::setSendItem});
  Listen(MH_Present, MA_PresentSetTarget, {this, &PresentWindow::setTargetPlayer});
  payment.Watch<CS_PacketItemSendPresentRes>(*this, {this, &PresentWindow::onItemSendRes});
}

void PresentWindow::OnOpen(Args pars) {
  SCRIPTED(PresentWindow, OnOpen, pars);
  using enum ShopClassification;
  // This must be settled before ShowFirstList, because CellData passes it to the cells as they are
  // filled.
  sourceType = kForOne;
  // One RoleData, or a usersn with a nick, fixes the receiver and hides the choose button and the
  // riches. Other parameters, such as none or a single None, mean a board in a room.
  if (pars.size() == 1 && !pars[0].IsNone()) {
    auto* player = pars.Get<RoleData*>(0);
    SetTarget(player->ID, player->Name);
  } else if (pars.size() >= 2 && pars[1].Is<std::string>()) {
    SetTarget(pars.Get<int>(0), pars.Get<std::string>(1));
  } else {
    sourceType = kInRoom;
    ChooseTargetInRoom();
  }
  GetChild("Mask/Board/Information/btn_choose")->SetActive(sourceType == kInRoom);
  GetChild("Mask/Board/Information/Riches")->SetActive(sourceType == kInRoom);
  LoadItems({SC_Room_Present, SC_Other_Present, SC_Bapin_Present});
  Sort(shopItems, ShopItemSort);
  SlideIn();
  ShowFirstList();
}

// Selects the receiver: the anchor, else the singer, else the last receiver.
void PresentWindow::ChooseTargetInRoom() {
  // Later calls overwrite earlier ones, so the order runs from the weakest choice to the
  // strongest: nobody, the last receiver, the singer, the anchor.
  SetTarget(0, "");
  for (RoomWindow* window : RoomWindows())
    if (window->getPresentTargetSn() > 0)
      SetTarget(window->getPresentTargetSn(), window->getPresentTargetName());
  auto room = Room::CurrentRoom();
  if (!room) return;
  auto prefer = [&](int usersn) {
    // Someone who has left the room, or the player themselves, is passed over, and the receiver
    // found so far stays.
    if (auto player = room->GetRoleData(usersn); player && usersn != RoleManager::Instance().UID())
      SetTarget(usersn, player->nick);
  };
  if (UIManager::GetWindow("SingGameWindow") && !room->Singers.empty()) prefer(room->Singers.front());
  const auto kind = room->RoomInfo->roomkind;
  if (room->anchorInfo && (kind == ROOMKIND::ROOMKIND_ANCHOR || kind == ROOMKIND::ROOMKIND_ANCHOR_SENIOR))
    prefer(room->anchorInfo->usersn);
}

int PresentWindow::ShopItemSort(std::shared_ptr<ShopItem> left, std::shared_ptr<ShopItem> right) {
  SCRIPTED_STATIC(PresentWindow, ShopItemSort, left, right);
  // Groups the items by currency first and then by cost, so costs are compared just within one
  // currency: 20 comes before 50 if both have the same CostType.
  const auto order = std::pair(left->CostType, left->Cost) <=> std::pair(right->CostType, right->Cost);
  return order < 0 ? -1 : order > 0 ? 1 : 0;
}

std::unique_ptr<ItemBoardCell> PresentWindow::MakeCell(Node* root) {
  return std::make_unique<PresentWindowItemInfo>(root);
}

std::vector<BagData> PresentWindow::OwnedItems() {
  auto owned = BagDataManager::Instance().GetRoomPresentItems();
  std::ranges::copy(BagDataManager::Instance().GetOtherPresentItems(), std::back_inserter(owned));
  // Sorting by ID merges the two lists into one order that doesn't depend on which list an item
  // came from.
  std::ranges::sort(owned, {}, &BagData::ID);
  return owned;
}

void PresentWindow::setSendItem(Args pars) {
  SCRIPTED(PresentWindow, setSendItem, pars);
  UIManager::OpenWindow("PresentSendWindow", {pars[0], pars[1], targetSn});
}

void PresentWindow::onBtnChoosePlayerClicked() {
  SCRIPTED(PresentWindow, onBtnChoosePlayerClicked);
  UIManager::OpenWindow("PresentChoosePlayerWindow", {kInRoom});
}

void PresentWindow::setTargetPlayer(Args pars) {
  SCRIPTED(PresentWindow, setTargetPlayer, pars);
  auto room = Room::CurrentRoom();
  // The room's flag counts too: once it is cleared, the present is taken as answered even if
  // sentAt is still set. Without a room, sentAt alone decides.
  const bool isAnswered = !sentAt || (room && !room->waitPresentRes);
  // While an answer may still come, even a plain change of receiver is refused. As sentAt outlives
  // the window, reopening the board doesn't lift this.
  if (payment.IsOnItsWay() || (!isAnswered && Answers::MayStillCome(sentAt)))
    return TopUI::Instance().ShowTip(Helper::GetLanguage("box_late"));
  SelectTarget(*pars.Get<std::shared_ptr<PacketSlotUserInfo>>(0));
  // A plain choice ends here with the new receiver shown, and so does a choice without an item
  // stored by onSetItem.
  if (!pars.Get<bool>(1) || currentItemCode == kNoItem) return;
  if (IsTabOn(kFromShop) && !Prices::CanPay(currentCostType, currentCost, Prices::kInBoxes)) return;
  if (room && !room->GetRoleData(targetSn)) return TopUI::Instance().ShowTip(kGoneText);
  Send(pars.Get<int>(2));
}

void PresentWindow::Send(int count) {
  const bool isSent = payment.Ask<CS_PacketItemSendPresentReq>([&](auto& request) {
    request.itemcode = currentItemCode;
    request.itemcnt = count;
    request.targetsn = targetSn;
    // The cost is kept in 64 bits but the request holds an int, so it is capped: 3000000000 is
    // sent as 2147483647 instead of wrapping round.
    request.price = static_cast<int>(std::min<std::int64_t>(currentCost, INT32_MAX));
  });
  // The wait is marked only after a request has gone out; otherwise a refused one would block the
  // next choice of receiver.
  if (!isSent) return;
  if (auto room = Room::CurrentRoom()) room->waitPresentRes = true;
  sentAt = Time::Real();
}

void PresentWindow::onItemSendRes(const Bytes& ms) {
  SCRIPTED(PresentWindow, onItemSendRes, ms);
  auto answer = Message::Read<CS_PacketItemSendPresentRes>(ms);
  // A notice isn't the final answer, so the payment and both marks of waiting stay as they are.
  if (answer->res == ret_error_code::ERROR_SEND_PRESENT_NOTICE) return;
  // The waiting ends before the result is checked, so that a failed present doesn't block the next
  // one.
  const bool isOwn = payment.End();
  sentAt = 0;
  if (auto room = Room::CurrentRoom()) room->waitPresentRes = false;
  if (!Helper::CheckServerErrorCode(answer->res)) return;
  if (IsTabOn(kFromShop)) ScheduleRefill();
  if (isOwn && !answer->itemcode) {  // simulated: show the tip here
    TopUI::Instance().ShowTip(Texts::kPresentIsOnItsWay);
    return (void)UIManager::CloseWindow("PresentSendWindow", true);
  }
  AliCollection::useItems(Helper::GetLanguage(kSourceText), answer->itemcode, answer->itemcnt);
}

void PresentWindow::OnSlideOutBegin() {
  // Only a real receiver chosen in a room is remembered; a board opened for one player leaves the
  // room windows' choice alone.
  if (targetSn <= 0 || sourceType != kInRoom) return;
  for (RoomWindow* window : RoomWindows()) {
    window->setPresentTargetSn(targetSn);
    window->setPresentTargetName(TargetName());
  }
}

void PresentWindow::OnSlideOutEnd() { UIManager::CloseWindow(Name(), true); }
