/*
 * Lets the player try on, wear and buy boards. A row raises a social event when it is tapped or
 * its buy button is pressed; the chooser listens, remembers the board and, for a purchase, opens
 * the buying window with its id. There the player picks an offer, and the window closes when the
 * server grants the purchase. The flag needsave, shared through Boards, tells a purchase begun
 * with OK (true) from one begun with a buy button (false). Rows redraw themselves whenever the
 * player's own user info arrives.
 */
#include "client/social/page/board_windows.hpp"

#include "client/core/spans.hpp"
#include "client/core/texts.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/base/release_later.hpp"

CLASS(PersonalBoardItemInfo, ChildWindow);
CONSTRUCTOR(PersonalBoardItemInfo, Node*);
FIELDS(PersonalBoardItemInfo, gameObject, btn, btnBuy, nameLab, labelOwn, goldcost, diamondcost, iconTex,
       frame, own, item);
CLASS(PersonalBoardSelect, UIWindow);
FIELDS(PersonalBoardSelect, itemGO, btnClose, itemView, btnOk, itemList, items, currentselectid, needsave);
CLASS(PersonalBoardBuy, UIWindow);
FIELDS(PersonalBoardBuy, itemGO, btnClose, btnCancel, spriteGold, spriteDiamond, itemView, toggleList, btnOk,
       labelPrice, itemcode, selectedshopid);

using namespace Qm;

namespace {

constexpr int kDaysAndHours = 167, kHoursAndMinutes = 168, kMinutes = 169, kChooseHowLong = 8308,
              kNotForSale = 8309;
// 1825 days are five years of 365 days. An owned board with at least that much time left is shown
// as lasting for ever and offers no renewal.
constexpr std::uint32_t kAsGoodAsForEver = 1825 * Spans::kDay;
constexpr float kRoomForRenewal = 10;

// The board id is the event's only argument; the chooser's handlers read it back as an int at
// index 0.
void Raise(MsgAction action, int board) {
  ClientMsgDispatcher::Instance().Dispatch(MH_SOCIAL, action, {board});
}

}  // namespace

PersonalBoardItemInfo::PersonalBoardItemInfo(Node* root) : ChildWindow(root), gameObject(root) {
  btn = root->Get<Button>();
  nameLab = GetChildComponent<Label>("Sprite/lab_name");
  iconTex = GetChildComponent<Image>("tex_icon");
  frame = GetChildComponent<Sprite>("frame");
  own = GetChildComponent<Sprite>("Spriteown");
  labelOwn = GetChildComponent<Label>("Spriteown/Label");
  btnBuy = GetChildComponent<Button>("btnBuy");
  goldcost = GetChildComponent<Label>("Sprite/GoldCost");
  diamondcost = GetChildComponent<Label>("Sprite/DiamondCost");
  // Hidden until refreshUI has an item by which to decide.
  btnBuy->node->SetActive(false);
  btn->onClick.Add({this, &PersonalBoardItemInfo::onClick});
  btnBuy->onClick.Add({this, &PersonalBoardItemInfo::OnBtnBuyClicked});
  // Listening starts before SetData has given the row an item, hence the null test in
  // OnUserInfoUpdate. OnClose ends it.
  Listen<CS_PacketUserinfoSelfRes>({this, &PersonalBoardItemInfo::OnUserInfoUpdate});
}

void PersonalBoardItemInfo::OnClose() {
  SCRIPTED(PersonalBoardItemInfo, OnClose);
  StopListening();
  ChildWindow::OnClose();
}

void PersonalBoardItemInfo::SetData(Args pars) {
  SCRIPTED(PersonalBoardItemInfo, SetData, pars);
  item = pars.Get<std::shared_ptr<Item>>(0);
  nameLab->SetText(item->Name);
  GetChildComponent<Label>("Name")->SetText(item->Name);
  ItemPicture::Show(iconTex.get(), item);
  // The row of the worn board selects itself and raises the same event as a tap, so that the
  // chooser starts with that board as its current choice. If nothing else is tapped, OK then finds
  // the worn board and just closes.
  if (item->ID == Boards::Worn()) {
    gameObject->Need<Toggle>()->SetValue(true);
    onClick();
  }
  refreshUI();
}

