/*
 * Runs the two sliding boards for feeding the couple's baby and playing with it, and the yes/no
 * window about taking a baby out. OnOpen builds one row per listed item and then calls showWin,
 * which notes the chosen baby, refreshes the rows and the balance and starts the slide; showWin
 * can run again without rebuilding the rows. A tap on a row checks the state of the house, sends a
 * request and waits until the answer for this player arrives. Closing slides the board out and
 * lets a timer hide it, so each slide first cancels the timers of the opposite one.
 */
#include "client/babies/care_windows.hpp"

#include "client/core/amounts.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/avatar/baby.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/camera_control.hpp"
#include "engine/animation/tween_components.hpp"
#include "engine/base/release_later.hpp"
#include "engine/widgets/second_taps.hpp"

CLASS(BabyThingInfo, ChildWindow);
FIELDS(BabyThingInfo, item);
CLASS(BabyFeedItemInfo, BabyThingInfo);
CONSTRUCTOR(BabyFeedItemInfo, Node*);
CLASS(BabyPlayItemInfo, BabyThingInfo);
CONSTRUCTOR(BabyPlayItemInfo, Node*);
CLASS(BabyCareWindow, UIWindow);
FIELDS(BabyCareWindow, items, m_babyid);
CLASS(BabyFeedWindow, BabyCareWindow);
FIELDS(BabyFeedWindow, isShow);
CLASS(BabyPlayWindow, BabyCareWindow);
CLASS(BabyOutConfirmWindow, UIWindow);

using namespace Qm;

namespace {

// Ids of texts for ShowTip. None may be 0, because RefusalText returns 0 for "no objection".
enum Language {
  kNoBaby = 8275,
  kBabyIsBusy = 8276,
  kCannotNow = 8289,
  kNeedsPartner = 8290,
  kPartnerCannotNow = 8291,
  kStandUp = 8432,
  kPartnerSits = 8433
};
// The hide timer waits this long after the slide starts, so a value shorter than the board's tween
// would cut the movement off.
constexpr float kFeedSlide = 1, kPlaySlide = 0.6f;  // seconds to slide out
constexpr const char *kBoard = "Mask/Board", *kGrid = "Mask/Board/item_list/Grid";

ItemDataManager::Items ItemsOfKind(SMALLTYPE kind) {
  return ItemDataManager::Instance().GetItems(static_cast<int>(BIGTYPE::BIGTYPE_ITEM),
                                              static_cast<int>(kind));
}

}  // namespace

BabyThingInfo::BabyThingInfo(Node* row) : ChildWindow(row) {
  row->Need<Button>()->SetClick({this, &BabyThingInfo::OnTipsClicked});
  OnTap("btn_use", {this, &BabyThingInfo::OnUseClicked});
  OnTap("btn_buy", {this, &BabyThingInfo::OnBuyClicked});
}

// Fills in what stays the same for an item. The parts that depend on bag and shop are left to
// UpdateData, which can then run alone whenever those change.
void BabyThingInfo::SetData(Args pars) {
  SCRIPTED(BabyThingInfo, SetData, pars);
  item = pars.Get<std::shared_ptr<Item>>(0);
  GetChildComponent<Label>("name/lab_name")->SetText(item->Name);
  ItemPicture::Show(GetChildComponent<Image>("tex_icon"), item);
  Helper::SetCommomItemQuality(GetChildComponent<Sprite>("frame"), item->Quality);
  UpdateData();
}

// An owned item shows its count and the use button, even if it is also on sale. An item that is
// not owned shows price and buy button only while on sale; otherwise all four nodes are hidden.
void BabyThingInfo::UpdateData() {
  SCRIPTED(BabyThingInfo, UpdateData);
  auto& bag = BagDataManager::Instance();
  const bool isOwned = bag.IsContainsThisItemById(item->ID);
  auto entry = ShopDataManager::Instance().GetItemByItemId(item->ID);
  const bool isOnSale = !isOwned && entry->Sale;
  GetChild("count")->SetActive(isOwned);
  GetChild("btn_use")->SetActive(isOwned);
  GetChild("price")->SetActive(isOnSale);
  GetChild("btn_buy")->SetActive(isOnSale);
  GetChildComponent<Label>("count/lab_count")->SetText(Format("X{0}", bag.GetBagItem(item->ID).Number));
  GetChildComponent<Label>("price/lab_price")->SetText(std::to_string(entry->Cost));
  // Exactly one currency icon is active: every cost type other than Diamond shows the gold one.
  GetChild("price/Sprite_diamond")->SetActive(entry->CostType == CostType::Diamond);
  GetChild("price/Sprite_gold")->SetActive(entry->CostType != CostType::Diamond);
  // The grid sorts by name: owned items come first.
  m_Root->name = Format("{0}_{1}", isOwned ? "a" : "b", item->ID);
}

