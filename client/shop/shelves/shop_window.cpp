/*
 * Runs the window around the shelves: it opens pages and other windows, empties the cart on
 * leaving, and carries out purchases of sale offers. BuyOffer sends a request through payment,
 * OnOfferAnswer accepts the reply and completes it, and OnZhekouBuyRes tells the player the
 * outcome and asks for a new list of offers. Much of the remaining behaviour is handed to scripts.
 */
#include "client/shop/shelves/shop_window.hpp"

#include "client/model/items/item.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/protocol/messages/offers.hpp"
#include "client/protocol/messages/pets.hpp"
#include "client/shop/shelves/shop_normal.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/animation/tween_components.hpp"

using namespace Qm;

CLASS(ShopWindow, UIWindow);
FIELDS(ShopWindow, shopNormal, currentShop, returnbtn, bag, cart, saveBtn, _btnOtherShop, _btnConstellation,
       _btnMysterious, buyNumLab, saveNumLab, _labelShopTitle, _Tween);
FIELDS(ShopWindow, _layerOtherShop, _maskOtherShop, _bg1, _bg2, firstShopItem, shopItem2, _toggleShopNormal,
       _toggleShopBoutique, _toggleShopSale, _FlyPanel, _PutOnFineItem, _Gender, shopItemIdx, times);

constexpr int kYouAreIn = 8074;

// The bodies from here to OnZhekouItemsRes hold nothing but the hand-over to the script.
void ShopWindow::OnInit() { SCRIPTED(ShopWindow, OnInit); }
void ShopWindow::OnDestroy() { SCRIPTED(ShopWindow, OnDestroy); }
void ShopWindow::OnOpen(Args pars) { SCRIPTED(ShopWindow, OnOpen, pars); }
void ShopWindow::OnClose() { SCRIPTED(ShopWindow, OnClose); }
void ShopWindow::OnRefreshItem(Node* go, Value data) { SCRIPTED(ShopWindow, OnRefreshItem, go, data); }
void ShopWindow::OnSelectItem(Value par) { SCRIPTED(ShopWindow, OnSelectItem, par); }
void ShopWindow::AddSaveItem(std::shared_ptr<Item> item) { SCRIPTED(ShopWindow, AddSaveItem, item); }
void ShopWindow::OnReturn() { SCRIPTED(ShopWindow, OnReturn); }
void ShopWindow::OnZhekouItemsRes(const Bytes& ms) { SCRIPTED(ShopWindow, OnZhekouItemsRes, ms); }

void ShopWindow::ListenToShops() {
  SCRIPTED(ShopWindow, ListenToShops);
  Listen<CS_PacketShopZhekouInfoRes>({this, &ShopWindow::OnZhekouItemsRes});
  // The purchase reply goes through payment rather than Listen, so that it is matched with the
  // request that BuyOffer started.
  payment.Watch<CS_PacketShopZhekouBuyRes>(*this, {this, &ShopWindow::OnOfferAnswer});
  Listen<CS_PacketShopZhekouUpdateRes>({this, &ShopWindow::OnZhekouUpdateRes});
  Listen<CS_PacketUserinfoSelfRes>({this, &ShopWindow::OnOwnRecord});
  Listen<CS_PacketPetInfoRes>({this, &ShopWindow::OnOwnRecord});
  for (auto action : {MA_Shop, MA_CartBuy, MA_SaveCartBuy})
    Listen(MH_Shop, action, {this, &ShopWindow::OnCartChanged});
}

void ShopWindow::DoChangePage(Args pars) {
  SCRIPTED(ShopWindow, DoChangePage, pars);
  // The shelves take a page change while they are active; otherwise the request is dropped.
  if (shopNormal && shopNormal->node->Active()) shopNormal->DoChangePage(pars.Get<TraceWindowType>(0));
}