void PersonalBoardItemInfo::refreshUI() {
  SCRIPTED(PersonalBoardItemInfo, refreshUI);
  auto& bag = BagDataManager::Instance();
  // The plain board counts as owned without being in the bag, and it never runs out.
  const bool isPlain = item->ID == Boards::kPlain, isOwned = isPlain || bag.CheckHasItem(item->ID);
  // For a board, the bag entry's Number is the moment it ends, not a count. If it lies 90000
  // seconds after the server time, 90000 are left, which is one day and one hour. The result means
  // something only for an owned board, so runsOut tests isOwned first.
  const std::int64_t left = bag.GetBagItem(item->ID).Number - Client::Instance().ServerTime();
  const bool runsOut = isOwned && !isPlain && left < kAsGoodAsForEver;
  auto offer = ShopDataManager::Instance().GetItemByItemId(item->ID);
  own->node->SetActive(isOwned);
  btnBuy->node->SetActive(runsOut && offer->Sale);
  nameLab->node->SetActive(isOwned);
  // The label moves 10 to the left for every board that runs out, even if it is not on sale and
  // the buy button stays hidden.
  nameLab->node->SetLocalPosition({runsOut ? -kRoomForRenewal : 0, 0, 0});
  // This label ends up with the remaining time, while the label called Name keeps the board's
  // name. A board that has just ended may give -5, which the cast alone would turn into
  // 4294967291, so it is raised to 0 first. The upper end fits, because runsOut holds only below
  // kAsGoodAsForEver.
  nameLab->SetText(runsOut ? GetTimeText(static_cast<std::uint32_t>(std::max<std::int64_t>(left, 0)))
                           : Helper::GetLanguage(Texts::kForEver));
  // A price shows only for a board that is on sale and not owned. Whatever does not cost gold
  // counts as costing diamonds, so exactly one of the two labels is visible then, though both
  // receive the text.
  const bool isOffered = !isOwned && offer->Sale, isInGold = offer->CostType == CostType::Gold;
  goldcost->node->SetActive(isOffered && isInGold);
  diamondcost->node->SetActive(isOffered && !isInGold);
  for (auto& price : {goldcost, diamondcost}) price->SetText(std::to_string(offer->Cost));
}

std::string PersonalBoardItemInfo::GetTimeText(std::uint32_t seconds) {
  SCRIPTED_STATIC(PersonalBoardItemInfo, GetTimeText, seconds);
  return Spans::FormatInTwoUnits(seconds, kDaysAndHours, kHoursAndMinutes, kMinutes);
}

void PersonalBoardItemInfo::OnUserInfoUpdate(const Bytes& stream) {
  SCRIPTED(PersonalBoardItemInfo, OnUserInfoUpdate, stream);
  if (item) refreshUI();
}

void PersonalBoardItemInfo::onClick() {
  SCRIPTED(PersonalBoardItemInfo, onClick);
  Raise(MA_SwitchPersonalBoard, item->ID);
}

void PersonalBoardItemInfo::OnBtnBuyClicked() {
  SCRIPTED(PersonalBoardItemInfo, OnBtnBuyClicked);
  // Set before the event, because its handler opens the buying window. The handler clears the flag
  // as well, which covers the same event raised from elsewhere.
  Boards::needsave = false;
  Raise(MA_BuyPersonalBoard, item->ID);
}

// Choosing a board

void PersonalBoardSelect::OnInit() {
  SCRIPTED(PersonalBoardSelect, OnInit);
  Listen(MH_SOCIAL, MA_SwitchPersonalBoard, {this, &PersonalBoardSelect::OnSwitchPersonalBoard});
  Listen(MH_SOCIAL, MA_BuyPersonalBoard, {this, &PersonalBoardSelect::OnBuyPersonalBoard});
}

