/*
 * Lets the player send a friend a present or ask a friend to pay for the cart. Both windows take
 * their input in OnOpen(), fill themselves through InitUI() and send on a tap; a good answer leads
 * to Finish(), while a refused one leaves the window open. A present from the cart is paid here
 * through `payment`, whereas a sale's offer is handed to ShopWindow. A request to a friend costs
 * nothing now, so it is guarded by `awaited` and kept in `asked` for sending again.
 */
#include "client/shop/cart/gift_windows.hpp"

#include "client/core/texts.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/prices.hpp"
#include "client/protocol/messages/offers.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/shop/shelves/shop_window.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/overlay/trotting_horse_lamp.hpp"

using namespace Qm;

CLASS(GiftGiving, FriendChoiceWindow);
FIELDS(GiftGiving, gifttype, giftzhekouid, m_iChooseFriendId, _CostDiamond, _CostGold);
CLASS(AskForGift, FriendChoiceWindow);
// The name differs from GiftGiving's m_iChooseFriendId in its last letter; the base class reaches
// both through Chosen().
FIELDS(AskForGift, m_iChooseFriendID, trottingHorseLamp);

namespace {

constexpr int kChooseWhomToAsk = 2137, kChooseReceiver = 2198, kGiftIsOnItsWay = 2215, kWouldNotFit = 2241,
              kLetterIsOnItsWay = 9062, kGiftForFriend = 9080;

bool Suits(int itemId, const FriendInfo& receiver) {  // if not, shows a box
  const Gender gender = ItemDataManager::CheckGender(itemId);
  // Two different enums are compared by number here, so boy and girl must keep the same values in
  // both.
  if (gender == Gender::Both || static_cast<int>(gender) == static_cast<int>(receiver.gender)) return true;
  Box::Tell("gift_title",
            ItemDataManager::Instance().GetItem(itemId)->Name + Helper::GetLanguage(kWouldNotFit));
  return false;
}

}  // namespace

// Giving a present

void GiftGiving::OnInit() {
  SCRIPTED(GiftGiving, OnInit);
  payment.Watch<CS_PacketItemShopSendRes>(*this, {this, &GiftGiving::OnSendRes});
}

void GiftGiving::OnOpen(Args param) {
  SCRIPTED(GiftGiving, OnOpen, param);
  // The type has to be known before InitUI(), because UpdateCart() runs inside it and picks the
  // price by type.
  gifttype = param.Get<int>(0);
  if (gifttype == kCart)
    SetSelection(param[1]);
  else
    giftzhekouid = param.Get<int>(1);
  InitUI();
}

void GiftGiving::OnClose() {
  SCRIPTED(GiftGiving, OnClose);
  if (!payment.IsOnItsWay()) return;  // else the answer will be missed: do not pay twice
  // Finish() will not run for an answer that is missed, so the cart is emptied here. Just a gift
  // from the cart uses `payment`, so sending an offer doesn't lead here.
  RoleManager::Instance().Cart->ClearCart();
  ShopDataManager::Instance().SelectShopItemNums.clear();
}

void GiftGiving::InitUI() {
  SCRIPTED(GiftGiving, InitUI);
  SetUpWindow({this, &GiftGiving::OnClickGiftGiving}, {this, &GiftGiving::OnClickCloseGiftGivingUI});
}

void GiftGiving::UpdateCart(bool repos) {
  SCRIPTED(GiftGiving, UpdateCart, repos);
  if (gifttype == kCart) return FriendChoiceWindow::UpdateCart(repos);
  const auto offer = gifttype == kOffer ? ShopDataManager::Instance().GetZhekouItem(giftzhekouid) : nullptr;
  // An offer has one currency and the other price shows as 0: 50 in MCASH gives 0 gold and 50
  // diamonds. Without an offer both are 0.
  auto costIn = [&](MONEYTYPE money) { return offer && offer->moneytype == money ? offer->moneycost : 0; };
  CostDisplay::Show(GetChild("Mask"), costIn(MONEYTYPE::GCASH), costIn(MONEYTYPE::MCASH));
}

void GiftGiving::OnClickGiftGiving() {
  SCRIPTED(GiftGiving, OnClickGiftGiving);
  const auto receiver = SocialSystemMgr::Ins().FindUserInfo(m_iChooseFriendId);
  if (!receiver) return TopUI::Instance().ShowTip(kChooseReceiver);
  const auto self = RoleManager::Instance().SelfData();
  // A price of 0 skips the check. std::cmp_less compares by value, while a plain < between signed
  // and unsigned would turn a negative balance into a huge one.
  if (_CostDiamond && std::cmp_less(self->Diamond, _CostDiamond)) return Box::Tell(Texts::kTooFewDiamonds);
  if (_CostGold && std::cmp_less(self->Gold, _CostGold)) return Box::Tell(Texts::kTooLittleGold);
  if (gifttype == kCart) SendCartAsGift(*receiver);
  if (gifttype == kOffer) SendOfferAsGift(*receiver);
}

