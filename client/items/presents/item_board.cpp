/*
 * Runs a sliding board that shows the player's own items or the shop's items in one row of cells.
 * LoadItems collects both lists, onTogChanged picks one by the active tab, and setItems fills the
 * row with cells made by the derived board. A tap on a cell dispatches an event, and the item
 * announced by a send box comes back through onSetItem. Bag changes redraw the row without
 * resetting the scroll position. Opening and closing work through timers, so SlideIn and
 * onBtnCloseClicked each cancel the other's pending step.
 */
#include "client/items/presents/item_board.hpp"

#include "client/core/amounts.hpp"
#include "client/items/item_box.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/world/scene/effect_target.hpp"
#include "engine/animation/tween_components.hpp"

CLASS(ItemBoardCell, ChildWindow);
FIELDS(ItemBoardCell, type, bagData, shopItem, item);
CLASS(ItemBoard, UIWindow);
FIELDS(ItemBoard, targetSn, currentItemCode, currentCostType, currentCost, bagDatas, shopItems);
METHODS(ItemBoard, TargetName);

namespace {
constexpr const char* kTabs[] = {"Mask/Board/TopButtons/Bag_Tog", "Mask/Board/TopButtons/Shop_Tog"};
constexpr const char* kTarget = "Mask/Board/Information/Target/lab_name";
constexpr int kCellGroup = 3;
constexpr float kCellStep = 136, kSlideSeconds = 0.6f, kRefillSeconds = 1;
}  // namespace

ItemBoardCell::ItemBoardCell(Node* root, Kind kind) : ChildWindow(root), kind(kind) {
  root->Need<Button>()->SetClick({this, &ItemBoardCell::onClick});
}

void ItemBoardCell::SetData(Args pars) {
  SCRIPTED(ItemBoardCell, SetData, pars);
  type = pars.Get<int>(0);
  shopItem = type == kFromShop ? pars.Get<std::shared_ptr<ShopItem>>(1) : nullptr;
  // A shop cell also looks up its item in the bag, because the owned count decides below whether
  // it shows a price, and in onClick whether it acts as a bag item.
  bagData = shopItem ? BagDataManager::Instance().GetBagItem(shopItem->ID) : pars.Get<BagData>(1);
  item = ItemDataManager::Instance().GetItem(shopItem ? shopItem->ID : bagData.ID);

  // A shop item that costs 50 and isn't owned shows "50" and an empty count. With cost 0 it shows
  // the text for free items, and with three owned it shows the owned text with 3 and no price.
  const bool isOffered = shopItem && bagData.Number < 1, hasPrice = isOffered && shopItem->Cost;
  GetChildComponent<Label>("lab_price")->SetText(hasPrice ? std::to_string(shopItem->Cost) : "");
  GetChildComponent<Label>("lab_count")
      ->SetText(hasPrice    ? ""
                : isOffered ? Helper::GetLanguage("item_free")
                : shopItem  ? Format(Helper::GetLanguage(kind.ownedText), Amounts::Short(bagData.Number))
                            : Amounts::Short(bagData.Number));
  GetChild("spr_diamond")->SetActive(hasPrice && shopItem->CostType == CostType::Diamond);
  GetChild("spr_gold")->SetActive(hasPrice && shopItem->CostType != CostType::Diamond);
  if (!item->Avatar.empty()) ItemPicture::Show(GetChildComponent<Image>("tex_icon"), item);
  Helper::SetCommomItemQuality(GetChildComponent<Sprite>("frame"), item->Quality);
}

void ItemBoardCell::onClick() {
  SCRIPTED(ItemBoardCell, onClick);
  // The count decides here, not the type: a shop item that the player already owns is passed on as
  // a bag item, so it is used up before another one is bought.
  ClientMsgDispatcher::Instance().Dispatch(
      kind.handle, kind.chosen, bagData.Number < 1 ? Args{kFromShop, shopItem} : Args{kFromBag, bagData});
}