void BabyThingInfo::OnBuyClicked() {
  SCRIPTED(BabyThingInfo, OnBuyClicked);
  UIManager::OpenWindow("ItemBuyWindow", {ShopDataManager::Instance().GetItemByItemId(item->ID)});
}

void BabyThingInfo::OnTipsClicked() {
  SCRIPTED(BabyThingInfo, OnTipsClicked);
  UIManager::OpenWindow("ItemTip", {false, item, Value()});
}

// No house and no chosen baby give the same text. A true result also means that CurrentHouse is
// set, and the callers rely on that when they read it without a check of their own.
bool BabyThingInfo::IsBabyIdle() {
  auto house = CoupleHouse::CurrentHouse;
  Baby* baby = house ? house->CurrentBaby() : nullptr;
  if (baby && !baby->m_isPlaying) return true;
  TopUI::Instance().ShowTip(baby ? kBabyIsBusy : kNoBaby);
  return false;
}

// Asks for one piece of the item for the chosen baby. Call it only after IsBabyIdle returned true,
// since it reads CurrentHouse directly. The wait lasts until HandleUseAnswer ends it.
template <class Request>
void BabyThingInfo::Use() {
  SecondTaps::Ignore();  // a quick second tap would use another item
  use.Ask<Request>([&](auto& request) {
    request.babyid = CoupleHouse::CurrentHouse->m_CurrentBabyId;
    request.itemcode = item->ID;
    request.itemcnt = 1;
  });
}

// Only the user is compared, not the item, so this player's answer ends the wait in every row that
// listens for the message, not just in the tapped one.
template <class Answer>
void BabyThingInfo::HandleUseAnswer(const Bytes& ms) {  // ignores the partner's use
  if (Message::Read<Answer>(ms)->usersn == RoleManager::Instance().UID()) use.End();
}

BabyFeedItemInfo::BabyFeedItemInfo(Node* row) : BabyThingInfo(row) {
  // Food and toy rows wait for different messages, so each subclass subscribes by itself and
  // shares only the handling.
  Listen<CS_PacketBabyFeedRes>([this](const Bytes& ms) { HandleUseAnswer<CS_PacketBabyFeedRes>(ms); });
}

void BabyFeedItemInfo::OnUseClicked() {
  SCRIPTED(BabyFeedItemInfo, OnUseClicked);
  if (IsBabyIdle()) Use<CS_PacketBabyFeedReq>();
}

BabyPlayItemInfo::BabyPlayItemInfo(Node* row) : BabyThingInfo(row) {
  Listen<CS_PacketBabyPlayRes>([this](const Bytes& ms) { HandleUseAnswer<CS_PacketBabyPlayRes>(ms); });
}

// Checks the player first, then the partner, and the first hit wins. For an ordinary toy the
// partner is not looked at, so it can be used alone; for a SMALLTYPE_BABYTOY2 item with the
// partner's role not in the house the result is 8290.
int BabyPlayItemInfo::RefusalText(CoupleHouse& house) {
  // A user without slot info counts as standing.
  auto sits = [&](int usersn) {
    auto slot = house.GetSlotInfo(usersn);
    return slot && slot->pos != SOCIAL_ROOM_POS::POS_NONE;
  };
  const int me = RoleManager::Instance().UID(), partner = LoversTreeMgr::Ins().couplesn();
  if (Role* own = house.GetRole(me); own && own->frozen()) return kCannotNow;
  if (sits(me)) return kStandUp;
  if (item->SubType != static_cast<int>(SMALLTYPE::SMALLTYPE_BABYTOY2)) return 0;
  Role* other = house.GetRole(partner);
  // The test for a missing partner must stay first, as the next one reads the role.
  return !other ? kNeedsPartner : other->frozen() ? kPartnerCannotNow : sits(partner) ? kPartnerSits : 0;
}

