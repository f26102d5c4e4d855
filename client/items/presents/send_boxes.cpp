/*
 * Drives the boxes in which a chosen item is confirmed and sent, as a present or as an
 * interaction. setPars takes the item and receiver from the board, and setData shows them;
 * refreshLabels adds what depends on the count. If an interaction has no receiver yet, the box
 * opens the player chooser, announces its item to the boards and closes. Otherwise it sends the
 * request through the open InteractWindow, which keeps track of the awaited answer. Both boxes
 * listen for the server's answer themselves and close on success.
 */
#include "client/items/presents/send_boxes.hpp"

#include "client/items/presents/interact_window.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/pieces/prices.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/avatar/role.hpp"

using namespace Qm;

CLASS(SendBox, ItemBox);
FIELDS(SendBox, type, targetSn, bagData, globalCfg);
CLASS(PresentSendWindow, SendBox);
CLASS(InteractSendWindow, SendBox);

namespace {
constexpr int kNoSeatText = 2395, kGoneText = 2398, kRidesText = 8415;
constexpr int kShownPlayers = 2;  // source for the chooser: visible players
}  // namespace

void SendBox::setPars(Args pars) {
  SCRIPTED(SendBox, setPars, pars);
  if (pars.size() == 3) {
    type = pars.Get<int>(0);
    shopItem = type == kFromShop ? pars.Get<std::shared_ptr<ShopItem>>(1) : nullptr;
    // For a shop item bagData keeps its old contents, so code that needs the item must test
    // shopItem first, as setData does.
    if (!shopItem) bagData = pars.Get<BagData>(1);
    targetSn = pars.Get<int>(2);
    currentNum = 1;
  } else {
    LogError("PresentSendWindow params error");
  }
  setData();
}

void SendBox::setData() {
  SCRIPTED(SendBox, setData);
  item = ItemDataManager::Instance().GetItem(shopItem ? shopItem->ID : bagData.ID);
  GetChild(Info("Wealth"))->SetActive(shopItem && shopItem->CostType == CostType::Diamond);
  ShowItem("lab_tips");
}

void SendBox::refreshLabels() {
  SCRIPTED(SendBox, refreshLabels);
  ItemBox::refreshLabels();
  if (!shopItem) return;
  // With a price of 200 and a globalCfg of 10 the label reads "+2000". An item from the bag costs
  // nothing now, so it leaves this method above.
  SetText("Wealth/lab_wealth", Format("+{0}", Price() * globalCfg));
  // The tip holds line breaks as a backslash and an n, which become real ones here. Trim drops the
  // blank line that an empty note would leave.
  const std::string tip = Replace(item->Tip, "\\n", "\n");  // the last of its lines may be cut off
  SetText("lab_tips", std::string(Trim(Prices::UnusedPiecesNote(*shopItem, currentNum) + "\n" + tip)));
}

void SendBox::Announce() {
  SCRIPTED(SendBox, Announce);
  // An item from the bag is announced by its ID alone, and ItemBoard::onSetItem then falls back to
  // a cost of 0. The event reaches whichever boards listen, and each keeps the item only if it
  // accepts it.
  ClientMsgDispatcher::Instance().Dispatch(
      MH_Interact, MA_SetItem, shopItem ? Args{item->ID, shopItem->CostType, Price()} : Args{item->ID});
}

void PresentSendWindow::OnInit() {
  SCRIPTED(PresentSendWindow, OnInit);
  SendBox::OnInit();
  Listen<CS_PacketItemSendPresentRes>({this, &PresentSendWindow::onItemSendRes});
}

void PresentSendWindow::OnOpen(Args pars) { SCRIPTED(PresentSendWindow, OnOpen, pars); }
void PresentSendWindow::onBtnSendClicked() { SCRIPTED(PresentSendWindow, onBtnSendClicked); }

void PresentSendWindow::refreshLabels() {
  SCRIPTED(PresentSendWindow, refreshLabels);
  SendBox::refreshLabels();
  // Widened before multiplying, so that a large value times the count can't overflow an int.
  SetText("Popularity/lab_popularity", Format("+{0}", std::int64_t{item->Value} * currentNum));
}

void PresentSendWindow::onItemSendRes(const Bytes& ms) {
  SCRIPTED(PresentSendWindow, onItemSendRes, ms);
  const auto answer = Message::Read<CS_PacketItemSendPresentRes>(ms);
  if (answer->res != ret_error_code::ERROR_NONE) return LogInfo(NameOf(answer->res));
  TopUI::Instance().ShowTip(Texts::kPresentIsOnItsWay);
  // A box without a receiver closes on any successful answer, as it has nothing to compare.
  if (!targetSn || targetSn == answer->targetsn) onBtnCloseClicked();  // else an earlier present's answer
}