void GiftGiving::SendCartAsGift(const FriendInfo& receiver) {
  // The cart's list is used because it holds item ids, while _SelectItems is keyed by shop id. The
  // first item that does not suit stops the whole gift before anything is sent.
  for (int id : RoleManager::Instance().Cart->CartItems)
    if (!Suits(id, receiver)) return;
  const auto batch = ToShopBatch(_SelectItems);
  const bool isAsked = payment.Ask<CS_PacketItemShopSendReq>([&](auto& request) {
    request.targetsn = receiver.usersn;
    request.shopbatch = batch;
    request.content = message;
  });
  if (!isAsked) return;
  // The batch is captured as a shared pointer, so it outlives this call. The key must match the
  // one that OnSendRes() pops.
  AliCollection::Instance().Push(
      "sendfriend", [batch] { AliCollection::consumeCoins(Helper::GetLanguage(kGiftForFriend), batch); });
}

void GiftGiving::SendOfferAsGift(const FriendInfo& receiver) {
  const auto offer = ShopDataManager::Instance().GetZhekouItem(giftzhekouid);
  if (offer && !Suits(offer->itemcode, receiver)) return;
  // `message` belongs to this window, so the window is closed only after the offer has been passed
  // on. Finish() is not used, since the cart has no part in this and must stay.
  UIManager::GetWindow<ShopWindow>()->BuyOffer(giftzhekouid, receiver.usersn, message);
  UIManager::CloseWindow("GiftGiving", true);
}

void GiftGiving::OnSendRes(const Bytes& ms) {
  SCRIPTED(GiftGiving, OnSendRes, ms);
  // End() comes first so that the wait is over even when the server refuses. An answer that nobody
  // waited for is dropped without a look at its code.
  if (!payment.End() || !Helper::CheckServerErrorCode(Message::Read<CS_PacketItemShopSendRes>(ms)->res))
    return;
  TopUI::Instance().ShowTip(kGiftIsOnItsWay);
  Finish();
  AliCollection::Instance().Pop("sendfriend");
}

void GiftGiving::OnClickCloseGiftGivingUI() {
  SCRIPTED(GiftGiving, OnClickCloseGiftGivingUI);
  // Cancelling forgets the choice, the prices and the message but, unlike Finish(), keeps the cart
  // and its quantities.
  m_iChooseFriendId = kNobody;
  _CostDiamond = _CostGold = 0;
  message.clear();
  ShopDataManager::Instance().ResetDiscountTotals();
  UIManager::CloseWindow(Name(), true);
}

// Asking for a gift

void AskForGift::OnInit() {
  SCRIPTED(AskForGift, OnInit);
  Listen<CS_PacketItemShopTakeRes>({this, &AskForGift::onAskForGiftRes});
  Listen(MH_Reconnect, MA_Refresh, [this](Args news) {  // repeats a lost request: a friend keeps one at most
    // End() tells whether a request was pending, and Begin() then starts its wait anew. With
    // nothing pending, a reconnect sends nothing.
    if (news.Get<bool>(1, false) && awaited.End() && awaited.Begin()) Client::Channel().Send(asked);
  });
}

void AskForGift::OnOpen(Args param) {
  SCRIPTED(AskForGift, OnOpen, param);
  SetSelection(param[0]);
  InitUI();
  if (Node* overlay = TopUI::Instance().node) trottingHorseLamp = overlay->GetInChildren<TrottingHorseLamp>();
  if (trottingHorseLamp && !trottingHorseLamp->Visible()) trottingHorseLamp = nullptr;  // nothing to restore
  if (trottingHorseLamp) trottingHorseLamp->SetVisible(false);
}

void AskForGift::OnClose() {
  SCRIPTED(AskForGift, OnClose);
  m_iChooseFriendID = kNobody;
  // The lamp is set only if this window has hidden it, so one that was hidden before stays hidden.
  if (trottingHorseLamp) trottingHorseLamp->SetVisible(true);
}

void AskForGift::InitUI() {
  SCRIPTED(AskForGift, InitUI);
  SetUpWindow({this, &AskForGift::OnClickAskForGift}, {this, &AskForGift::OnClickCloseAskGiftUI});
}

void AskForGift::OnClickAskForGift() {
  SCRIPTED(AskForGift, OnClickAskForGift);
  if (m_iChooseFriendID == kNobody) return TopUI::Instance().ShowTip(kChooseWhomToAsk);
  // This comes after the check for a friend, or a tap without a choice would start a wait for a
  // request that was never sent.
  if (!awaited.Begin()) return;
  const auto request = Message::New<CS_PacketItemShopTakeReq>();
  request->targetsn = m_iChooseFriendID;
  request->shopbatch = ToShopBatch(_SelectItems);
  request->content = message;
  asked = request;
  Client::Channel().Send(asked);
}

void AskForGift::onAskForGiftRes(const Bytes& ms) {
  SCRIPTED(AskForGift, onAskForGiftRes, ms);
  if (!awaited.End() || !Helper::CheckServerErrorCode(Message::Read<CS_PacketItemShopTakeRes>(ms)->res))
    return;
  Box::Tell(kLetterIsOnItsWay);
  Finish();
}

void AskForGift::OnClickCloseAskGiftUI() {
  SCRIPTED(AskForGift, OnClickCloseAskGiftUI);
  message.clear();
  ShopDataManager::Instance().ResetDiscountTotals();
  UIManager::CloseWindow(Name(), true);
}
