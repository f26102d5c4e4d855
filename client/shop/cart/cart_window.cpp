/*
 * Completes purchases for two checkouts: the cart, and the saved look of the player or a baby.
 * Each window watches two kinds of answer, one for ordinary shop items and one for baby clothes.
 * On success a handler clears what has been paid for, has the clothes put on where that applies,
 * and leaves with a tip. The cart can also be given away, which goes from OnSendOut through
 * CanBeSent and a question to the gift window.
 */
#include "client/model/babies/baby_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/shop/cart/cart_windows.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/avatar/fitting_room.hpp"

using namespace Qm;

CLASS(CartWindow, CheckoutWindow);
FIELDS(CartWindow, sendOut, askFor, Wish, ticket, _CartItems, guide10010);
CLASS(CartSaveWindow, CheckoutWindow);
FIELDS(CartSaveWindow, _saveItems, babyid, savelist);

namespace {

constexpr int kPickFirst = 172, kBuyForFriend = 173, kFiveAtMost = 2172, kGiftsNeedLevel = 2250,
              kNotForParcels = 2253;
constexpr std::size_t kMostGifts = 5;  // the limit of a letter
constexpr int kGiftOfTheCart = 0;
constexpr int kPutOn = 9072;  // text

CartData& Cart() { return *RoleManager::Instance().Cart; }

// The counts are kept apart from the items, so both must go; otherwise old counts would outlive
// the cart.
void EmptyCart() {
  Cart().CartItems.clear();
  ShopDataManager::Instance().SelectShopItemNums.clear();
}

}  // namespace

// The cart

void CartWindow::OnInit() {
  SCRIPTED(CartWindow, OnInit);
  payment.Watch<CS_PacketItemShopBuyRes>(*this, {this, &CartWindow::onShopBuyRes});
  payment.Watch<CS_PacketBabyAvatarBuyRes>(*this, {this, &CartWindow::onBabyAvatarBuyRes});
  InitElement();
}

void CartWindow::OnClose() {
  SCRIPTED(CartWindow, OnClose);
  if (payment.IsOnItsWay()) EmptyCart();  // the answer will be missed: do not pay twice
}

void CartWindow::OnOpen(Args pars) { SCRIPTED(CartWindow, OnOpen, pars); }
void CartWindow::InitElement() { SCRIPTED(CartWindow, InitElement); }
void CartWindow::OnAskFor() { SCRIPTED(CartWindow, OnAskFor); }
void CartWindow::OnClickWish() { SCRIPTED(CartWindow, OnClickWish); }

void CartWindow::RemoveItem(int itemId) { Cart().RemoveCartItem(itemId); }

bool CartWindow::CheckHasItem() {
  SCRIPTED(CartWindow, CheckHasItem);
  // Any item outside these four types makes the whole cart unfit as a gift. An empty cart gives
  // false, which is why CanBeSent tests for that separately.
  return std::ranges::any_of(Cart().CartItems, [](int id) {
    using enum BIGTYPE;
    const auto type = static_cast<BIGTYPE>(ItemDataManager::Instance().GetItem(id)->Type);
    return type != BIGTYPE_AVATAR && type != BIGTYPE_ALL && type != BIGTYPE_QICHONG &&
           type != BIGTYPE_BABY_AVATAR;
  });
}

// The first failed condition decides the tip, so the player sees one reason at a time. Five items
// pass and six are refused.
bool CartWindow::CanBeSent() {
  SCRIPTED(CartWindow, CanBeSent);
  auto& overlay = TopUI::Instance();
  if (RoleManager::Instance().SelfData()->Level < sendNeedLevel)
    overlay.ShowTip(Format(Helper::GetLanguage(kGiftsNeedLevel), sendNeedLevel));
  else if (CheckHasItem())
    overlay.ShowTip(kNotForParcels);
  else if (Cart().CartItems.empty())
    overlay.ShowTip(kPickFirst);
  else if (Cart().CartItems.size() > kMostGifts)
    overlay.ShowTip(kFiveAtMost);
  else
    return true;
  return false;
}

void CartWindow::OnSendOut() {
  SCRIPTED(CartWindow, OnSendOut);
  if (CanBeSent()) Box::Ask("gift_title", kBuyForFriend, {this, &CartWindow::ReturnCallBack});
}

// Yes opens the gift window with the current selection and closes the cart. No leaves the cart
// open and closes the gift window instead.
void CartWindow::ReturnCallBack(bool b) {
  SCRIPTED(CartWindow, ReturnCallBack, b);
  if (b) UIManager::OpenWindow("GiftGiving", {kGiftOfTheCart, _AskSelectItems});
  UIManager::CloseWindow(b ? "CartWindow" : "GiftGiving", true);
}

