/*
 * Lets a player pay for another's wish, and holds the small box with two ways on from a new wish.
 * OnOpen stores the wish in WishDetail and asks for its owner's page. OnPay checks the level and
 * perhaps asks back, RequestPay sends the payment, and onShopSendRes closes the window or explains
 * the failure. Meanwhile Follow looks for the wish in arriving pages and closes the window once it
 * is paid or gone. Payment state and isLost decide which of the two answers speaks.
 */
#include "client/core/texts.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/payment.hpp"
#include "client/pieces/prices.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/shop/shelves/shelf_cell.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/wishes/wish_cell.hpp"
#include "engine/base/held.hpp"

using namespace Qm;

// Pays for a wish. Opened with [wish], or with [wish, true] from its owner's page.
class WishListWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void InitElement();   // implemented in Lua
  void CaculateCost();  // implemented in Lua
  void UpdateUI();
  std::string GetShowText(std::shared_ptr<ShopItem> si);
  void OnShowTips(Node* go);
  void OnPay();
  void OnPayOK(bool b);
  void RequestPay();
  void onShopSendRes(const Bytes& ms);
  void AskForPage();
  void Follow(const Bytes& ms);  // follows changes of the owner's wishes, which others may fulfil
  void Say(ret_error_code why);
  void OnReturn();
  void OnLookUserInfo();

  Held<WishInfo> WishDetail;
  Ref<Label> labGold, labGerm, labMsg, labLv;
  Ref<Image> head;
  Ref<Button> btnOk, btnLook, btnClose;
  int needGoldNum = 0, needGermNum = 0;
  float cutOffGrade = 1;

 private:
  // The key that links the report pushed in RequestPay with the Pop after a successful payment.
  static constexpr const char* kReport = "wishtuhao";
  // Used both for this server result and for a wish that is absent from its owner's page, so that
  // Say gives one text for both.
  static constexpr auto kIsGone = ret_error_code::ERROR_SHOP_SEND_UNKNOWN;
  Payment payment;
  bool isLost = false;  // payment failed; Follow says why
};
CLASS(WishListWindow, UIWindow);
FIELDS(WishListWindow, WishDetail, labGold, labGerm, labMsg, labLv, head, btnOk, btnLook, btnClose,
       needGoldNum, needGermNum, cutOffGrade);

void WishListWindow::OnInit() {
  SCRIPTED(WishListWindow, OnInit);
  payment.Watch<CS_PacketItemShopSendRes>(*this, {this, &WishListWindow::onShopSendRes});
  Listen<CS_PacketItemWishInfobySNReqRes>({this, &WishListWindow::Follow});
  UIWindow::OnInit();
}

void WishListWindow::OnOpen(Args pars) {
  SCRIPTED(WishListWindow, OnOpen, pars);
  // AskForPage takes the owner from WishDetail, so the wish must be stored first.
  WishDetail = pars.Get<std::shared_ptr<WishInfo>>(0);
  InitElement();
  UIWindow::OnOpen(pars);
  AskWhileOpen::Now(Root, {this, &WishListWindow::AskForPage});
  // The pool passes no second argument, which reads as false and leaves both buttons in place.
  if (!pars.Get<bool>(1, false)) return;
  // btnOk moves to the middle between the two: from x 100, with btnLook at -100, it would go to 0.
  // btnLook is not needed, as the window was opened from the owner's page.
  btnOk->node->SetLocalPosition((btnOk->node->LocalPosition() + btnLook->node->LocalPosition()) / 2.f);
  btnLook->node->SetActive(false);
}

void WishListWindow::InitElement() { SCRIPTED(WishListWindow, InitElement); }
void WishListWindow::CaculateCost() { SCRIPTED(WishListWindow, CaculateCost); }