void BabyPlayItemInfo::OnUseClicked() {
  SCRIPTED(BabyPlayItemInfo, OnUseClicked);
  // The first condition drops the tap without a tip, while IsBabyIdle shows its own.
  if (CoupleHouse::iswaitingenterposres || !IsBabyIdle()) return;
  auto house = CoupleHouse::CurrentHouse;
  if (const int why = RefusalText(*house)) return TopUI::Instance().ShowTip(why);
  // The walk is ended only after every check has passed, so a refused tap leaves the player
  // moving.
  if (Role* own = house->GetRole(RoleManager::Instance().UID()); own && own->isMoving) own->EndMoving();
  Use<CS_PacketBabyPlayReq>();
}

void BabyCareWindow::OnInit() {
  SCRIPTED(BabyCareWindow, OnInit);
  OnTap("Mask/Board/Background/btn_close", {this, &BabyCareWindow::onBtnCloseClicked});
  Listen<CS_PacketUserinfoSelfRes>({this, &BabyCareWindow::GetSelfUserInfoRes});
  Listen(MH_BagItemEquip, MA_BagItemEquip, {this, &BabyCareWindow::UpdateDatas});
  Listen(MH_Baby, MA_BabyOut, {this, &BabyCareWindow::OnBabyOut});
  // The lambda picks the overload that takes Args, because the class also brings in
  // UIWindow::OnRefresh.
  Listen(MH_RoleInfo, MA_Refresh, [this](Args pars) { OnRefresh(pars); });
}

void BabyCareWindow::OnOpen(Args pars) {
  SCRIPTED(BabyCareWindow, OnOpen, pars);
  items = ListedItems();
  ReleaseLater(itemList);
  // MakeRow lets each board supply its own row type; the code here knows only BabyThingInfo.
  FillRows(
      GetChild("Mask/Board/item_list/Grid/ItemInfo"), itemList, items,
      [](BabyThingInfo& row, auto& item) { row.SetData({item}); }, nullptr,
      [this](Node* row) { return MakeRow(row); });
  // This is a virtual call, so the subclass closes the other board before this one appears.
  showWin();
}

void BabyCareWindow::showWin() {
  SCRIPTED(BabyCareWindow, showWin);
  auto house = CoupleHouse::CurrentHouse;
  // Remembers which baby the board was shown for, or 0 without a house. OnBabyOut compares against
  // this value, not against the house's current choice.
  m_babyid = house ? house->m_CurrentBabyId : 0;
  openedAt = Time::Real();
  Root->SetActive(true);
  UpdateRows();
  ShowBalance();
  SlideIn();
}

// The rows must be updated before the grid, since UpdateData renames them and the grid sorts by
// name. Once item 12 is bought, its row changes from "b_12" to "a_12" and moves ahead of the items
// not owned.
void BabyCareWindow::UpdateRows() {
  for (auto& row : itemList) row->UpdateData();
  GetChildComponent<Grid>(kGrid)->Reposition();
}

void BabyCareWindow::SlideIn() {
  EnableTaps(true);
  // Cancels the hiding left over from an earlier slide out. If the toy board closes and is shown
  // again 0.4 seconds later, the old timer would otherwise hide it at 0.6 seconds.
  TimerManager::Instance().DelTimer({this, &BabyCareWindow::callbackClose});
  TimerManager::Instance().AddFarmeTimer(1, {this, &BabyCareWindow::callbackWinTwn}, {0});
}

// The resting place is read from the LocateGO node when the slide begins, so the layout decides
// where the board stops.
void BabyCareWindow::callbackWinTwn(Args pars) {
  SCRIPTED(BabyCareWindow, callbackWinTwn, pars);
  auto slide = GetChildComponent<TweenPosition>(kBoard);
  slide->to = GetChild("Mask/LocateGO")->LocalPosition();
  slide->PlayForward();
}

