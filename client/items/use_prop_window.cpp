/*
 * Lists the props a player can buy, switch on or off, or use, and keeps the buttons of each row in
 * step with the server's answers. UsePropWindow fetches the items, builds one UsePropInfo for each
 * and passes it the item code through SetData; the row chooses its buttons from bagData, shopItem
 * and isUsed. A tap sends a request or opens another window, and the row itself changes when an
 * answer arrives. The window's update also ticks the rows, which moves the countdown of a running
 * room-top prop.
 */
#include "client/items/use_prop_window.hpp"

#include "client/core/amounts.hpp"
#include "client/core/spans.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/protocol/messages/item_use.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/lists/short_list.hpp"
#include "engine/base/release_later.hpp"

using namespace Qm;

CLASS(UsePropInfo, ChildWindow);
CONSTRUCTOR(UsePropInfo, Node*);
FIELDS(UsePropInfo, ItemId, itemData, shopItem, bagData, isUsed);
METHODS(UsePropInfo, IsRoomTop);
CLASS(UsePropWindow, UIWindow);
FIELDS(UsePropWindow, props, reflashCallFun);

namespace {

constexpr int kLesserTop = static_cast<int>(ITEMCODE::ITEMCODE_ROOMTOPCODE1),
              kGreaterTop = static_cast<int>(ITEMCODE::ITEMCODE_ROOMTOPCODE2);
constexpr int kCountDownText = 8222, kReplacesText = 8226;

RoleData& Me() { return *RoleManager::Instance().SelfData(); }

// Gives the seconds left for this card, or 0 when another card is the one recorded. The player's
// record has one code and one end time, so at most one card runs at once. With an end time of
// 1000, a server time of 940 gives 60, while 1010 gives -10, which is raised to 0. The subtraction
// is done in 64 bits so that a past end time comes out negative.
std::int64_t RoomTopSecondsLeft(int card) {
  const std::int64_t left = std::int64_t{Me().mRoomTopTime} - Client::Instance().ServerTime();
  return Me().mRoomTopCode == card ? std::max<std::int64_t>(left, 0) : 0;
}

}  // namespace

UsePropInfo::UsePropInfo(Node* root) : ChildWindow(root) {
  OnTap("Buttons/btn_buy", {this, &UsePropInfo::OnBtnBuyClicked});
  OnTap("Buttons/btn_use", {this, &UsePropInfo::OnBtnUseClicked});
  // Use and cancel share one handler, because the request it sends is the opposite of isUsed.
  OnTap("Buttons/btn_cancel", {this, &UsePropInfo::OnBtnUseClicked});
  Listen<CS_PacketItemEquipRes>({this, &UsePropInfo::onItemEquipRes});
  Listen<CS_PacketItemUseRes>({this, &UsePropInfo::onItemUseRes});
  Listen<CS_PacketUpdateInfoRes>({this, &UsePropInfo::OnUpdateInfoRes});
}

// Ends the listening begun in the constructor, so later answers no longer reach this row. The
// window calls it for its rows when it closes.
void UsePropInfo::Destroy() {
  SCRIPTED(UsePropInfo, Destroy);
  StopListening();
}

void UsePropInfo::SetData(int itemId) { SCRIPTED(UsePropInfo, SetData, itemId); }
void UsePropInfo::onItemUseRes(const Bytes& ms) { SCRIPTED(UsePropInfo, onItemUseRes, ms); }
bool UsePropInfo::IsRoomTop() const { return ItemId == kLesserTop || ItemId == kGreaterTop; }

void UsePropInfo::changeStatus(bool inUse) {
  SCRIPTED(UsePropInfo, changeStatus, inUse);
  // The state also goes into the player's record, so it outlasts this row.
  isUsed = Me().RoomItemStates[ItemId] = inUse;
  changeBtnsByNum();
}

void UsePropInfo::changeBtnsByNum() {
  SCRIPTED(UsePropInfo, changeBtnsByNum);
  // A room-top prop takes its state from the time left, whatever isUsed held before.
  if (IsRoomTop()) isUsed = RoomTopSecondsLeft(ItemId) > 0;
  // A room-top prop can run with no piece left in the bag; other props run only while owned. With
  // 0 pieces and 60 seconds left, runs is true, so the buy and use buttons are both hidden and
  // "Using" shows. Once the time is over, the buy button appears if the prop is on sale. shopItem
  // is read only for a prop neither owned nor running, and must be set by then.
  const bool owns = bagData.Number >= 1, runs = isUsed && (owns || IsRoomTop());
  const bool isOffered = !owns && !runs && shopItem->Sale;
  GetChild("Count")->SetActive(owns || IsRoomTop());
  GetChild("BuyPrice")->SetActive(isOffered);
  GetChild("Buttons/btn_buy")->SetActive(isOffered);
  GetChild("Buttons/btn_use")->SetActive(owns && !runs);
  GetChild("Buttons/btn_cancel")->SetActive(runs && !IsRoomTop());
  GetChild("Using")->SetActive(runs);
  ShowDescription();
}

void UsePropInfo::ShowDescription() {
  const std::int64_t left = IsRoomTop() ? RoomTopSecondsLeft(ItemId) : 0;
  GetChildComponent<Label>("lab_desc")
      ->SetText(left ? Spans::FormatClock(Helper::GetLanguage(kCountDownText), left) : itemData->Tip);
}