void WishListWindow::UpdateUI() {
  SCRIPTED(WishListWindow, UpdateUI);
  auto& goods = *WishDetail->shopbatch;
  for (std::size_t i = 0; i < WishCell::kSlots; ++i) {
    Node& slot = *GetChild("Mask/WishItems")->Child(static_cast<int>(i));
    const int code = WishCell::ShowWishedItem(slot, *WishDetail, i);
    // A hidden slot may lie past the end of shopid, so nothing below may index the goods for it.
    if (!code) continue;
    const auto entry = ShopDataManager::Instance().GetItem(goods.shopid[i]);
    const auto item = ItemCell::ThingOf(code);
    const bool isTimed = item->BagType == static_cast<unsigned>(BagType::TIME);
    slot.Need("Sprite/Label")
        ->Need<Label>()
        ->SetText(isTimed ? GetShowText(entry) : std::to_string(goods.buycnt.at(i)));
    slot.Need("meiliSpr")->SetActive(item->Charm != 0);
    slot.Need("meiliSpr/Label")->Need<Label>()->SetText(std::to_string(CharmOf(*item, entry->Times)));
    slot.name = "new";  // a unique name for OnTap: two offers may be of one item
    OnTap("Mask/WishItems/new", {this, &WishListWindow::OnShowTips});
    // OnTap has resolved the path by now, so the handler stays with the node. The name now carries
    // the item's code, which OnShowTips reads back, and "new" is free for the next slot.
    slot.name = std::to_string(code);
  }
  CaculateCost();
}

std::string WishListWindow::GetShowText(std::shared_ptr<ShopItem> si) {
  SCRIPTED(WishListWindow, GetShowText, si);
  // The kind of item is tested first, so Times -1 means for ever only on an item that is not of
  // type NUM. A Times of 7 reads as 7 pieces for a NUM item and as 7 days otherwise.
  const bool isCounted = ItemCell::ThingOf(si->ID)->BagType == static_cast<unsigned>(BagType::NUM);
  return Format(Helper::GetLanguage(isCounted         ? Texts::kPieces
                                    : si->Times == -1 ? Texts::kForEver
                                                      : Texts::kForDays),
                si->Times);
}

void WishListWindow::OnShowTips(Node* go) {
  SCRIPTED(WishListWindow, OnShowTips, go);
  // value() throws if the name is no number, so this handler suits only nodes named by item code,
  // as UpdateUI leaves them.
  ItemCell::ShowTip(ToNumber<int>(go->name).value());
}

void WishListWindow::OnPay() {
  SCRIPTED(WishListWindow, OnPay);
  constexpr int kLevelTooLow = 2251, kAlreadyFulfilled = 2197;
  const int level = Helper::GetGlobalConfig("WISH_BUY_NEED_LEVEL");
  // The limit itself is enough: with a limit of 20, level 19 gets the tip and level 20 goes on.
  if (RoleManager::Instance().SelfData()->Level < level)
    return TopUI::Instance().ShowTip(Format(Helper::GetLanguage(kLevelTooLow), level));
  // An unpaid wish is paid for without a question. If payersn is already set, the payment waits
  // for a yes in OnPayOK.
  if (!WishDetail->payersn) return RequestPay();
  Box::Ask("wish_title", kAlreadyFulfilled, {this, &WishListWindow::OnPayOK});
}

void WishListWindow::OnPayOK(bool b) {
  SCRIPTED(WishListWindow, OnPayOK, b);
  if (b) RequestPay();
}

void WishListWindow::RequestPay() {
  SCRIPTED(WishListWindow, RequestPay);
  if (!Prices::CanPay(needGermNum, needGoldNum)) return;
  const bool isAsked = payment.Ask<CS_PacketItemShopSendReq>([&](auto& request) {
    request.targetsn = WishDetail->usersn;
    request.shopbatch = WishDetail->shopbatch;
    request.wishid = WishDetail->id;
  });
  // If nothing was asked, no answer will come, so no report may be queued.
  if (!isAsked) return;
  // The lambda holds the goods themselves, so the report does not depend on the window or on
  // WishDetail.
  AliCollection::Instance().Push(
      kReport, [goods = WishDetail->shopbatch] { AliCollection::consumeCoins("实现他人许愿", goods); });
}