void CartWindow::onShopBuyRes(const Bytes& ms) {
  SCRIPTED(CartWindow, onShopBuyRes, ms);
  // Stops at failed purchases and at answers to other ones, so the cart is emptied only for its
  // own success.
  if (!HandlePurchaseAnswer(ms)) return;
  std::vector<int> ids, counts;
  // The two lists run in parallel: counts[i] belongs to ids[i].
  for (auto [id, count] : buyItems) ids.push_back(id), counts.push_back(count);
  PetManager::Instance().openPetResolve(ids, counts);
  AliCollection::Instance().Pop("shop");
  constexpr int kAmongThePets = 864000;
  // True if at least one bought item is a pet that the player does not have.
  const bool bringsAPet = std::ranges::any_of(ids, [](int id) {
    return ItemDataManager::Instance().GetItem(id)->Type == static_cast<int>(BIGTYPE::BIGTYPE_AVPET) &&
           !PetManager::Instance().petExist(id);
  });
  std::vector<int> worn;  // tried on by the avatar, to be kept on
  std::ranges::copy_if(ids, std::back_inserter(worn), [](int id) { return Cart().SavedHasItem(id); });
  Wear(worn);
  EmptyCart();
  // The tip says that the clothes are on only if that holds for the whole purchase: with three
  // items bought and two worn, it points to the bag. A new pet takes precedence over both texts.
  const int bought = worn.size() == ids.size() ? kPutOn : Texts::kInYourBag;
  Leave(Helper::GetLanguage(bringsAPet ? kAmongThePets : bought), MA_CartBuy);
}

void CartWindow::onBabyAvatarBuyRes(const Bytes& ms) {
  SCRIPTED(CartWindow, onBabyAvatarBuyRes, ms);
  // The answer is judged by its result alone, unlike that of the ordinary shop, which is matched
  // to the purchase first.
  if (!HandlePurchaseResult(Message::Read<CS_PacketBabyAvatarBuyRes>(ms)->res)) return;
  EmptyCart();
  Leave(Helper::GetLanguage("baby_clothes_bought"), MA_CartBuy);
  BabyManager::GetBabyInfo();
}

// The saved look

void CartSaveWindow::OnInit() {
  SCRIPTED(CartSaveWindow, OnInit);
  payment.Watch<CS_PacketItemShopBuyRes>(*this, {this, &CartSaveWindow::onShopBuyRes});
  payment.Watch<CS_PacketBabyAvatarBuyRes>(*this, {this, &CartSaveWindow::onBabyAvatarBuyRes});
}

// For a baby, the id leaves both the window's list and the one held by BabyManager. The early
// return keeps the player's saved look and fitting room out of it.
void CartSaveWindow::RemoveItem(int itemId) {
  if (shoptype == kOfABaby) {
    std::erase(savelist, itemId);
    BabyManager::Instance().RemoveSavedItem(babyid, itemId);
    return;
  }
  Cart().RemoveSaveItem(itemId);
  FittingRoom::TakeOff(ItemDataManager::Instance().GetItem(itemId));
}

void CartSaveWindow::onShopBuyRes(const Bytes& ms) {
  SCRIPTED(CartSaveWindow, onShopBuyRes, ms);
  if (!HandlePurchaseAnswer(ms)) return;
  AliCollection::Instance().Pop("shop");
  // The same items may also lie in the ordinary cart, where they would be paid for a second time.
  for (auto [id, count] : buyItems) Cart().RemoveCartItem(id);
  // Passes the whole saved look, not just buyItems, so parts that were not in this purchase are
  // put on too.
  Wear(Cart().SaveItems);
  Leave(Helper::GetLanguage(kPutOn), MA_SaveCartBuy);
}

void CartSaveWindow::onBabyAvatarBuyRes(const Bytes& ms) {
  SCRIPTED(CartSaveWindow, onBabyAvatarBuyRes, ms);
  if (!HandlePurchaseResult(Message::Read<CS_PacketBabyAvatarBuyRes>(ms)->res)) return;
  const auto baby = BabyManager::Instance().GetBaby(babyid);
  Client::Send<CS_PacketBabyAvatarReq>([&](auto& request) {
    request.babyid = babyid;
    // Clothes from the baby's default set are left out: a savelist of 7, 8, 9 with 8 as a default
    // requests 7 and 9. If the baby is not found, the full list is sent.
    for (int id : savelist)
      if (!baby || !std::ranges::count(baby->defaultavatar, id)) request.itemcode.push_back(id);
  });
  // Cleared after the request has been filled, together with the player's saved look and the
  // chosen counts.
  BabyManager::Instance().ClearSavedItems(babyid);
  Cart().ClearSave();
  ShopDataManager::Instance().SelectShopItemNums.clear();
  Leave(Helper::GetLanguage(kPutOn), MA_SaveCartBuy);
}
