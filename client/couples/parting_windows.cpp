// The windows to separate by agreement or by force, and the letter for a forced separation.
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/prices.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/ui/boxes/box.hpp"
#include "engine/widgets/second_taps.hpp"

using namespace Qm;

// Offers both ways to part. Agreement sends a request to the partner at once; force needs a card
// in the bag or enough money for one, and then leads on to SeparateLetter. Nothing is paid here.
class SeparateWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnAgreementSeparate();
  void OnCoerceSeparate();
  void OnReturn();
};
CLASS(SeparateWindow, UIWindow);

// Opened with true for a forced separation. Scripts send the letter.
class SeparateLetter : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnCloseClick();
  void OnNOClick();
  void OnOKClick();

  Ref<InputField> _input;
  bool isforce = false;
};
CLASS(SeparateLetter, UIWindow);
FIELDS(SeparateLetter, _input, isforce);

namespace {

enum Language { kTooPoor = 237, kTwoWays = 2436, kPrice = 2437, kCards = 2438, kLastWords = 2439 };
constexpr int kCard = static_cast<int>(ItemID::CoupleDivorceCard);

// Looked up anew on each call, so price, currency and sale state follow the shop data. Callers use
// the entry unchecked, so the shop must hold one for the card even while it is not on sale.
ShopDataManager::Entry Offer() { return ShopDataManager::Instance().GetItemByItemId(kCard); }
int PartingCardPrice() { return Offer()->Cost; }

}  // namespace

void SeparateWindow::OnOpen(Args pars) {
  SCRIPTED(SeparateWindow, OnOpen, pars);
  GetChildComponent<Label>("Labeltip")->SetText(Format(Helper::GetLanguage(kTwoWays), PartingCardPrice()));
  GetChildComponent<Label>("Spritecellstone/Labelstone")
      ->SetText(Format(Helper::GetLanguage(kPrice), PartingCardPrice()));
  GetChildComponent<Sprite>("Spritecellstone")
      ->SetSprite(Offer()->CostType == CostType::Diamond ? "gem" : "coin");
  GetChild("Spritecellstone")->SetActive(Offer()->Sale);
  // A card already owned keeps this way open after the sale ends. Without a card and without a
  // sale, the button is disabled.
  GetChildComponent<Button>("ButtonForce")
      ->SetIsEnabled(Offer()->Sale || BagDataManager::Instance().CheckHasItem(kCard));
  OnTap("ButtonDiscuss", {this, &SeparateWindow::OnAgreementSeparate});
  OnTap("ButtonForce", {this, &SeparateWindow::OnCoerceSeparate});
  OnTap("ButtonClose", {this, &SeparateWindow::OnReturn});
}

void SeparateWindow::OnAgreementSeparate() {
  SCRIPTED(SeparateWindow, OnAgreementSeparate);
  SecondTaps::Ignore();  // a double tap would ask the partner twice
  Client::Send<CS_PacketCoupleSeprateReq>();
}

void SeparateWindow::OnCoerceSeparate() {
  SCRIPTED(SeparateWindow, OnCoerceSeparate);
  const auto me = RoleManager::Instance().SelfData();
  const bool isInDiamonds = Offer()->CostType == CostType::Diamond;
  // An owned card skips the money check. Without one, a price of 100 turns away 99 and lets
  // exactly 100 through, counted in the currency of the offer.
  if (!BagDataManager::Instance().CheckHasItem(kCard) &&
      (isInDiamonds ? me->Diamond : me->Gold) < PartingCardPrice())
    Box::Tell(isInDiamonds ? kTooPoor : Texts::kNotEnoughGold);
  else
    UIManager::OpenWindow("SeparateLetter", {true});
}

void SeparateWindow::OnReturn() {
  SCRIPTED(SeparateWindow, OnReturn);
  UIManager::CloseWindow(Name(), true);
}

void SeparateLetter::OnOpen(Args pars) {
  SCRIPTED(SeparateLetter, OnOpen, pars);
  // Counted once, so the tip and the report below agree on whether a card was held.
  const int cards = BagDataManager::Instance().GetItemNum(kCard);
  _input = GetChildComponent<InputField>("Input");
  _input->SetPlaceholder(Helper::GetLanguage(kLastWords));
  auto tip = GetChildComponent<Label>("LabelTip");
  // The note on unused pieces is added just when no card is held, since then the price matters.
  tip->SetText(
      Format(Helper::GetLanguage(kCards), cards, Prices::PriceText(Offer()->CostType, PartingCardPrice())) +
      (cards < 1 ? Prices::UnusedPiecesNote(*Offer()) : ""));
  isforce = pars.Get<bool>(0, false);
  // Opening without arguments shows the tip too, though isforce stays false. So {true} and {} show
  // it and {false} hides it, all subject to the card being on sale.
  tip->node->SetActive(Offer()->Sale && (isforce || !pars.size()));
  OnTap("ButtonClose", {this, &SeparateLetter::OnCloseClick});
  OnTap("ButtonNO", {this, &SeparateLetter::OnNOClick});
  OnTap("ButtonOK", {this, &SeparateLetter::OnOKClick});
  // Captures count and price by value, so the report describes the state at opening and does not
  // need the window. With no card it reports the price as spent, otherwise one card as used.
  AliCollection::Instance().Push("qlfenshou", [cards, price = PartingCardPrice()] {
    if (cards < 1)
      AliCollection::consumeCoins("情侣分手", "钻石", price);
    else
      AliCollection::useItems("情侣分手", "情侣分手卡", 1);
  });
}

void SeparateLetter::OnCloseClick() {
  SCRIPTED(SeparateLetter, OnCloseClick);
  UIManager::CloseWindow(Name(), true);
}

void SeparateLetter::OnNOClick() {
  SCRIPTED(SeparateLetter, OnNOClick);
  UIManager::CloseWindow(Name(), true);
}

// The C++ side neither sends the letter nor closes the window here.
void SeparateLetter::OnOKClick() { SCRIPTED(SeparateLetter, OnOKClick); }