void ShopWindow::OnOterShopClicked() {
  SCRIPTED(ShopWindow, OnOterShopClicked);
  _maskOtherShop->SetActive(true);
  // Stops a slide still in progress, so that two tweens don't pull the layer to different places.
  Tween::Stop(_layerOtherShop.get());
  Tween::Move(_layerOtherShop.get(), Vector3(0), 0.3f).With(Ease::OutQuart);
}

void ShopWindow::OnBag() {
  SCRIPTED(ShopWindow, OnBag);
  UIManager::OpenWindow("BagWindow", {});
}

void ShopWindow::ReturnCallBack(bool b) {
  SCRIPTED(ShopWindow, ReturnCallBack, b);
  // Declining leaves the cart and the window as they are. Otherwise the cart, the saved items and
  // the chosen amounts are emptied before the window goes back, so the next visit starts without
  // them.
  if (!b) return;
  RoleManager::Instance().Cart->ClearCart();
  RoleManager::Instance().Cart->ClearSave();
  ShopDataManager::Instance().SelectShopItemNums.clear();
  UIManager::ReturnOpenWindow();
}

void ShopWindow::GetZhekouItemsReq() {
  SCRIPTED(ShopWindow, GetZhekouItemsReq);
  Client::Send<CS_PacketShopZhekouInfoReq>();
}

void ShopWindow::BuyOffer(int id, int friendSn, const std::string& words) {
  const auto offer = ShopDataManager::Instance().GetZhekouItem(id);
  // An offer that is no longer listed is reported with the server's own error code, and no request
  // is sent.
  if (!offer) return (void)Helper::CheckServerErrorCode(ret_error_code::ERROR_SHOP_BUY_ZHEKOU_NO_OPEN);
  payment.Ask<CS_PacketShopZhekouBuyReq>([&](auto& request) {
    // The id and the receiver are remembered along with the request, since OnOfferAnswer may need
    // them to complete the reply. A friendSn of 0 buys for oneself.
    request.id = askedOffer = id;
    request.targetsn = receiver = friendSn;
    request.content = words;
  });
}

void ShopWindow::OnOfferAnswer(const Bytes& ms) {
  // A reply with no purchase pending is ignored.
  if (!payment.End()) return;
  auto answer = Message::Read<CS_PacketShopZhekouBuyRes>(ms);
  // A reply with id 0 would find no offer and name no receiver, so both are filled in from the
  // last request.
  if (!answer->id) std::tie(answer->id, answer->targetsn) = std::pair(askedOffer, receiver);  // simulated
  // Encoded again because OnZhekouBuyRes takes bytes, which lets a script receive the completed
  // message.
  OnZhekouBuyRes(Bytes(answer->Encode()));
}

void ShopWindow::OnZhekouBuyRes(const Bytes& ms) {
  SCRIPTED(ShopWindow, OnZhekouBuyRes, ms);
  auto answer = Message::Read<CS_PacketShopZhekouBuyRes>(ms);
  if (Helper::CheckServerErrorCode(answer->res)) {
    auto offer = ShopDataManager::Instance().GetZhekouItem(answer->id);
    const bool isGroup = offer && offer->type == ZHEKOU_SHOPTYPE::ZHEKOU_TUANGOU;
    // The receiver is tested first, so a group offer bought for a friend is announced as a present
    // and not as joining the group.
    TopUI::Instance().ShowTip(answer->targetsn ? Texts::kPresentIsOnItsWay
                              : isGroup        ? kYouAreIn
                                               : Texts::kInYourBag);
  }
  // Asked for after a failure too, since a refusal can mean that the shown stock is out of date.
  GetZhekouItemsReq();
}

void ShopWindow::OnZhekouUpdateRes(const Bytes& ms) {
  SCRIPTED(ShopWindow, OnZhekouUpdateRes, ms);
  // The message serves as a signal: its content isn't read, and the full list is requested
  // instead. The reply reaches this window and the sale cells through their own listeners.
  GetZhekouItemsReq();
}