// Removes a board that was only tried on.
void PersonalBoardSelect::OnDestroy() {
  SCRIPTED(PersonalBoardSelect, OnDestroy);
  for (auto& entry : ReleaseLater(itemList)) entry->Close();
  // The chooser stops listening before the last event goes out, so its own OnSwitchPersonalBoard
  // does not receive it.
  StopListening();
  if (RoleManager::Instance().SelfData()) Raise(MA_SwitchPersonalBoard, Worn());  // none after signing out
}

void PersonalBoardSelect::OnOpen(Args pars) {
  SCRIPTED(PersonalBoardSelect, OnOpen, pars);
  const std::string board = "Mask/Container/Sprite/";
  itemGO = GetChild(board + "item_list/Grid/ItemInfo");
  itemView = GetChildComponent<Grid>(board + "item_list/Grid");
  btnClose = GetChild("Mask");
  btnOk = GetChildComponent<Button>(board + "BtnOk");
  OnTap("Mask", {this, &PersonalBoardSelect::onBtnCloseClicked});
  OnTap(board + "Close", {this, &PersonalBoardSelect::onBtnCloseClicked});
  btnOk->onClick.Add({this, &PersonalBoardSelect::OnClickOk});
  items = ItemDataManager::Instance().GetItems(static_cast<int>(BIGTYPE::BIGTYPE_ITEM),
                                               static_cast<int>(SMALLTYPE::SMALLTYPE_INTERFACE));
  // Sorting by id gives the rows the same order at each opening, whatever order the item manager
  // returns.
  std::ranges::sort(items, {}, &Item::ID);
  FillRows(itemGO.get(), itemList, items, [](PersonalBoardItemInfo& cell, auto& item) {
    cell.m_Root->name = std::to_string(item->ID);
    cell.SetData({item});
  });
}

void PersonalBoardSelect::OnSwitchPersonalBoard(Args values) {
  SCRIPTED(PersonalBoardSelect, OnSwitchPersonalBoard, values);
  currentselectid = values.Get<int>(0);
}

void PersonalBoardSelect::OnBuyPersonalBoard(Args values) {
  SCRIPTED(PersonalBoardSelect, OnBuyPersonalBoard, values);
  needsave = false;
  currentselectid = values.Get<int>(0);
  UIManager::OpenWindow("PersonalBoardBuy", {currentselectid});
}

// With nothing chosen (0) or the worn board chosen, OK just closes the window. A plain or owned
// board is put on first, and a board without any offer gives a tip before closing. Otherwise the
// buying window opens and the early return keeps the chooser open, since destroying it would send
// the event that takes the previewed board off again.
void PersonalBoardSelect::OnClickOk() {
  SCRIPTED(PersonalBoardSelect, OnClickOk);
  if (const int board = currentselectid; board != 0 && board != Worn()) {
    if (board == kPlain || BagDataManager::Instance().CheckHasItem(board)) {
      Wear(board);
    } else if (ShopDataManager::Instance().GetItemShops(board).empty()) {
      TopUI::Instance().ShowTip(kNotForSale);
    } else {
      needsave = true;
      UIManager::OpenWindow("PersonalBoardBuy", {board});
      return;
    }
  }
  UIManager::CloseWindow(Name());
}

void PersonalBoardSelect::onBtnCloseClicked(Node* go) {
  SCRIPTED(PersonalBoardSelect, onBtnCloseClicked, go);
  UIManager::CloseWindow(Name());
}

// Buying a board

void PersonalBoardBuy::OnInit() {
  SCRIPTED(PersonalBoardBuy, OnInit);
  // After a refused purchase the window stays open, so the player can choose again.
  purchase.Watch<CS_PacketItemShopBuyRes>(*this, [this](const Bytes& answer) {
    if (purchase.IsGranted(answer)) UIManager::CloseWindow(Name());
  });
}
void PersonalBoardBuy::OnDestroy() { SCRIPTED(PersonalBoardBuy, OnDestroy); }