// Has no slide of its own. The button in OnInit and OnBabyOut reach the override of the actual
// board, which picks the duration.
void BabyCareWindow::onBtnCloseClicked() { SCRIPTED(BabyCareWindow, onBtnCloseClicked); }

// Taps stay off until SlideIn enables them again. Dropping both timers keeps a pending slide in
// from pulling the board back, and makes a repeated close restart the wait instead of adding a
// second timer.
void BabyCareWindow::SlideOut(float seconds) {
  EnableTaps(false);
  TimerManager::Instance().DelTimer({this, &BabyCareWindow::callbackWinTwn});
  TimerManager::Instance().DelTimer({this, &BabyCareWindow::callbackClose});
  GetChildComponent<TweenPosition>(kBoard)->PlayReverse();
  TimerManager::Instance().AddTimer(seconds, {this, &BabyCareWindow::callbackClose});
}

void BabyCareWindow::callbackClose(Args pars) {
  SCRIPTED(BabyCareWindow, callbackClose, pars);
  Hide();
}

// Closes the window through UIManager, whereas callbackClose merely hides it.
void BabyCareWindow::closeWin() {
  SCRIPTED(BabyCareWindow, closeWin);
  UIManager::CloseWindow(Name(), true);
}

// Removes both timers so that neither fires for a window that has been closed.
void BabyCareWindow::OnClose() {
  SCRIPTED(BabyCareWindow, OnClose);
  for (auto step : {&BabyCareWindow::callbackWinTwn, &BabyCareWindow::callbackClose})
    TimerManager::Instance().DelTimer({this, step});
}

// Refreshes the rows in place. Unlike UpdateRows it does not reposition the grid, although a row's
// sort name may have changed.
void BabyCareWindow::UpdateDatas(Args pars) {
  SCRIPTED(BabyCareWindow, UpdateDatas, pars);
  for (auto& row : itemList) row->UpdateData();
}

// The message serves only as a signal: its content is not read here, and the rows look up bag and
// shop again.
void BabyCareWindow::GetSelfUserInfoRes(const Bytes& stream) {
  SCRIPTED(BabyCareWindow, GetSelfUserInfoRes, stream);
  UpdateRows();
}

void BabyCareWindow::OnRefresh(Args pars) {
  SCRIPTED(BabyCareWindow, OnRefresh, pars);
  ShowBalance();
}

void BabyCareWindow::OnBabyOut(Args pars) {
  SCRIPTED(BabyCareWindow, OnBabyOut, pars);
  // Another baby leaving does not matter: a board shown for baby 3 stays open when baby 5 goes
  // out.
  if (pars.Get<int>(0) == m_babyid) onBtnCloseClicked();
}

// Feeding

ItemDataManager::Items BabyFeedWindow::ListedItems() { return ItemsOfKind(SMALLTYPE::SMALLTYPE_BABYFOOD); }

std::unique_ptr<BabyThingInfo> BabyFeedWindow::MakeRow(Node* row) {
  return std::make_unique<BabyFeedItemInfo>(row);
}

void BabyFeedWindow::ShowBalance() {
  if (auto me = RoleManager::Instance().SelfData())
    GetChildComponent<Label>("Mask/Board/Background/lab_diamond")->SetText(Amounts::Short(me->Diamond));
}

void BabyFeedWindow::showWin() {
  SCRIPTED(BabyFeedWindow, showWin);
  if (const auto toys = UIManager::GetWindow<BabyPlayWindow>()) toys->onBtnCloseClicked();
  // isShow means that a close-up still has to be ended. It is set together with the flag of the
  // house, and EndCloseUp clears both.
  isShow = CoupleHouse::isCloseUp = true;
  BabyCareWindow::showWin();
}

void BabyFeedWindow::onBtnCloseClicked() {
  SCRIPTED(BabyFeedWindow, onBtnCloseClicked);
  // The toy board calls this whenever it is shown, even if this board has already slid out; the
  // close-up must not be ended again then.
  if (!isShow) return;
  SlideOut(kFeedSlide);
  EndCloseUp();
}