void InteractSendWindow::OnInit() {
  SCRIPTED(InteractSendWindow, OnInit);
  SendBox::OnInit();
  OnTap(Info("btn_send"), {this, &InteractSendWindow::onBtnSendClicked});
  Listen<CS_PacketRoomActionRes>({this, &InteractSendWindow::onInteractSendRes});
}

void InteractSendWindow::OnOpen(Args pars) {
  SCRIPTED(InteractSendWindow, OnOpen, pars);
  globalCfg = Helper::GetGlobalConfig("WEALTHEXP_EXCHANGE1");
  setPars(pars);
}

void InteractSendWindow::onBtnSendClicked() {
  SCRIPTED(InteractSendWindow, onBtnSendClicked);
  auto room = Room::CurrentRoom();
  auto me = RoleManager::Instance().SelfData();
  if (!room || !room->PlayerInSofa(me->ID)) return TopUI::Instance().ShowTip(kNoSeatText);
  if (shopItem && me->VIPLevel < shopItem->NeedVipLv) return TopUI::Instance().ShowTip(Texts::kNeedsVip);
  if (!targetSn) {
    // The box closes before a player is chosen, so Announce leaves the item and its price with the
    // board. The chooser's parameters ask for one item to be sent as soon as a player is tapped.
    UIManager::OpenWindow("PresentChoosePlayerWindow", {kShownPlayers, true, 1});
    Announce();
    return onBtnCloseClicked();
  }
  // An item from the bag skips the payment check and is sent with a price of 0.
  if (!shopItem || Prices::CanPay(shopItem->CostType, shopItem->Cost, Prices::kInShops))
    Send(item->ID, targetSn, kGoneText, shopItem ? shopItem->Cost : 0);
}

// Returns true only if the request was handed over. The caller supplies the text for a receiver
// who has left, and that refusal comes before the one for rides. The InteractWindow must be open,
// because its awaited member makes the request; without it the result is false.
bool InteractSendWindow::Send(int itemCode, int targetSn, int goneText, int price) {
  SCRIPTED_STATIC(InteractSendWindow, Send, itemCode, targetSn, goneText, price);
  auto room = Room::CurrentRoom();
  Role* me = room ? room->GetRole(RoleManager::Instance().UID()) : nullptr;
  // Being carried by a driver and carrying passengers both count as sharing a ride.
  const bool sharesARide =
      me && me->mRoleData && (me->mRoleData->mDriver || !me->mRoleData->mPassengers.empty());
  if (const int refusal = room && !room->GetRoleData(targetSn) ? goneText : sharesARide ? kRidesText : 0) {
    TopUI::Instance().ShowTip(refusal);
    return false;
  }
  const auto board = UIManager::GetWindow<InteractWindow>();
  return board && board->awaited.Ask<CS_PacketRoomActionReq>([&](auto& request) {
    request.itemcode = itemCode;
    request.targetsn = targetSn;
    request.price = price;
  });
}

void InteractSendWindow::onInteractSendRes(const Bytes& ms) {
  SCRIPTED(InteractSendWindow, onInteractSendRes, ms);
  auto answer = Message::Read<CS_PacketRoomActionRes>(ms);
  if (answer->res != ret_error_code::ERROR_NONE)
    LogInfo(NameOf(answer->res));
  else if (answer->sourcesn == RoleManager::Instance().UID())
    onBtnCloseClicked();
}

void InteractSendWindow::getAnimName(int itemCode, std::string& left, std::string& right) {
  SCRIPTED_STATIC(InteractSendWindow, getAnimName, itemCode, left, right);
  auto item = ItemDataManager::Instance().GetItem(itemCode);
  // Two clip names are expected, joined by "#": "a#b" gives left "a" and right "b". With another
  // number of parts both come back empty, so callers must be ready for that.
  auto clips = Split(item->Halo, '#');
  left = clips.size() == 2 ? std::string(clips[0]) : "";
  right = clips.size() == 2 ? std::string(clips[1]) : "";
}

float InteractSendWindow::getAnimLength(int itemCode) {
  SCRIPTED_STATIC(InteractSendWindow, getAnimLength, itemCode);
  constexpr float kValuePerSecond = 10000;
  // An interaction's Value sets its length here: 25000 gives 2.5 seconds. The cast comes before
  // the division, so the fraction is kept.
  return static_cast<float>(ItemDataManager::Instance().GetItem(itemCode)->Value) / kValuePerSecond;
}