void PersonalBoardBuy::OnOpen(Args pars) {
  SCRIPTED(PersonalBoardBuy, OnOpen, pars);
  const std::string board = "Mask/Background/";
  itemcode = pars.Get<int>(0);
  itemGO = GetChild(board + "scrollview/Grid/toggle");
  itemView = GetChildComponent<Grid>(board + "scrollview/Grid");
  btnClose = GetChild("Mask");
  btnCancel = GetChild(board + "Cancel");
  btnOk = GetChildComponent<Button>(board + "OK");
  spriteGold = GetChild(board + "spritegold");
  spriteDiamond = GetChild(board + "spritediamond");
  labelPrice = GetChildComponent<Label>(board + "LabelPrice");
  OnTap("Mask", {this, &PersonalBoardBuy::onBtnCloseClicked});
  OnTap(board + "Cancel", {this, &PersonalBoardBuy::onBtnCloseClicked});
  btnOk->onClick.Add({this, &PersonalBoardBuy::OnClickOk});
  // The price and both currency icons stay hidden until OnChangeDays has an offer to show. If the
  // board has no offers, they are never turned on.
  for (Node* part : {spriteGold.get(), spriteDiamond.get(), labelPrice->node}) part->SetActive(false);

  std::vector<Ref<Node>> choices;
  FillRows(
      itemGO.get(), choices, ShopDataManager::Instance().GetItemShops(itemcode),
      [this](Node* choice, auto& offer) {
        // The node's name carries the shop id: OnChangeDays reads it back as a number to find the
        // offer. Another name here would break both the price and the purchase.
        choice->name = std::to_string(offer->ShopID);
        choice->Need("Label")->Need<Label>()->SetText(
            offer->Times == -1 ? Helper::GetLanguage(Texts::kForEver)
                               : Format(Helper::GetLanguage(Texts::kForDays), offer->Times));
        toggleList.emplace_back(choice->Get<Toggle>())->SetChange({this, &PersonalBoardBuy::OnChangeDays});
      });
  // Waits until all toggles exist, then turns the first on and the others off. With no offers the
  // loop body does not run, so front() is not called on an empty list.
  for (auto& toggle : toggleList) toggle->SetValue(toggle == toggleList.front());
  // Called directly too, so that the price appears even if setting the toggles reports no change.
  OnChangeDays();
}

void PersonalBoardBuy::OnChangeDays() {
  SCRIPTED(PersonalBoardBuy, OnChangeDays);
  auto chosen = std::ranges::find_if(toggleList, [](auto& toggle) { return toggle->Value(); });
  // With no toggle on, the previous offer and its price stay as they are.
  if (chosen == toggleList.end()) return;
  selectedshopid = ToNumber<int>((*chosen)->node->name).value_or(0);
  auto offer = ShopDataManager::Instance().GetItem(selectedshopid);
  // Each icon has its own test, so an offer in a third currency would show its price without an
  // icon.
  spriteGold->SetActive(offer->CostType == CostType::Gold);
  spriteDiamond->SetActive(offer->CostType == CostType::Diamond);
  labelPrice->node->SetActive(true);
  labelPrice->SetText(std::to_string(offer->Cost));
}

void PersonalBoardBuy::OnClickOk() {
  SCRIPTED(PersonalBoardBuy, OnClickOk);
  // 0 means that no offer was chosen, either because there are none or because a name was not a
  // number.
  if (!selectedshopid) return TopUI::Instance().ShowTip(kChooseHowLong);
  // The quantity is 1, as the length of time is part of the chosen offer. The window does not
  // close here but in the answer handler set up by OnInit.
  purchase.Ask(*ShopDataManager::Instance().GetItem(selectedshopid), 1);
}

void PersonalBoardBuy::onBtnCloseClicked(Node* go) {
  SCRIPTED(PersonalBoardBuy, onBtnCloseClicked, go);
  UIManager::CloseWindow(Name());
}