void WishListWindow::onShopSendRes(const Bytes& ms) {
  SCRIPTED(WishListWindow, onShopSendRes, ms);
  constexpr int kFulfilled = 2465;
  if (!payment.End()) return;
  const auto result = Message::Read<CS_PacketItemShopSendRes>(ms)->res;
  isLost = result == ret_error_code::ERROR_OPERATE_FAILED;
  // This result gives no reason, so no message appears yet. The owner's page tells Follow whether
  // the wish was fulfilled, is gone, or is still open. The payment is ended beforehand because
  // Follow ignores pages while one is on its way.
  if (isLost) return AskForPage();
  if (result != ret_error_code{}) {
    Say(result);
    // After these two results the wish cannot be paid for any more. Other errors leave the window
    // open for another try.
    if (result == ret_error_code::ERROR_SHOP_SEND_WISH_ALREADY || result == kIsGone) OnReturn();
    return;
  }
  TopUI::Instance().ShowTip(kFulfilled);
  // WishPoolWindow listens for this event and takes the wish with this id out of its lists.
  ClientMsgDispatcher::Instance().Dispatch(MH_Wish, MA_Wish, {WishDetail->id});
  OnReturn();
  AliCollection::Instance().Pop(kReport);
}

void WishListWindow::AskForPage() {
  Client::Send<CS_PacketItemWishInfobySNReqReq>([&](auto& request) { request.othersn = WishDetail->usersn; });
}

void WishListWindow::Follow(const Bytes& ms) {
  const auto page = Message::Read<CS_PacketItemWishInfobySNReqRes>(ms);
  // While a payment is on its way its own answer decides, so a page that arrives in between must
  // not close the window. Pages of other owners are ignored as well.
  if (!IsOpen() || payment.IsOnItsWay() || page->othersn != WishDetail->usersn) return;
  const auto wish = std::ranges::find(page->wishinfo, WishDetail->id, &WishInfo::id);
  // Clearing isLost while reading it makes the failure show once, not again with each later page.
  const bool isThere = wish != page->wishinfo.end(), wasLost = std::exchange(isLost, false);
  // The wish is still open, so the window stays, and a message appears only if a payment had
  // failed before.
  if (isThere && !(*wish)->payersn) {
    if (wasLost) Say(ret_error_code::ERROR_OPERATE_FAILED);
    return;
  }
  Say(isThere ? ret_error_code::ERROR_SHOP_SEND_WISH_ALREADY : kIsGone);
  OnReturn();
}

void WishListWindow::Say(ret_error_code why) {
  if (why == kIsGone) return TopUI::Instance().ShowTip(Helper::GetLanguage("wish_gone"));
  Helper::CheckServerErrorCode(why);
}

void WishListWindow::OnReturn() {
  SCRIPTED(WishListWindow, OnReturn);
  UIManager::CloseWindow("WishListWindow", true);
}

void WishListWindow::OnLookUserInfo() {
  SCRIPTED(WishListWindow, OnLookUserInfo);
  // Read before OnReturn, since closing the window may take WishDetail with it.
  const int owner = WishDetail->usersn;
  OnReturn();
  SocialSystemMgr::Ins().GoLookPlayer(owner);
}

// Confirms a new wish, and leads to the pool.
class WishTipBox : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClickOK();
  void OnClickCancel();
};
CLASS(WishTipBox, UIWindow);

void WishTipBox::OnOpen(Args pars) {
  SCRIPTED(WishTipBox, OnOpen, pars);
  OnTap("Mask/Background/OK", {this, &WishTipBox::OnClickOK});
  OnTap("Mask/Background/Cancel", {this, &WishTipBox::OnClickCancel});
}

void WishTipBox::OnClickOK() {
  SCRIPTED(WishTipBox, OnClickOK);
  UIManager::CloseWindow("WishTipBox", true);
}

// Cancel is the button that leads on to the pool, while OK merely closes the box.
void WishTipBox::OnClickCancel() {
  SCRIPTED(WishTipBox, OnClickCancel);
  UIManager::CloseWindow("WishTipBox", true);
  UIManager::OpenWindow("WishPoolWindow");
}