void ItemBoard::OnInit() {
  SCRIPTED(ItemBoard, OnInit);
  for (const char* tab : kTabs) GetChildComponent<Toggle>(tab)->SetChange({this, &ItemBoard::onTogChanged});
  OnTap("Mask", {this, &ItemBoard::onBtnCloseClicked});
  OnTap("Mask/Board/Background/btn_close", {this, &ItemBoard::onBtnCloseClicked});
  Listen(MH_Interact, MA_SetItem, {this, &ItemBoard::onSetItem});
  Listen(MH_RoleInfo, MA_Refresh, {this, &ItemBoard::onRefreshRiches});
  Listen<Qm::CS_PacketUserinfoSelfRes>({this, &ItemBoard::onNewBagNotices});
}

void ItemBoard::OnClose() {
  SCRIPTED(ItemBoard, OnClose);
  // The timers are removed as well, so that no slide, delayed close or refill runs on a board that
  // is already closed.
  UIWindow::OnClose();
  for (auto step : {&ItemBoard::Slide, &ItemBoard::EndSlide, &ItemBoard::callSetItems})
    TimerManager::Instance().DelTimer({this, step});
}

// Joins the shop's lists in the order of the given classes and replaces the earlier contents.
// Nothing is drawn here, so a caller can still sort shopItems before ShowFirstList.
void ItemBoard::LoadItems(std::initializer_list<ShopClassification> classes) {
  bagDatas = OwnedItems();
  shopItems.clear();
  for (auto each : classes)
    std::ranges::copy(ShopDataManager::Instance().GetClassifications(ShopItem::kNormalShop, Gender::Boy, each,
                                                                     false, 0, 0, 0, ""),
                      std::back_inserter(shopItems));
}

// Hides the tabs: the shop's list also shows owned items.
void ItemBoard::ShowFirstList() {
  refreshRiches();
  onTogChanged();
  for (const char* tab : kTabs) GetChild(tab)->SetActive(false);
}

bool ItemBoard::IsTabOn(int tab) { return GetChildComponent<Toggle>(kTabs[tab])->Value(); }

void ItemBoard::onTogChanged() {
  SCRIPTED(ItemBoard, onTogChanged);
  // With neither tab on there is no list to choose, so the row stays as it is.
  if (!IsTabOn(kFromBag) && !IsTabOn(kFromShop)) return;
  const int open = IsTabOn(kFromBag) ? kFromBag : kFromShop;
  setItems(open, true);
  // The chosen cell is switched off because the row now holds other items. The check for a
  // ScrollView leaves a toggle of the same group outside a list alone.
  if (Toggle* chosen = Toggle::ActiveOf(kCellGroup); chosen && chosen->node->GetInParents<ScrollView>())
    chosen->SetValue(false);
  for (int tab : {kFromBag, kFromShop}) GetChild(kTabs[tab])->Need("Unactive")->SetActive(tab != open);
}

void ItemBoard::setItems(int togIndex, bool needRespos) {
  SCRIPTED(ItemBoard, setItems, togIndex, needRespos);
  const auto original = GetChild("Mask/Board/item_list/ItemInfo");
  auto make = [&](Node* cell) {
    cell->name = Format("item_{0}", itemList.size());
    // Places a new cell by the number of cells in the row: with two there, item_2 sits 272 to the
    // right of the original.
    cell->SetLocalPosition(original->LocalPosition() + Vector3(kCellStep * float(itemList.size()), 0, 0));
    return MakeCell(cell);
  };
  auto show = [&](auto& things) {
    FillRows(
        original, itemList, things,
        [&](ItemBoardCell& cell, auto& thing) { cell.SetData(CellData(togIndex, thing)); }, nullptr, make);
  };
  togIndex == kFromBag ? show(bagDatas) : show(shopItems);
  if (needRespos) GetChildComponent<ScrollView>("Mask/Board/item_list")->ResetPosition();
}