void BabyFeedWindow::OnClose() {
  SCRIPTED(BabyFeedWindow, OnClose);
  BabyCareWindow::OnClose();
  // Covers a window closed without the slide. After onBtnCloseClicked isShow is already false, so
  // the house is not restored twice.
  if (isShow) EndCloseUp();
}

// Works even if the fed baby has left.
void BabyFeedWindow::EndCloseUp() {
  // The flags are cleared before the house is checked, so they do not stay set when the house is
  // gone.
  isShow = CoupleHouse::isCloseUp = false;
  auto house = CoupleHouse::CurrentHouse;
  if (!house) return;
  if (Baby* fed = house->CurrentBaby()) fed->Stop(false);
  if (CameraControl::Instance) CameraControl::Instance->CancelSpecialCamera();
  // Brings back the other babies and then the roles. The chosen baby is skipped because it stayed
  // visible. Both lists may hold empty entries.
  for (auto& baby : house->m_Babies)
    if (baby && baby->babyData->id != house->m_CurrentBabyId) baby->Hide(false);
  for (auto& role : house->m_Roles)
    if (role) role->Hide(false);
}

void BabyFeedWindow::OnBabyOut(Args pars) {
  SCRIPTED(BabyFeedWindow, OnBabyOut, pars);
  if (isShow) BabyCareWindow::OnBabyOut(pars);
}

// Playing

ItemDataManager::Items BabyPlayWindow::ListedItems() {
  auto toys = ItemsOfKind(SMALLTYPE::SMALLTYPE_BABYTOY);
  // Both kinds share one board, and RefusalText tells them apart by SubType. The order here does
  // not decide the order on screen, which follows the row names.
  std::ranges::copy(ItemsOfKind(SMALLTYPE::SMALLTYPE_BABYTOY2), std::back_inserter(toys));
  return toys;
}

std::unique_ptr<BabyThingInfo> BabyPlayWindow::MakeRow(Node* row) {
  return std::make_unique<BabyPlayItemInfo>(row);
}

void BabyPlayWindow::ShowBalance() {
  if (auto me = RoleManager::Instance().SelfData())
    GetChildComponent<Label>("Mask/Board/Background/lab_gold")->SetText(Amounts::Short(me->Gold));
}

void BabyPlayWindow::showWin() {
  SCRIPTED(BabyPlayWindow, showWin);
  // Closing the food board also ends its close-up, so the babies and roles it hid are visible
  // again for playing.
  if (const auto foods = UIManager::GetWindow<BabyFeedWindow>()) foods->onBtnCloseClicked();
  BabyCareWindow::showWin();
}

void BabyPlayWindow::onBtnCloseClicked() {
  SCRIPTED(BabyPlayWindow, onBtnCloseClicked);
  SlideOut(kPlaySlide);
}

// Taking a baby out

void BabyOutConfirmWindow::OnOpen(Args pars) {
  SCRIPTED(BabyOutConfirmWindow, OnOpen, pars);
  // Without a callback the window still works, and either button just closes it.
  m_CallBack = pars.Get<OnBoolChange>(0, nullptr);
  // Resets the guard, so an answer given in an earlier opening does not block this one.
  m_IsReturn = false;
  OnTap("Mask/Background/OK", {this, &BabyOutConfirmWindow::OnClickOK});
  OnTap("Mask/Background/Cancel", {this, &BabyOutConfirmWindow::OnClickCancel});
}

void BabyOutConfirmWindow::OnClickOK(Node* button) {
  SCRIPTED(BabyOutConfirmWindow, OnClickOK, button);
  Answer(true);
}

void BabyOutConfirmWindow::OnClickCancel(Node* button) {
  SCRIPTED(BabyOutConfirmWindow, OnClickCancel, button);
  Answer(false);
}

void BabyOutConfirmWindow::Answer(bool yes) {
  // The exchange sets the flag and returns its old value, so the first tap gets through and a
  // second one, on either button, stops here.
  if (std::exchange(m_IsReturn, true)) return;
  // The callback is moved to a local first, so the call after closing does not touch the window's
  // members and the callback may open another window.
  auto answer = std::exchange(m_CallBack, nullptr);
  UIManager::CloseWindow(Name(), true);
  if (answer) answer(yes);
}
