/*
 * Offers a horn in three pack sizes and closes once a purchase is settled. A buy button leads
 * through its handler to SendShopBuyReq, which notes the number of horns in buycnt and hands the
 * offer to purchase. The answer comes back to onItemShopBuyRes, which reports success, asks about
 * topping up, or leaves the window open for another try. The offer is looked up anew for display
 * and for buying, so it may be gone in between.
 */
#include "client/model/chat/chat_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/pieces/payment.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"

using namespace Qm;

// Sells one kind of horn in three packs. Opened with [item code, whether a send has just failed].
class HornWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnBuy1Click();
  void OnBuy2Click();
  void OnBuy3Click();
  void SendShopBuyReq(int count);
  void onItemShopBuyRes(const Bytes& ms);
  void OnCloseClick();
  static void OnCharge(bool yes);  // static: the window is closed by the time of the answer

  int itemcode = 0;
  int buycnt = 0;  // horns in the pending purchase

 private:
  ShopDataManager::Entry Offer() const;  // none if not for sale
  Purchase purchase;
};

CLASS(HornWindow, UIWindow);
FIELDS(HornWindow, itemcode, buycnt);

namespace {
constexpr int kHornsBought = 4061, kNoBigHorn = 4107, kNoSmallHorn = 4108, kAboutBigHorns = 4109,
              kAboutSmallHorns = 4110, kAskToTopUp = 4111;

// The size is a key of the global config, not a number. OnOpen and the buy handlers read the same
// key, so the player gets the count that was shown.
struct Pack {
  const char* size;
  void (HornWindow::*buy)();
};
// The order matters twice: OnOpen gives the first entry to SpriteItem1 and so on, and the handlers
// pick their own entry by index.
constexpr Pack kPacks[] = {{"HORN_SALE_5", &HornWindow::OnBuy1Click},
                           {"HORN_SALE_20", &HornWindow::OnBuy2Click},
                           {"HORN_SALE_100", &HornWindow::OnBuy3Click}};
constexpr const char* kReport = "shophorn";
}  // namespace

void HornWindow::OnInit() {
  SCRIPTED(HornWindow, OnInit);
  OnTap("Container/ButtonClose", {this, &HornWindow::OnCloseClick});
  purchase.Watch<CS_PacketItemShopBuyRes>(*this, {this, &HornWindow::onItemShopBuyRes});
}

// If the shop has several offers for the item, the first one counts.
ShopDataManager::Entry HornWindow::Offer() const {
  auto offers = ShopDataManager::Instance().GetItemShops(itemcode);
  return offers.empty() ? nullptr : offers.front();
}

void HornWindow::OnOpen(Args pars) {
  SCRIPTED(HornWindow, OnOpen, pars);
  itemcode = pars.Get<int>(0, ChatManager::kBigHorn);
  const bool isBig = itemcode == ChatManager::kBigHorn;
  // After a failed send the tip says that horns have run out; otherwise it explains what they do.
  // Without an offer neither is shown, but a note about the missing price.
  const int tip = pars.Get<bool>(1, false) ? (isBig ? kNoBigHorn : kNoSmallHorn)
                                           : (isBig ? kAboutBigHorns : kAboutSmallHorns);
  const auto offer = Offer();
  GetChildComponent<Label>("Container/LabelTip")
      ->SetText(offer ? Helper::GetLanguage(tip) : Helper::GetLanguage("price_gone"));
  for (int number = 1; auto [size, buy] : kPacks) {
    const auto pack = Format("Container/SpriteItem{0}/", number++);
    const int count = Helper::GetGlobalConfig(size);
    ItemPicture::Show(GetChildComponent<Image>(pack + "SpriteIcon"),
                      ItemDataManager::Instance().GetItem(itemcode));
    // The count is in units of the offer, which may hold several horns. With a count of 5 and an
    // offer of 2 pieces at a cost of 3, the label shows ×10 and the price 15.
    GetChildComponent<Label>(pack + "LabelNum")
        ->SetText(Format("×{0}", offer ? count * offer->Pieces() : count));
    GetChildComponent<Label>(pack + "LabelPrice")->SetText(offer ? std::to_string(count * offer->Cost) : "");
    GetChildComponent<Sprite>(pack + "SpriteMoneyType")
        ->SetSprite(!offer                                 ? ""
                    : offer->CostType == CostType::Diamond ? "gem"
                                                           : "coin");
    // Without an offer the pack still shows its picture and count, but cannot be bought.
    GetChild(pack + "ButtonBuy")->SetActive(offer != nullptr);
    OnTap(pack + "ButtonBuy", {this, buy});
  }
}

void HornWindow::OnBuy1Click() {
  SCRIPTED(HornWindow, OnBuy1Click);
  SendShopBuyReq(Helper::GetGlobalConfig(kPacks[0].size));
}
void HornWindow::OnBuy2Click() {
  SCRIPTED(HornWindow, OnBuy2Click);
  SendShopBuyReq(Helper::GetGlobalConfig(kPacks[1].size));
}
void HornWindow::OnBuy3Click() {
  SCRIPTED(HornWindow, OnBuy3Click);
  SendShopBuyReq(Helper::GetGlobalConfig(kPacks[2].size));
}

void HornWindow::SendShopBuyReq(int count) {
  SCRIPTED(HornWindow, SendShopBuyReq, count);
  const auto offer = Offer();
  // One purchase at a time, because buycnt describes just the pending one.
  if (!offer || purchase.IsOnItsWay()) return;
  buycnt = static_cast<int>(count * offer->Pieces());
  // Asks for units of the offer, while buycnt above holds single horns for the message.
  purchase.Ask(*offer, count);
  AliCollection::Instance().Push(kReport,
                                 [=] { AliCollection::consumeForItems("喇叭小商店", offer->ShopID, count); });
}

void HornWindow::onItemShopBuyRes(const Bytes& ms) {
  SCRIPTED(HornWindow, onItemShopBuyRes, ms);
  const auto answer = Message::Read<CS_PacketItemShopBuyRes>(ms);
  // Must run before the next check, which tells by the purchase still being under way that this
  // answer did not settle it.
  const bool isGranted = purchase.IsGranted(ms);
  if (purchase.IsOnItsWay()) return;             // answers another purchase
  if (!isGranted && !answer->shopbatch) return;  // request lost: the player may retry
  if (isGranted) {
    GameNetHandler::Instance().GetSelfUserInfoReq();
    TopUI::Instance().ShowTip(Format(Helper::GetLanguage(kHornsBought), buycnt));
    AliCollection::Instance().Pop(kReport);
  } else if (buycnt && answer->res == ret_error_code::ERROR_SHOP_BUY_NO_MONEY) {
    TopUI::Instance().HideTip();  // the box says the same as the shop's tip
    Box::Ask("horn_shop", kAskToTopUp, &HornWindow::OnCharge);
  }
  // Reached after a grant and after a refusal by the shop, so a new try begins with a fresh
  // window.
  OnCloseClick();
}

void HornWindow::OnCloseClick() {
  SCRIPTED(HornWindow, OnCloseClick);
  UIManager::CloseWindow(Name());
}

void HornWindow::OnCharge(bool yes) { SCRIPTED_STATIC(HornWindow, OnCharge, yes); }