void ItemBoard::ScheduleRefill() {
  TimerManager::Instance().AddTimer(kRefillSeconds, {this, &ItemBoard::callSetItems});
}

void ItemBoard::callSetItems(Args pars) {
  SCRIPTED(ItemBoard, callSetItems, pars);
  // Rereads just the bag. The shop's list stays, but its cells look up their owned counts again in
  // SetData.
  bagDatas = OwnedItems();
  setItems(IsTabOn(kFromBag) ? kFromBag : kFromShop, false);
}

void ItemBoard::onNewBagNotices(const Bytes& ms) {
  SCRIPTED(ItemBoard, onNewBagNotices, ms);
  callSetItems({});
}

void ItemBoard::refreshRiches() {
  SCRIPTED(ItemBoard, refreshRiches);
  auto me = RoleManager::Instance().SelfData();
  // Without the player's own data the labels keep their last amounts.
  if (!me) return;
  for (auto [path, amount] : {std::pair("Mask/Board/Information/Riches/Gold/lab_gold", me->Gold),
                              std::pair("Mask/Board/Information/Riches/Diamond/lab_diamond", me->Diamond)})
    GetChildComponent<Label>(path)->SetText(Amounts::Short(amount));
}

void ItemBoard::onRefreshRiches(Args pars) {
  SCRIPTED(ItemBoard, onRefreshRiches, pars);
  refreshRiches();
}

void ItemBoard::onSetItem(Args pars) {
  SCRIPTED(ItemBoard, onSetItem, pars);
  const int code = pars.Get<int>(0);
  // An item that belongs on another kind of board is stored as kNoItem, which also clears an
  // earlier choice, so that a later choice of player can't send it from here.
  currentItemCode = Accepts(*ItemDataManager::Instance().GetItem(code)) ? code : kNoItem;
  currentCostType = pars.Get<CostType>(1, CostType::Gold);
  currentCost = pars.Get<std::int64_t>(2, 0);  // items from the bag are free
}

std::string ItemBoard::TargetName() { return GetChildComponent<Label>(kTarget)->Text(); }

void ItemBoard::SetTarget(int usersn, const std::string& nick) {
  targetSn = usersn;
  GetChildComponent<Label>(kTarget)->SetText(nick);
  // A usersn of 0 stands for no receiver and brings up the Nobody node.
  GetChild("Mask/Board/Information/Target/Nobody")->SetActive(!usersn);
}

void ItemBoard::SelectTarget(const Qm::PacketSlotUserInfo& slot) {
  SetTarget(slot.baseinfo->usersn, slot.baseinfo->nick);
  GetChildComponent<EffectTarget>("Mask/Board/Information/btn_choose")->HideEffect();
}

void ItemBoard::SlideIn() {
  EnableTaps(true);
  // A board reopened while it slides out still has EndSlide pending, which would end the new
  // opening after at most 0.6 seconds.
  TimerManager::Instance().DelTimer({this, &ItemBoard::EndSlide});
  TimerManager::Instance().AddFarmeTimer(1, {this, &ItemBoard::Slide});
}

void ItemBoard::Slide(Args) {
  auto slide = GetChildComponent<TweenPosition>("Mask/Board");
  // The end position is read when the slide starts, not when SlideIn schedules it.
  slide->to = GetChild("Mask/LocateGO")->LocalPosition();
  slide->PlayForward();
}

void ItemBoard::onBtnCloseClicked() {
  SCRIPTED(ItemBoard, onBtnCloseClicked);
  // Taps go off first, so that a second tap can't start the closing again. OnSlideOutBegin runs
  // while the receiver is still set, and OnSlideOutEnd follows once kSlideSeconds have passed.
  EnableTaps(false);
  TimerManager::Instance().DelTimer({this, &ItemBoard::Slide});
  OnSlideOutBegin();
  GetChildComponent<TweenPosition>("Mask/Board")->PlayReverse();
  TimerManager::Instance().AddTimer(kSlideSeconds, {this, &ItemBoard::EndSlide});
}