void UsePropInfo::Update() {
  SCRIPTED(UsePropInfo, Update);
  // Refreshes a running room-top prop on each update. The call that finds no time left sets isUsed
  // to false, brings back the normal buttons and tip, and so ends the refreshing.
  if (IsShown() && IsRoomTop() && isUsed) changeBtnsByNum();
}

void UsePropInfo::OnBtnBuyClicked() {
  SCRIPTED(UsePropInfo, OnBtnBuyClicked);
  UIManager::OpenWindow("BuyPropWindow", {ItemId});
}

void UsePropInfo::OnBtnUseClicked() {
  SCRIPTED(UsePropInfo, OnBtnUseClicked);
  if (!IsRoomTop()) {
    Client::Send<CS_PacketItemEquipReq>([&](auto& request) {
      request.itemcode = ItemId;
      request.inuse = !isUsed;
    });
  } else if (ItemId == kGreaterTop && RoomTopSecondsLeft(kLesserTop)) {
    Box::Ask("props_title", kReplacesText, {this, &UsePropInfo::SendItemUseReq});
  } else {
    SendItemUseReq(true);
  }
}

void UsePropInfo::SendItemUseReq(bool b) {
  SCRIPTED(UsePropInfo, SendItemUseReq, b);
  if (!b) return;
  AskedOnce::Ask<CS_PacketItemUseReq>([&](auto& request) {
    request.itemcode = ItemId;
    request.itemcnt = 1;
  });
}

void UsePropInfo::onItemEquipRes(const Bytes& ms) {
  SCRIPTED(UsePropInfo, onItemEquipRes, ms);
  auto answer = Message::Read<CS_PacketItemEquipRes>(ms);
  // All rows hear the same answer, so each compares the item code before it looks at the result.
  // The new state comes from the answer, and a failed request leaves the row as it was.
  if (IsShown() && answer->itemcode == ItemId && Helper::CheckServerErrorCode(answer->res))
    changeStatus(answer->inuse);
}

void UsePropInfo::OnUpdateInfoRes(const Bytes& ms) {
  SCRIPTED(UsePropInfo, OnUpdateInfoRes, ms);
  if (IsShown()) changeBtnsByNum();
}

void UsePropWindow::OnInit() {
  SCRIPTED(UsePropWindow, OnInit);
  OnTap("Mask", {this, &UsePropWindow::onBtnCloseClicked});
  OnTap("Mask/Board/Background/btn_close", {this, &UsePropWindow::onBtnCloseClicked});
  // New data for the player makes the rows load their data again, while a role refresh rewrites
  // only the gold.
  Listen<CS_PacketUserinfoSelfRes>([this](const Bytes&) { refreshItems(); });
  Listen(MH_RoleInfo, MA_Refresh, [this](Args) { ShowGold(); });
}

void UsePropWindow::OnOpen(Args pars) {
  SCRIPTED(UsePropWindow, OnOpen, pars);
  reflashCallFun = pars.Get<VoidCallBack>(0, nullptr);
  // Rows from an earlier opening had their listening stopped in OnClose, so they are destroyed
  // here and built anew rather than used again.
  for (auto& cell : ReleaseLater(itemList)) DestroyNow(cell->m_Root.get());
  props = ItemDataManager::Instance().GetPropItems();
  setItems();
  ShowGold();
  StartUpdate();
}

void UsePropWindow::ShowGold() {
  GetChildComponent<Label>("Mask/Board/Gold/Label")->SetText(Amounts::Short(Me().Gold));
}

void UsePropWindow::OnClose() {
  SCRIPTED(UsePropWindow, OnClose);
  UIWindow::OnClose();
  if (auto closed = std::exchange(reflashCallFun, nullptr)) closed();
  for (auto& cell : itemList) cell->Destroy();
}

bool UsePropWindow::OnUpdate(float seconds) {
  SCRIPTED(UsePropWindow, OnUpdate, seconds);
  for (auto& cell : itemList) cell->Update();
  return false;
}

void UsePropWindow::setItems() {
  SCRIPTED(UsePropWindow, setItems);
  FillRows(GetChild("Mask/Board/item_list/Grid/PropInfo"), itemList, props,
           [this](UsePropInfo& row, auto&, int i) {
             row.m_Root->name = Format("item_{0}", i);
             row.m_Root->Need<Button>()->SetClick({this, &UsePropWindow::onItemClicked});
           });
  // The rows must exist before they get their data, and the scroll position is reset last.
  refreshItems();
  GetChildComponent<ScrollView>("Mask/Board/item_list")->ResetPosition();
}

void UsePropWindow::refreshItems() {
  SCRIPTED(UsePropWindow, refreshItems);
  // The bound of the shorter list keeps both indexes valid. If a message comes before the first
  // opening, both lists are empty and nothing happens.
  for (std::size_t i = 0; i < std::min(props.size(), itemList.size()); ++i)
    itemList[i]->SetData(props[i]->ID);
}

void UsePropWindow::onItemClicked() {
  SCRIPTED(UsePropWindow, onItemClicked);
  // All rows share this handler, so the tapped one is found by comparing its button with the
  // current one.
  for (auto& cell : itemList)
    if (cell->m_Root->Get<Button>() == Button::Current()) return ItemCell::ShowTip(cell->ItemId);
}

void UsePropWindow::onBtnCloseClicked() {
  SCRIPTED(UsePropWindow, onBtnCloseClicked);
  UIManager::CloseWindow(Name(), true);
}
